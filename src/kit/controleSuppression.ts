import { apiRequest } from '../link/apiRequest';
import type { Confirmer } from './ConfirmProvider';
import { formatNombre } from './formats';
import { interroger } from './lectures';

/**
 * Before a record is deleted: does anything still refer to it? Only a check that answered "nothing" lets a deletion
 * go on; one that fails, for whatever reason, never does.
 */
export type ResultatControle =
  { ok: true } | { ok: false; cause: 'liens'; liens: string[] } | { ok: false; cause: 'verification'; message: string };

const MSG_VERIFICATION =
  'Vérification impossible (réseau) : rien n’a été supprimé. Réessayez avec une connexion stable.';

/** One kind of document that refers to a customer or a supplier. */
interface Lien {
  /** Its field in the server's reference report. */
  champ: string;
  table: string;
  un: (n: string) => string;
  plusieurs: (n: string) => string;
  /** When they could not be counted. */
  des: string;
}

const LIENS_CLIENT: Lien[] = [
  {
    champ: 'settlements',
    table: 'settlement_slips',
    un: (n) => `${n} bordereau`,
    plusieurs: (n) => `${n} bordereaux`,
    des: 'des bordereaux',
  },
  {
    champ: 'invoices',
    table: 'invoices',
    un: (n) => `${n} facture`,
    plusieurs: (n) => `${n} factures`,
    des: 'des factures',
  },
  {
    champ: 'creditNotes',
    table: 'credit_notes',
    un: (n) => `${n} avoir`,
    plusieurs: (n) => `${n} avoirs`,
    des: 'des avoirs',
  },
  {
    champ: 'payments',
    table: 'payments',
    un: (n) => `${n} paiement`,
    plusieurs: (n) => `${n} paiements`,
    des: 'des paiements',
  },
  {
    champ: 'deliveryNotes',
    table: 'delivery_notes',
    un: (n) => `${n} bon de livraison`,
    plusieurs: (n) => `${n} bons de livraison`,
    des: 'des bons de livraison',
  },
  {
    champ: 'orders',
    table: 'orders',
    un: (n) => `${n} commande`,
    plusieurs: (n) => `${n} commandes`,
    des: 'des commandes',
  },
];

const LIENS_FOURNISSEUR: Lien[] = [
  {
    champ: 'settlements',
    table: 'supplier_settlements',
    un: (n) => `${n} bordereau`,
    plusieurs: (n) => `${n} bordereaux`,
    des: 'des bordereaux',
  },
  {
    champ: 'documents',
    table: 'supplier_documents',
    un: (n) => `${n} document`,
    plusieurs: (n) => `${n} documents`,
    des: 'des documents',
  },
  {
    champ: 'purchaseOrders',
    table: 'purchase_orders',
    un: (n) => `${n} bon de commande`,
    plusieurs: (n) => `${n} bons de commande`,
    des: 'des bons de commande',
  },
];

// --- The checks ---

export const controlerClient = (id: string): Promise<ResultatControle> =>
  controler(async () => {
    const trouves = await liensDuRapport('client', id, LIENS_CLIENT);
    return Promise.all(trouves.map((lien) => compter(lien, { clientId: id })));
  });

export const controlerFournisseur = (id: string): Promise<ResultatControle> =>
  controler(async () => {
    const [trouves, produitLie] = await Promise.all([
      liensDuRapport('supplier', id, LIENS_FOURNISSEUR),
      existe('product_suppliers', { supplierId: id }),
    ]);
    const comptes = await Promise.all(trouves.map((lien) => compter(lien, { supplierId: id })));
    return produitLie ? ['produits (fournisseur lié)', ...comptes] : comptes;
  });

export const controlerProduit = (id: string): Promise<ResultatControle> =>
  controler(async () => {
    const [rapport, commandes, bonsCommande] = await Promise.all([
      lireRapport('product', id, ['invoices', 'deliveryNotes']),
      existe('orders', mentionne(id)),
      existe('purchase_orders', mentionne(id)),
    ]);
    return presents([
      ['commandes', commandes],
      ['bons de livraison', rapport.deliveryNotes],
      ['factures', rapport.invoices],
      ['bons de commande', bonsCommande],
    ]);
  });

export const controlerConditionnement = (id: string): Promise<ResultatControle> =>
  controlerPresences([
    ['commandes', 'orders', mentionne(id)],
    ['factures', 'invoices', mentionne(id)],
    ['bons de livraison', 'delivery_notes', mentionne(id)],
    ['bons de commande', 'purchase_orders', mentionne(id)],
  ]);

export const controlerCasier = (id: string): Promise<ResultatControle> =>
  controlerPresences([
    ['produits (casier de vente)', 'products', { saleCrateId: id }],
    ['packagings fournisseurs', 'supplier_packagings', { purchaseCrateId: id }],
  ]);

export const controlerBouteille = (id: string): Promise<ResultatControle> =>
  controlerPresences([['produits (consigne)', 'products', { bottleId: id }]]);

export const controlerLienFournisseurProduit = (supplierId: string, productId: string): Promise<ResultatControle> =>
  controlerPresences([['bons de commande', 'purchase_orders', { supplierId, ...mentionne(productId) }]]);

/** Runs the check and tells the user why a deletion cannot go on. True only when it can. */
export async function confirmerSuppression(options: {
  controler: () => Promise<ResultatControle>;
  confirmer: Confirmer;
  /** The page's sentence around the phrases that name what refers to the record. */
  texteLiens: (liens: string[]) => string;
}): Promise<boolean> {
  for (;;) {
    const resultat = await options.controler();
    if (resultat.ok) return true;
    const title = 'Suppression impossible';
    if (resultat.cause === 'liens') {
      const message = options.texteLiens(resultat.liens);
      await options.confirmer({ title, message, confirmLabel: 'OK', hideCancel: true });
      return false;
    }
    const { message } = resultat;
    const encore = await options.confirmer({ title, message, confirmLabel: 'Réessayer', cancelLabel: 'Fermer' });
    if (!encore) return false;
  }
}

// --- What they are made of ---

async function controler(chercherLiens: () => Promise<string[]>): Promise<ResultatControle> {
  try {
    const liens = await chercherLiens();
    return liens.length > 0 ? { ok: false, cause: 'liens', liens } : { ok: true };
  } catch {
    return { ok: false, cause: 'verification', message: MSG_VERIFICATION };
  }
}

const controlerPresences = (tests: [phrase: string, table: string, where: Record<string, unknown>][]) =>
  controler(async () =>
    presents(await Promise.all(tests.map(async ([phrase, table, where]) => [phrase, await existe(table, where)]))),
  );

const presents = (phrases: [phrase: string, present: boolean | undefined][]): string[] =>
  phrases.filter(([, present]) => present).map(([phrase]) => phrase);

/** The lines of a document are stored as one JSON text, in which an id stands between quotes. */
const mentionne = (id: string) => ({ lines: { $like: `%"${id}"%` } });

const existe = async (table: string, where: Record<string, unknown>): Promise<boolean> =>
  (await interroger(table, { where, limit: 1 })).length > 0;

async function liensDuRapport(entity: string, id: string, liens: Lien[]): Promise<Lien[]> {
  const rapport = await lireRapport(
    entity,
    id,
    liens.map(({ champ }) => champ),
  );
  return liens.filter(({ champ }) => rapport[champ]);
}

/** An older server leaves out what it does not check: a missing field is no "no". */
async function lireRapport(entity: string, id: string, champs: string[]): Promise<Record<string, boolean>> {
  const body = { entity, id };
  const rapport = await apiRequest<Record<string, boolean>>('/_operations/check-references', { method: 'POST', body });
  if (champs.some((champ) => typeof rapport[champ] !== 'boolean')) throw new Error(MSG_VERIFICATION);
  return rapport;
}

/** A count that fails does not hide the documents that were found. */
async function compter({ table, un, plusieurs, des }: Lien, where: Record<string, unknown>): Promise<string> {
  const reponse = await apiRequest<{ count?: unknown } | null>(`/${table}/count`, {
    method: 'POST',
    body: { where },
  }).catch(() => null);
  const nombre = reponse?.count;
  if (typeof nombre !== 'number' || !Number.isFinite(nombre) || nombre <= 0) return des;
  return (nombre > 1 ? plusieurs : un)(formatNombre(nombre));
}
