import type { useOneAction } from '../../journal/useOneAction';
import { readStored } from '../../journal/verifierEnregistrement';
import { formatAriary } from '../../kit/formats';
import type { Confirm } from '../../kit/sheets/ConfirmProvider';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { readSettlementDocuments } from '../readDocuments';
import { SETTLED, settlementTotals } from '../settlementBalances';
import { documentNumber, isClosed } from '../settlementRecord';
import type { SettlementFacts } from '../useSettlement';
import {
  archiveSettlement,
  cancelInvoice,
  deleteCreditNote,
  deletePayment,
  type News,
  unarchiveSettlement,
  unreadable,
} from './documentActions';

/** What the buttons of a settlement's page do: they ask their user, change something, and tell what became of it. */

export interface CommandPage {
  facts: SettlementFacts;
  documents: readonly SupplierDocument[];
  confirm: Confirm;
  tell: (news: News) => Promise<unknown>;
  /** Runs one change at a time and tells why it failed. */
  run: ReturnType<typeof useOneAction>['run'];
  /** Reads the whole page again. */
  reread: () => Promise<unknown>;
  /** The same after a change: until it has succeeded, the balance on the page is past. */
  rereadChanged: () => Promise<unknown>;
}

/** By document. Whoever has left the page, comes back and presses again waits for what he has begun. */
const underWay = new Map<string, Promise<News | undefined>>();

/** Tells what the change gives once the page can be used again. */
async function change(page: CommandPage, id: string, make: () => Promise<News | undefined>, failure?: string) {
  let news: News | undefined;
  const makeAndRead = async () => {
    const making = underWay.get(id) ?? make().finally(() => underWay.delete(id));
    underWay.set(id, making);
    news = await making;
    await page.rereadChanged();
  };
  await page.run(id, makeAndRead, failure);
  if (news) await page.tell(news);
}

export async function askToCancel(page: CommandPage, invoice: SupplierDocument): Promise<void> {
  const isSure = await page.confirm({
    title: 'Annuler cette facture ?',
    message: `Facture ${documentNumber(invoice)} (${formatAriary(invoice.amount)}) sera annulée par création d'un avoir.`,
    detail: 'Le stock correspondant sera également retiré (inversion de la réception).',
    confirmLabel: 'Annuler la facture',
    danger: true,
  });
  if (!isSure) return;
  await change(page, invoice.id, () => cancelInvoice(page.facts.settlement, invoice), 'Annulation impossible');
}

export async function askToDelete(page: CommandPage, creditNote: SupplierDocument): Promise<void> {
  const isSure = await page.confirm({
    title: "Supprimer l'avoir ?",
    message: `Avoir ${documentNumber(creditNote)} (${formatAriary(creditNote.amount)}) sera supprimé.`,
    detail:
      'Les stocks correspondants (produits / emballages) seront rétablis et le solde du bordereau recalculé. La sortie d’origine reste au journal des mouvements, compensée par un rétablissement au numéro de l’avoir.',
    confirmLabel: 'Supprimer',
    danger: true,
  });
  if (!isSure) return;
  await change(page, creditNote.id, () => deleteCreditNote(page.facts.settlement, creditNote));
}

/** `close`: the sheet in which the reason was typed. */
export const removePayment = (
  page: CommandPage,
  payment: SupplierDocument,
  motif: string,
  close: () => void,
): Promise<void> => change(page, payment.id, () => deletePayment(page.facts.settlement, payment, motif).finally(close));

// ---------- The archive ----------

/** `onDone`: there is nothing left to do on the page. */
export async function askToArchive(page: CommandPage, balance: number, onDone: () => unknown): Promise<void> {
  const { settlement } = page.facts;
  if (balance > SETTLED) return void page.tell(stillOwed(balance));
  const isSure = await page.confirm({
    title: 'Archiver le bordereau ?',
    message: `${nameOf(settlement)} sera marqué comme payé.`,
    confirmLabel: 'Archiver',
  });
  if (!isSure) return;
  let news: News | undefined;
  const archive = async () => {
    // It may have got an invoice since the page was read, or have gone into another one.
    const [stored, documents] = await Promise.all([
      readStored('supplier_settlements', settlement.id).catch(() => null),
      readSettlementDocuments(settlement.id).catch(() => null),
    ]);
    const owed = documents && settlementTotals(documents).balance;
    if (!stored || owed === null) throw unreadable();
    // By an earlier attempt whose answer was lost, or elsewhere.
    if (stored.status === 'paid') onDone();
    else if (isClosed(stored)) news = NOT_PENDING;
    else if (owed > SETTLED) news = stillOwed(owed);
    else {
      await archiveSettlement(settlement);
      onDone();
    }
  };
  await page.run(settlement.id, archive, 'Archivage impossible');
  if (!news) return;
  void page.reread();
  await page.tell(news);
}

const NOT_PENDING: News = {
  title: 'Archivage impossible',
  message: 'Ce bordereau fournisseur n’est plus en attente.',
};

const stillOwed = (balance: number): News => ({
  title: 'Solde positif',
  message: `Le solde restant est de ${formatAriary(balance)}. L'archivage n'est possible qu'à solde ≤ 0.`,
});

export async function askToUnarchive(page: CommandPage, onDone: () => unknown): Promise<void> {
  const { settlement } = page.facts;
  const isSure = await page.confirm({
    title: 'Désarchiver le bordereau ?',
    message: `${nameOf(settlement)} repasse « en attente », son solde est recalculé depuis ses documents. Aucun paiement n'est refait.`,
    confirmLabel: 'Désarchiver',
  });
  if (!isSure) return;
  const unarchive = async () => {
    await unarchiveSettlement(settlement);
    onDone();
  };
  await page.run(settlement.id, unarchive, 'Désarchivage impossible');
}

const nameOf = ({ supplierName }: SupplierSettlement) => supplierName ?? '';
