import { MSG_ETAT_SERVEUR_ILLISIBLE, NothingSent } from '../../journal/record';
import { toNumber } from '../../kit/cents';
import { addDaysToDayKey, localDayKey } from '../../kit/days';
import { readSoon, recordOf, recordPath } from '../../kit/reads/reads';
import type { ConfirmOptions } from '../../kit/sheets/ConfirmProvider';
import { apiRequest } from '../../link/apiRequest';
import { type ErreurApi, messageOf } from '../../link/errors';
import { randomBelow } from '../../link/keys';
import { platform } from '../../link/platform';
import type { PurchaseOrder } from '../purchaseOrder';
import { readStoredOrder } from '../storedOrder';
import type { Supplier, SupplierSettlement } from '../supplierRecord';
import { resetSuppliersCache } from '../supplierWrites';
import {
  createSettlementFallback,
  type FallbackResult,
  type SettlementAccess,
  settlementOwing,
} from './createSettlementFallback';

/** At least its id is known. */
type CreatedSettlement = Partial<SupplierSettlement> & Pick<SupplierSettlement, 'id'>;

export interface InvoicedOrder {
  settlement: CreatedSettlement;
  /** What its user has to be told, in a dialog. */
  notice?: ConfirmOptions;
}

interface InvoicingAnswer {
  settlementId: string;
  /** It was invoiced before. */
  dejaFait?: boolean;
  /** What an interrupted attempt had begun is finished now. */
  repris?: boolean;
  /** Its invoice was taken off the settlement since. */
  retireeDepuis?: boolean;
  /** Settlements that other interrupted attempts have left. */
  autresInterrompus?: readonly string[];
}

interface InvoicingOptions {
  idempotencyKey?: string;
  firstSentAt?: number;
  /** In days, for when the supplier cannot be read. */
  shownTerms?: Supplier['paymentTerms'];
}

/** Turns an order that was received into a debt to its supplier, once. */
export async function createSettlement(
  order: PurchaseOrder,
  { idempotencyKey, ...options }: InvoicingOptions = {},
): Promise<InvoicedOrder> {
  const body = {
    purchaseOrderIds: [order.id],
    dueDate: addDaysToDayKey(localDayKey(new Date(platform.now())), await paymentTermsDays(order, options)),
    requestId: idempotencyKey,
  };
  const path = '/_operations/supplier-invoice-orders';
  let answer: InvoicingAnswer;
  try {
    answer = await apiRequest<InvoicingAnswer>(path, { method: 'POST', body, idempotencyKey });
  } catch (error) {
    if (!lacksOperation(error)) throw error;
    return invoiceFromPhone(order, options);
  }
  resetSuppliersCache();
  return {
    settlement: (await readSettlement(answer.settlementId)) ?? { id: answer.settlementId },
    notice: tell(noticeOf(order, answer)),
  };
}

/** A server computer too old for the operation answers in these words. */
function lacksOperation(error: unknown): boolean {
  const { status, brut } = error as Partial<ErreurApi>;
  return status === 404 && /cannot post|not found|introuvable/i.test(brut || messageOf(error));
}

function noticeOf(order: PurchaseOrder, answer: InvoicingAnswer): string {
  const number = numberOf(order);
  if (answer.dejaFait) return `Le bon ${number} était déjà facturé : rien de plus n’a été écrit.`;
  if (answer.repris) return `La création interrompue du bordereau du bon ${number} a été terminée.`;
  if (answer.retireeDepuis)
    return `La facture du bon ${number} avait été retirée du bordereau entre-temps : rien de plus n’a été écrit.`;
  return answer.autresInterrompus?.length
    ? 'D’autres bordereaux interrompus de ce bon n’ont pas été repris : vérifiez-les dans l’onglet « Bordereaux ».'
    : '';
}

const numberOf = ({ number }: PurchaseOrder): string => number || '—';

const tell = (message: string): ConfirmOptions | undefined =>
  message ? { title: 'Bordereau', message, confirmLabel: 'OK', hideCancel: true } : undefined;

// ---------- Older server computers ----------

async function invoiceFromPhone(order: PurchaseOrder, options: InvoicingOptions): Promise<InvoicedOrder> {
  const { id } = order;
  const access: SettlementAccess = {
    query,
    // An order that cannot be read may be invoiced already, and one that was deleted is no debt.
    async getPo() {
      const stored = await readStoredOrder(id);
      if (!stored) throw new Error(missingOrderText(order));
      return stored;
    },
    getSettlement: readSettlement,
    paymentTermsDays: () => paymentTermsDays(order, options),
    add: (table, record) => apiRequest(`/${table}`, { method: 'POST', body: record }),
    updatePo: (fields) => apiRequest(recordPath('purchase_orders', id), { method: 'PATCH', body: fields }),
    alreadyInvoicedMessage: (holderId) => alreadyInvoicedText(order, holderId),
  };
  const result = await createSettlementFallback(order, access, options.firstSentAt).catch((error: ErreurApi) => {
    if (!error.dejaEnregistre) throw error;
    // What an earlier attempt had sent has arrived meanwhile, and is found now; or another phone has drawn the same id.
    return createSettlementFallback(order, access, platform.now() + randomBelow(1_000));
  });
  resetSuppliersCache();
  return { settlement: result.settlement, notice: tell(fallbackNotices(order, result).join('\n\n')) };
}

const query: SettlementAccess['query'] = (table, where) =>
  apiRequest(`/${table}/query`, { method: 'POST', body: { where } });

const alreadyInvoicedText = (order: PurchaseOrder, holderId: string): string =>
  `Rien n’a été créé : la facture ${numberOf(order)} de ce bon figure déjà dans le bordereau ${holderId}, créé pour ce bon par une tentative précédente interrompue ; seul le lien du bon vers ce bordereau manque. Ce bon est donc déjà facturé : sa dette est comptée dans ce bordereau et se règle depuis celui-ci (un nouveau bordereau compterait la dette deux fois). Le bon restera affiché « Reçu », sans effet sur la dette.`;

const begunText = (settlementId: string): string =>
  `Rien n’a été créé : « Facturer » a commencé le bordereau ${settlementId} pour ce bon, et s’est arrêté avant la facture. Touchez « Facturer » sur le bon pour terminer.`;

const missingOrderText = (order: PurchaseOrder): string =>
  `Bon de commande ${numberOf(order)} introuvable (supprimé ?) : rien n’a été fait.`;

/**
 * Before an order is invoiced into a settlement that its user has chosen: gives it as it stands now. Fails, with the sentence to
 * show, when it is a debt already. A server computer knows that only of orders that point to their settlement.
 */
export async function readOrderToInvoice(order: PurchaseOrder, into: string): Promise<PurchaseOrder> {
  const reads = Promise.all([readStoredOrder(order.id), settlementOwing(order, into, { query })]);
  const [stored, owing] = await reads.catch(() => {
    throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);
  });
  if (owing) throw new Error(owing.isInvoiced ? alreadyInvoicedText(order, owing.id) : begunText(owing.id));
  if (!stored) throw new Error(missingOrderText(order));
  return stored;
}

function fallbackNotices(order: PurchaseOrder, { settlement, outcome, others }: FallbackResult): string[] {
  const number = numberOf(order);
  const notices: string[] = [];
  if (outcome === 'resumed')
    notices.push(
      `Création interrompue reprise : le bordereau ${settlement.id}, créé pour le bon ${number} par une tentative précédente, a été complété et rattaché au bon. Aucun nouveau bordereau n’a été créé : la dette n’est comptée qu’une fois.`,
    );
  if (outcome === 'alreadyLinked')
    notices.push(`Le bon ${number} était déjà facturé (bordereau ${settlement.id}) : rien n’a été refait.`);
  if (others.length === 1)
    notices.push(
      `Attention : un autre bordereau « En attente » créé pour ce bon par une tentative interrompue (${others[0]}) n’a pas été repris. Il compte lui aussi dans la dette fournisseur : vérifiez-le dans l’onglet « Bordereaux ».`,
    );
  if (others.length > 1)
    notices.push(
      `Attention : ${others.length} autres bordereaux « En attente » créés pour ce bon par des tentatives interrompues (${others.join(', ')}) n’ont pas été repris. Ils comptent eux aussi dans la dette fournisseur : vérifiez-les dans l’onglet « Bordereaux ».`,
    );
  return notices;
}

// ---------- Reads that never stop an invoicing ----------

async function paymentTermsDays({ supplierId }: PurchaseOrder, { shownTerms }: InvoicingOptions): Promise<number> {
  const supplier = await readSoon(() => apiRequest<Supplier | null>(recordPath('suppliers', supplierId)));
  return toNumber(supplier ? supplier.paymentTerms : shownTerms) || DEFAULT_TERMS_DAYS;
}

const DEFAULT_TERMS_DAYS = 30;

async function readSettlement(id: string): Promise<SupplierSettlement | undefined> {
  try {
    return recordOf<SupplierSettlement>(await apiRequest(recordPath('supplier_settlements', id)));
  } catch {
    return undefined;
  }
}
