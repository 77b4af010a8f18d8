import type { IconName } from '../kit/icons';
import type { SupplierDocument } from '../purchasing/supplierRecord';
import { verdictDeplacementFacture, verdictRetraitFacture } from './corrections/invoiceRules';
import { droitsSuppressionAvoir } from './corrections/stockCorrections';
import { estFactureAnnulee, isClosed, isImportBalance } from './settlementRecord';
import type { SettlementFacts } from './useSettlement';

/** The buttons on the row of a document, in their order. */
export const ROW_ACTIONS = {
  creditNote: { icon: 'credit-note', label: 'Avoir NU sur cette facture' },
  cancel: { icon: 'refusal', label: 'Annuler la facture' },
  remove: { icon: 'detach', label: 'Retirer du bordereau' },
  move: { icon: 'move', label: 'Déplacer vers un autre bordereau' },
  delete: { icon: 'delete', label: 'Supprimer' },
} as const satisfies Record<string, { icon: IconName; label: string }>;

export type RowActionName = keyof typeof ROW_ACTIONS;

export interface RowAction {
  name: RowActionName;
  /** It is refused now: a tap tells why. */
  isDimmed?: boolean;
}

export interface RowContext {
  facts: SettlementFacts;
  documents: readonly SupplierDocument[];
  /** The supplier is in the list: nothing can be entered for an archived one. */
  hasSupplier: boolean;
  /** Those of `ROW_RIGHTS` that the user holds. */
  rights: readonly string[];
}

export const ROW_RIGHTS = [
  'suppliers:product_return',
  'suppliers:empty_return',
  'suppliers:cancel_invoice',
  'suppliers:create_settlement',
  'supplier_settlements:delete_payment',
];

export function rowActions(document: SupplierDocument, context: RowContext): RowAction[] {
  if (isClosed(context.facts.settlement)) return [];
  const can = (right: string) => context.rights.includes(right);
  switch (document.type) {
    case 'invoice':
      return invoiceActions(document, context, can);
    case 'creditNote':
      return [
        ...when(can('suppliers:empty_return') || can('suppliers:product_return'), { name: 'move' }),
        ...when(droitsSuppressionAvoir(document).some(can), { name: 'delete' }),
      ];
    default:
      return when(can('supplier_settlements:delete_payment'), { name: 'delete' });
  }
}

function invoiceActions(
  invoice: SupplierDocument,
  { facts, documents, hasSupplier }: RowContext,
  can: (right: string) => boolean,
): RowAction[] {
  const isOwn = !isImportBalance(invoice);
  const judged = { ...facts, documents, invoice };
  const actions = [
    ...when(isOwn && hasSupplier && can('suppliers:product_return'), { name: 'creditNote' }),
    // A second cancellation would take the goods out of the stock again.
    ...when(isOwn && can('suppliers:cancel_invoice') && !estFactureAnnulee(invoice.id, documents), { name: 'cancel' }),
  ];
  if (!can('suppliers:create_settlement')) return actions;
  return [
    ...actions,
    { name: 'remove', isDimmed: !verdictRetraitFacture(judged).possible },
    { name: 'move', isDimmed: !verdictDeplacementFacture(judged).possible },
  ];
}

const when = (isOffered: boolean, action: RowAction): RowAction[] => (isOffered ? [action] : []);
