import { centimes, nombre } from '../kit/centimes';
import { formatAriary } from '../kit/formats';
import { drapeau, listeOuTexte } from '../kit/valeurs';
import { apiRequest } from '../link/apiRequest';
import { ErreurApi } from '../link/erreurs';

/**
 * After a lost answer: asks the server computer whether the write was recorded. No check ever fails: what it could not
 * find out is null, and nobody sends anything again on a null.
 */

/** Recorded, verified absent, or null: cannot tell. */
export type ResultatVerification = boolean | null;

/** The same, with the sentence to show when the write was found. */
export type ConstatVerification = { message: string } | false | null;

type Document = Record<string, unknown>;

// By record: the phone chose its id, so its presence proves the write.

export const documentPresent = (collection: string, id: string): Promise<ResultatVerification> =>
  constater(async () => {
    const document = await lire(collection, id);
    return document !== null && !document.deletedAt;
  }, jamaisRecu);

export const paiementPresent = (id: string) => documentPresent('payments', id);

export async function verifierDocument(collection: string, id: string, message: string): Promise<ConstatVerification> {
  return (await documentPresent(collection, id)) && { message };
}

export const mouvementDeDocumentExiste = (documentId: string): Promise<ResultatVerification> =>
  constater(async () => {
    const mouvements = await demander('/treasury_movements/query', { where: { documentId }, limit: 1 });
    return Array.isArray(mouvements) && mouvements.length > 0;
  });

// By counting: the server chose the id, but one more matching record than just before the send proves the write.

/** How many matching records there were just before the send. */
export interface RepereCompte {
  n: number;
}

interface OptionsCompte {
  description?: string;
  /** The snapshot as the write marker kept it. */
  repere: unknown;
}

export const repereMouvementCaisse = (treasuryId: string, type: string, amount: number, description?: string) =>
  prendreRepere('treasury_movements', { treasuryId, type, amount, description });

export const mouvementCaisseEnregistre = (
  treasuryId: string,
  type: string,
  amount: number,
  { description, repere }: OptionsCompte,
) => comparerRepere('treasury_movements', { treasuryId, type, amount, description }, repere);

export const repereTransfert = (from: string, to: string, amount: number, description?: string) =>
  prendreRepere('treasury_transfers', criteresTransfert(from, to, amount, description));

export const transfertEnregistre = (from: string, to: string, amount: number, { description, repere }: OptionsCompte) =>
  comparerRepere('treasury_transfers', criteresTransfert(from, to, amount, description), repere);

export const repereMouvementDocument = (documentId: string, type: string, amount: number) =>
  prendreRepere('treasury_movements', { documentId, type, amount });

export const mouvementDocumentEnregistre = (documentId: string, type: string, amount: number, repere: unknown) =>
  comparerRepere('treasury_movements', { documentId, type, amount }, repere);

// By state: a cash box or a transfer is no longer as it was before the send.

/** `avantLe`: the `openedAt` noted before the send. */
export const caisseOuverteDepuis = (treasuryId: string, avantLe?: unknown): Promise<ResultatVerification> =>
  constater(async () => {
    const caisse = await lire('treasuries', treasuryId);
    return caisse !== null && drapeau(caisse.isOpen) && (caisse.openedAt ?? null) !== (avantLe ?? null);
  });

/** `avantLe`: the `closedAt` noted before the send. */
export const caisseFermeeDepuis = (treasuryId: string, avantLe?: unknown): Promise<ResultatVerification> =>
  constater(async () => {
    const caisse = await lire('treasuries', treasuryId);
    return caisse !== null && !drapeau(caisse.isOpen) && (caisse.closedAt ?? null) !== (avantLe ?? null);
  });

export const decisionTransfertAppliquee = (
  transfertId: string,
  action: 'validate' | 'reject' | 'cancel',
): Promise<ResultatVerification> =>
  constater(async () => {
    const transfert = await lire('treasury_transfers', transfertId);
    return transfert?.status === { validate: 'validated', reject: 'rejected', cancel: 'cancelled' }[action];
  }, jamaisRecu);

// In settlement slips, which the office may merge while the answer is lost.

/** Where a document lies now. */
export interface PlaceDocument {
  /** Empty when the slip has no number. */
  numero: string;
  /** In another slip than the one asked about. */
  fusionne: boolean;
}

export function documentDansBordereau(slipId: string, documentId: string): Promise<PlaceDocument | false | null> {
  let trouve = false;
  const place: PlaceDocument = { numero: '', fusionne: false };
  const resultat = () => trouve && place;
  return constater(async () => {
    // On to the last slip even after a find: that is where the user has to look.
    for await (const { id, bordereau } of suivreFusions(slipId)) {
      trouve ||= contient(bordereau, [documentId]);
      place.numero = texte(bordereau.number);
      place.fusionne = id !== slipId;
    }
    return resultat();
  }, resultat);
}

/** `libelle`: the document as the subject of the sentence, such as "Ce retour". */
export async function verifierDansBordereau(
  slipId: string,
  documentId: string,
  libelle: string,
): Promise<ConstatVerification> {
  const place = await documentDansBordereau(slipId, documentId);
  return place && { message: texteDejaEnregistre(libelle, place) };
}

export function texteDejaEnregistre(libelle: string, { numero, fusionne }: PlaceDocument): string {
  const ou = fusionne ? ` (il est dans le bordereau fusionné ${numero || 'du bureau'})` : '';
  return `${libelle} était déjà enregistré${ou} : l’envoi précédent avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté.`;
}

export const numeroBordereau = (slipId: string): Promise<string | null> =>
  constater(
    async () => {
      const bordereau = await lire('settlement_slips', slipId);
      return bordereau && (texte(bordereau.number) || slipId);
    },
    () => slipId,
  );

// Offline receipts: what of a reconciliation reached the server.

/** What an attempt to settle a part of an offline receipt on a slip should have recorded. */
interface ReconciliationAttempt {
  sessionId: string;
  slipId: string;
  nuAmount: number;
  embAmount: number;
  isRounding?: boolean;
  roundNu?: number;
  roundEmb?: number;
}

export interface ConstatRapprochement {
  verdict: 'enregistree' | 'absente' | 'partielle' | 'inconnue';
  nuEnregistre: boolean;
  embEnregistre: boolean;
  arrondiEnregistre: boolean;
  /** The check of an expected part gave no answer. */
  incertain: boolean;
}

export async function verdictRapprochement(tentative: ReconciliationAttempt): Promise<ConstatRapprochement> {
  const { sessionId, slipId, nuAmount, embAmount, isRounding, roundNu, roundEmb } = tentative;
  const attendues = [nuAmount > 0, embAmount > 0, Boolean(isRounding && (roundNu || roundEmb))] as const;
  const [nu, emb, arrondi] = await Promise.all([
    attendues[0] && paiementPresent(`${sessionId}_product`),
    attendues[1] && paiementPresent(`${sessionId}_packaging`),
    attendues[2] && documentsDansBordereau(slipId, `${sessionId}_round`),
  ]);
  const constats = [nu, emb, arrondi];
  const trouvees = constats.filter(Boolean).length;
  const incertain = constats.includes(null);
  let verdict: ConstatRapprochement['verdict'] = 'partielle';
  if (incertain) verdict = 'inconnue';
  else if (trouvees === 0) verdict = 'absente';
  else if (trouvees === attendues.filter(Boolean).length) verdict = 'enregistree';
  return {
    verdict,
    nuEnregistre: nu === true,
    embEnregistre: emb === true,
    arrondiEnregistre: arrondi === true,
    incertain,
  };
}

/** A payment of a reconciliation, found at the server. */
export interface PaiementRetrouve {
  id: string;
  sessionId: string;
  part: 'product' | 'packaging';
  montant: number;
  /** Empty when the payment names no slip. */
  slipId: string;
  treasuryId?: string;
}

export const paiementsDeSession = (prefixe: string): Promise<PaiementRetrouve[] | null> =>
  constater(async () => {
    // "." is the character after "-": the range holds the ids that begin with the prefix and "-".
    const where = { id: { $gte: `${prefixe}-`, $lt: `${prefixe}.` } };
    const paiements = await demander('/payments/query', { where });
    return Array.isArray(paiements) ? paiements.flatMap((paiement) => lirePaiement(paiement, `${prefixe}-`)) : null;
  });

function lirePaiement(paiement: Document, debut: string): PaiementRetrouve[] {
  const id = texte(paiement.id);
  const [, sessionId, part] = /^(.*)_(product|packaging)$/.exec(id) ?? [];
  const montant = centimes(nombre(paiement.amount));
  if (!sessionId || !id.startsWith(debut) || paiement.deletedAt || montant <= 0) return [];
  return [
    {
      id,
      sessionId,
      part: part as PaiementRetrouve['part'],
      montant,
      slipId: texte(paiement.settlementSlipId),
      ...(paiement.treasuryId ? { treasuryId: texte(paiement.treasuryId) } : {}),
    },
  ];
}

// Supplier payments.

export type EtatDocumentFournisseur =
  { etat: 'present' | 'supprime'; doc: Document } | { etat: 'absent' | 'inconnu'; doc?: undefined };

export async function lireDocumentFournisseur(id: string): Promise<EtatDocumentFournisseur> {
  const lu = await constater<EtatDocumentFournisseur>(
    async () => {
      const doc = await lire('supplier_documents', id);
      return doc && { etat: doc.deletedAt ? 'supprime' : 'present', doc };
    },
    () => ({ etat: 'absent' }),
  );
  return lu ?? { etat: 'inconnu' };
}

export function paiementCorrespond(
  document: unknown,
  attendu: { amount: number; type: string; treasuryId?: string },
): boolean {
  if (!estDocument(document)) return false;
  const { type, amount, paymentType, treasuryId } = document;
  return (
    (type ?? 'payment') === 'payment' &&
    typeof amount === 'number' &&
    Math.abs(amount - attendu.amount) <= 0.005 &&
    (paymentType === 'packaging') === (attendu.type === 'packaging') &&
    (!treasuryId || !attendu.treasuryId || texte(treasuryId) === attendu.treasuryId)
  );
}

/**
 * The outcome of one send of supplier payments, of which there are at most two: goods ("N") and packaging ("E").
 * `cibles` holds the letters of those that were sent.
 */
export async function verifierPaiementFournisseur(
  base: string,
  cibles: string,
): Promise<{ supprime: boolean; message: string } | false | null> {
  const lettres = ['N', 'E'] as const;
  const lectures = lettres.map((lettre) => lireDocumentFournisseur(`SPAY${base}${lettre}`));
  const paiements = (await Promise.all(lectures)).map((lecture, i) => ({ ...lecture, lettre: lettres[i]! }));
  const nommer = (voulu: EtatDocumentFournisseur['etat']) =>
    paiements.flatMap(({ etat, doc }) => (etat === voulu && doc ? [nomPaiement(doc)] : [])).join(' et ');

  const presents = nommer('present');
  if (presents) {
    const manquants = paiements
      .filter(({ etat, lettre }) => etat !== 'present' && cibles.includes(lettre))
      .map(({ etat, lettre }) => {
        const part = lettre === 'E' ? 'Emballage' : 'NU';
        return etat === 'inconnu'
          ? ` Le paiement ${part} n’a pas pu être vérifié : regardez le bordereau.`
          : ` Le paiement ${part} de ce même envoi n’est PAS enregistré.`;
      });
    const message = `Le paiement ${presents} envoyé plus tôt était déjà enregistré : l’envoi avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté ni débité une 2e fois.${manquants.join('')} Regardez le bordereau, puis saisissez un nouveau paiement s’il en manque un.`;
    return { supprime: false, message };
  }
  if (paiements.some(({ etat }) => etat === 'inconnu')) return null;
  const supprimes = nommer('supprime');
  return (
    supprimes !== '' && {
      supprime: true,
      message: `Le paiement ${supprimes} envoyé plus tôt a été supprimé au bureau : il n’est plus enregistré. Saisissez-le de nouveau si besoin.`,
    }
  );
}

const nomPaiement = ({ paymentType, amount }: Document) =>
  `${paymentType === 'packaging' ? 'Emballage' : 'NU'} de ${formatAriary(nombre(amount))}`;

// Before a cash box is deleted.

export const MSG_VERIFICATION_RESEAU =
  "Vérification impossible (réseau) : rien n'a été supprimé. Réessayez avec une connexion stable.";

export interface ReferencesCaisse {
  movements: boolean;
  transfers: boolean;
  receipts: boolean;
}

export const referencesCaisse = (treasuryId: string): Promise<ReferencesCaisse | null> =>
  constater(async () => {
    const reponse = await demander('/_operations/check-references', { entity: 'treasury', id: treasuryId });
    if (!estDocument(reponse)) return null;
    const { movements, transfers, receipts } = reponse;
    const complet = [movements, transfers, receipts].every((reference) => typeof reference === 'boolean');
    return complet ? ({ movements, transfers, receipts } as ReferencesCaisse) : null;
  });

// ---------- Requests ----------

/** Runs a check. Its failure means "cannot tell"; where the server says that the record does not exist, `siAbsent`. */
async function constater<T>(verifier: () => Promise<T | null>, siAbsent?: () => T | null): Promise<T | null> {
  try {
    return await verifier();
  } catch (erreur) {
    return siAbsent && erreur instanceof ErreurApi && erreur.status === 404 ? siAbsent() : null;
  }
}

const jamaisRecu = () => false;

const demander = (chemin: string, body: Document) => apiRequest(chemin, { method: 'POST', body });

/** The record, or null when the server answers without one. */
async function lire(collection: string, id: string): Promise<Document | null> {
  const reponse = await apiRequest(`/${collection}/${encodeURIComponent(id)}`);
  if (!reponse) return null;
  if (!estDocument(reponse)) throw new Error(`${collection}: not a record`);
  return reponse;
}

/** The slip, then those it was merged into, one after another. */
async function* suivreFusions(slipId: string) {
  let id = slipId;
  for (let lus = 0; lus < 5; lus++) {
    const bordereau = await lire('settlement_slips', id);
    if (!bordereau) throw new Error('settlement_slips: no record');
    yield { id, bordereau };
    if (bordereau.status !== 'merged' || !bordereau.mergedIntoId) return;
    id = texte(bordereau.mergedIntoId);
  }
}

/** A rounding on both parts of a slip is two documents, named after one base. */
const documentsDansBordereau = (slipId: string, base: string): Promise<ResultatVerification> =>
  constater(async () => {
    for await (const { bordereau } of suivreFusions(slipId)) {
      if (contient(bordereau, [base, `${base}_nu`, `${base}_emb`])) return true;
    }
    return false;
  }, jamaisRecu);

const contient = (bordereau: Document, ids: string[]) =>
  listeOuTexte<Document | null>(bordereau.documents).some((document) => ids.includes(texte(document?.id)));

type Criteres = Record<string, string | number | undefined>;

const criteresTransfert = (from: string, to: string, amount: number, description?: string): Criteres => ({
  fromTreasuryId: from,
  toTreasuryId: to,
  amount,
  description: description?.trim() || undefined,
});

async function prendreRepere(table: string, criteres: Criteres): Promise<RepereCompte | null> {
  const n = await compter(table, criteres);
  return n === null ? null : { n };
}

async function comparerRepere(table: string, criteres: Criteres, repere: unknown): Promise<ResultatVerification> {
  const avant = estDocument(repere) ? repere.n : undefined;
  if (!estCompte(avant)) return null;
  const maintenant = await compter(table, criteres);
  // Fewer than before: records were removed meanwhile, and ours may be among them.
  return maintenant === null || maintenant < avant ? null : maintenant > avant;
}

const compter = (table: string, criteres: Criteres): Promise<number | null> =>
  constater(async () => {
    const reponse = await demander(`/${table}/count`, { where: criteres });
    const lu = estDocument(reponse) ? reponse.count : undefined;
    const compte = typeof lu === 'string' && lu.trim() ? Number(lu) : lu;
    return estCompte(compte) ? compte : null;
  });

const estCompte = (valeur: unknown): valeur is number => Number.isInteger(valeur) && (valeur as number) >= 0;

const estDocument = (valeur: unknown): valeur is Document =>
  typeof valeur === 'object' && valeur !== null && !Array.isArray(valeur);

const texte = (valeur: unknown): string => String(valeur ?? '');
