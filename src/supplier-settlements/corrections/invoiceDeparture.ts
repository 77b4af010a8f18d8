import { NothingSent } from '../../journal/record';
import { formatAriary } from '../../kit/formats';
import { getStationId } from '../../kit/locks/locks';
import { messageOf } from '../../link/errors';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { bordereauOrigine } from '../mergedOrigins';
import { readSettlementDocuments } from '../readDocuments';
import { documentNumber } from '../settlementRecord';
import { moveInvoice, type News, removeInvoice, unreadable } from './documentActions';
import type { CommandPage } from './documentCommands';
import {
  MSG_MOVE_FAILED,
  msgDeplacementImpossible,
  msgRetraitImpossible,
  TITLE_MOVE,
  TITLE_REMOVAL,
} from './invoiceRefusals';
import { factureToujoursPresente, verdictDeplacementFacture, verdictRetraitFacture } from './invoiceRules';

/** An invoice leaves its settlement, for good or for another one. How things stand is read once more before it does. */

type Refuse = (
  page: CommandPage,
  invoice: SupplierDocument,
  documents: readonly SupplierDocument[],
) => News | undefined;

const refuseRemoval: Refuse = ({ facts }, invoice, documents) => {
  const verdict = verdictRetraitFacture({ ...facts, documents, invoice });
  return verdict.possible ? undefined : { title: TITLE_REMOVAL, message: msgRetraitImpossible(verdict) };
};

export const refuseMove: Refuse = ({ facts }, invoice, documents) => {
  const verdict = verdictDeplacementFacture({ ...facts, documents, invoice });
  return verdict.possible ? undefined : { title: TITLE_MOVE, message: msgDeplacementImpossible(verdict) };
};

/** The invoice as it stands now; nothing when it may not leave: its user has been told why. */
async function readLeaving(
  page: CommandPage,
  { id }: SupplierDocument,
  refuse: Refuse,
  gone: News,
  failure = unreadable(),
): Promise<{ invoice?: SupplierDocument; refused?: News }> {
  const { settlement } = page.facts;
  const documents = await readSettlementDocuments(settlement.id).catch(() => null);
  const presence = factureToujoursPresente(documents, id, settlement.id);
  if (!presence.ok && presence.raison === 'illisible') throw failure;
  if (!presence.ok) return { refused: gone };
  const invoice = documents!.find((document) => String(document.id) === String(id))!;
  return { invoice, refused: refuse(page, invoice, documents!) };
}

/** After a failure nobody need guess what stands on the settlement. */
const rereadOnFailure = (page: CommandPage) => (error: unknown) => {
  void page.reread();
  throw error;
};

// ---------- For good ----------

export async function askToRemove(page: CommandPage, shown: SupplierDocument): Promise<void> {
  const known = refuseRemoval(page, shown, page.documents);
  if (known) return void page.tell(known);
  let found: Awaited<ReturnType<typeof readLeaving>> = {};
  const read = async () => {
    found = await readLeaving(page, shown, refuseRemoval, {
      title: 'Facture déjà retirée',
      message:
        'Cette facture n’est plus dans ce bordereau : elle a été retirée ou modifiée depuis un autre poste. Rien n’a été envoyé ; la fiche a été relue.',
    });
  };
  await page.run(shown.id, read, undefined, 'Relecture impossible');
  const { invoice, refused } = found;
  if (refused) {
    void page.reread();
    return void page.tell(refused);
  }
  if (!invoice || !(await page.confirm(removalQuestion(page, invoice)))) return;
  const remove = () => removeInvoice(page.facts.settlement, invoice).then(page.rereadChanged, rereadOnFailure(page));
  await page.run(invoice.id, remove, 'Retrait impossible');
}

const removalQuestion = ({ facts }: CommandPage, invoice: SupplierDocument) => ({
  title: 'Retirer cette facture ?',
  message: `La facture ${documentNumber(invoice)} (${formatAriary(invoice.amount)}) sort du bordereau et n'est plus comptée. Le bon de commande lié redevient à facturer.`,
  detail: bordereauOrigine(facts.settlement, invoice.id)
    ? MSG_LEAVES_ALONE
    : "La facture n'est plus comptée dans ce bordereau.",
  confirmLabel: 'Retirer',
});

/** Of an invoice that came with a merged settlement. */
export const MSG_LEAVES_ALONE =
  "Cette facture vient d'un bordereau fusionné ici : elle seule quitte la fiche. Les autres documents restent, et son bordereau d'origine reste fusionné, sans elle.";

// ---------- For another settlement ----------

/** `requestId`: of the choice of this destination. `close`: the sheet in which it was chosen. */
export async function moveToSettlement(
  page: CommandPage,
  shown: SupplierDocument,
  target: SupplierSettlement,
  requestId: string,
  close: () => void,
): Promise<void> {
  let news: News | undefined;
  let failureTitle = TITLE_MOVE;
  const move = async (): Promise<boolean> => {
    const gone = {
      title: TITLE_MOVE,
      message: `Déplacement annulé : la facture « ${documentNumber(shown)} » n'est plus sur ce bordereau. La fiche a été relue, rien n'a été modifié.`,
    };
    const { invoice, refused } = await readLeaving(page, shown, refuseMove, gone, new NothingSent(MSG_MOVE_UNREADABLE));
    news = refused;
    if (refused || !invoice) return false;
    failureTitle = 'Erreur';
    const hasFollowed = await moveInvoice({
      sourceSettlementId: page.facts.settlement.id,
      documentId: invoice.id,
      targetSettlementId: target.id,
      requestId,
      stationId: getStationId(),
    });
    if (!hasFollowed) news = { title: TITLE_MOVE, message: MSG_ORDER_STAYS };
    return true;
  };
  const moveAndRead = async () => {
    const isMoved = await move().finally(close).catch(rereadOnFailure(page));
    if (isMoved) await page.rereadChanged();
    else void page.reread();
  };
  const tellFailure = (error: unknown) =>
    page.tell({ title: failureTitle, message: messageOf(error) || MSG_MOVE_FAILED });
  await page.run(shown.id, moveAndRead, tellFailure);
  if (news) await page.tell(news);
}

const MSG_MOVE_UNREADABLE =
  "Déplacement annulé : les documents du bordereau n'ont pas pu être relus. Rien n'a été modifié, réessayez.";
const MSG_ORDER_STAYS =
  "Facture déplacée. Son bon de commande, lui, reste où il était : une autre facture de ce bon est encore sur un autre bordereau, ou ce bon n'était pas lié au bordereau quitté.";
