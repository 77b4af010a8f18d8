import { apiRequest } from '../link/apiRequest';
import type { Confirm } from './ConfirmProvider';
import { formatNombre } from './formats';
import { queryCollection } from './reads';

/**
 * Before a record is deleted: does anything still refer to it? Only a check that answered "nothing" lets a deletion
 * go on; one that fails, for whatever reason, never does.
 */
export type ResultatControle =
  { ok: true } | { ok: false; cause: 'liens'; liens: string[] } | { ok: false; cause: 'verification'; message: string };

const MSG_VERIFICATION =
  'Vérification impossible (réseau) : rien n’a été supprimé. Réessayez avec une connexion stable.';

/** One kind of document that refers to a customer or a supplier. */
interface ReferenceKind {
  /** Its field in the server's reference report. */
  field: string;
  table: string;
  one: (n: string) => string;
  many: (n: string) => string;
  /** When they could not be counted. */
  some: string;
}

const CLIENT_REFERENCES: ReferenceKind[] = [
  {
    field: 'settlements',
    table: 'settlement_slips',
    one: (n) => `${n} bordereau`,
    many: (n) => `${n} bordereaux`,
    some: 'des bordereaux',
  },
  {
    field: 'invoices',
    table: 'invoices',
    one: (n) => `${n} facture`,
    many: (n) => `${n} factures`,
    some: 'des factures',
  },
  {
    field: 'creditNotes',
    table: 'credit_notes',
    one: (n) => `${n} avoir`,
    many: (n) => `${n} avoirs`,
    some: 'des avoirs',
  },
  {
    field: 'payments',
    table: 'payments',
    one: (n) => `${n} paiement`,
    many: (n) => `${n} paiements`,
    some: 'des paiements',
  },
  {
    field: 'deliveryNotes',
    table: 'delivery_notes',
    one: (n) => `${n} bon de livraison`,
    many: (n) => `${n} bons de livraison`,
    some: 'des bons de livraison',
  },
  {
    field: 'orders',
    table: 'orders',
    one: (n) => `${n} commande`,
    many: (n) => `${n} commandes`,
    some: 'des commandes',
  },
];

const SUPPLIER_REFERENCES: ReferenceKind[] = [
  {
    field: 'settlements',
    table: 'supplier_settlements',
    one: (n) => `${n} bordereau`,
    many: (n) => `${n} bordereaux`,
    some: 'des bordereaux',
  },
  {
    field: 'documents',
    table: 'supplier_documents',
    one: (n) => `${n} document`,
    many: (n) => `${n} documents`,
    some: 'des documents',
  },
  {
    field: 'purchaseOrders',
    table: 'purchase_orders',
    one: (n) => `${n} bon de commande`,
    many: (n) => `${n} bons de commande`,
    some: 'des bons de commande',
  },
];

// --- The checks ---

export const controlerClient = (id: string): Promise<ResultatControle> =>
  check(async () => {
    const found = await reportedReferences('client', id, CLIENT_REFERENCES);
    return Promise.all(found.map((reference) => count(reference, { clientId: id })));
  });

export const controlerFournisseur = (id: string): Promise<ResultatControle> =>
  check(async () => {
    const [found, linkedProduct] = await Promise.all([
      reportedReferences('supplier', id, SUPPLIER_REFERENCES),
      exists('product_suppliers', { supplierId: id }),
    ]);
    const counts = await Promise.all(found.map((reference) => count(reference, { supplierId: id })));
    return linkedProduct ? ['produits (fournisseur lié)', ...counts] : counts;
  });

export const controlerProduit = (id: string): Promise<ResultatControle> =>
  check(async () => {
    const [report, orders, purchaseOrders] = await Promise.all([
      readReport('product', id, ['invoices', 'deliveryNotes']),
      exists('orders', mentions(id)),
      exists('purchase_orders', mentions(id)),
    ]);
    return presentPhrases([
      ['commandes', orders],
      ['bons de livraison', report.deliveryNotes],
      ['factures', report.invoices],
      ['bons de commande', purchaseOrders],
    ]);
  });

export const controlerConditionnement = (id: string): Promise<ResultatControle> =>
  checkCollections([
    ['commandes', 'orders', mentions(id)],
    ['factures', 'invoices', mentions(id)],
    ['bons de livraison', 'delivery_notes', mentions(id)],
    ['bons de commande', 'purchase_orders', mentions(id)],
  ]);

export const controlerCasier = (id: string): Promise<ResultatControle> =>
  checkCollections([
    ['produits (casier de vente)', 'products', { saleCrateId: id }],
    ['packagings fournisseurs', 'supplier_packagings', { purchaseCrateId: id }],
  ]);

export const controlerBouteille = (id: string): Promise<ResultatControle> =>
  checkCollections([['produits (consigne)', 'products', { bottleId: id }]]);

export const controlerLienFournisseurProduit = (supplierId: string, productId: string): Promise<ResultatControle> =>
  checkCollections([['bons de commande', 'purchase_orders', { supplierId, ...mentions(productId) }]]);

/** Runs the check and tells the user why a deletion cannot go on. True only when it can. */
export async function confirmerSuppression(options: {
  controler: () => Promise<ResultatControle>;
  confirmer: Confirm;
  /** The page's sentence around the phrases that name what refers to the record. */
  texteLiens: (references: string[]) => string;
}): Promise<boolean> {
  for (;;) {
    const result = await options.controler();
    if (result.ok) return true;
    const title = 'Suppression impossible';
    if (result.cause === 'liens') {
      const message = options.texteLiens(result.liens);
      await options.confirmer({ title, message, confirmLabel: 'OK', hideCancel: true });
      return false;
    }
    const { message } = result;
    const again = await options.confirmer({ title, message, confirmLabel: 'Réessayer', cancelLabel: 'Fermer' });
    if (!again) return false;
  }
}

// --- What they are made of ---

async function check(findReferences: () => Promise<string[]>): Promise<ResultatControle> {
  try {
    const liens = await findReferences();
    return liens.length > 0 ? { ok: false, cause: 'liens', liens } : { ok: true };
  } catch {
    return { ok: false, cause: 'verification', message: MSG_VERIFICATION };
  }
}

const checkCollections = (tests: [phrase: string, table: string, where: Record<string, unknown>][]) =>
  check(async () =>
    presentPhrases(
      await Promise.all(tests.map(async ([phrase, table, where]) => [phrase, await exists(table, where)])),
    ),
  );

const presentPhrases = (phrases: [phrase: string, present: boolean | undefined][]): string[] =>
  phrases.filter(([, present]) => present).map(([phrase]) => phrase);

/** The lines of a document are stored as one JSON text, in which an id stands between quotes. */
const mentions = (id: string) => ({ lines: { $like: `%"${id}"%` } });

const exists = async (table: string, where: Record<string, unknown>): Promise<boolean> =>
  (await queryCollection(table, { where, limit: 1 })).length > 0;

async function reportedReferences(entity: string, id: string, references: ReferenceKind[]): Promise<ReferenceKind[]> {
  const report = await readReport(
    entity,
    id,
    references.map(({ field }) => field),
  );
  return references.filter(({ field }) => report[field]);
}

/** An older server leaves out what it does not check: a missing field is no "no". */
async function readReport(entity: string, id: string, fields: string[]): Promise<Record<string, boolean>> {
  const body = { entity, id };
  const report = await apiRequest<Record<string, boolean>>('/_operations/check-references', { method: 'POST', body });
  if (fields.some((field) => typeof report[field] !== 'boolean')) throw new Error(MSG_VERIFICATION);
  return report;
}

/** A count that fails does not hide the documents that were found. */
async function count({ table, one, many, some }: ReferenceKind, where: Record<string, unknown>): Promise<string> {
  const answer = await apiRequest<{ count?: unknown } | null>(`/${table}/count`, {
    method: 'POST',
    body: { where },
  }).catch(() => null);
  const count = answer?.count;
  if (typeof count !== 'number' || !Number.isFinite(count) || count <= 0) return some;
  return (count > 1 ? many : one)(formatNombre(count));
}
