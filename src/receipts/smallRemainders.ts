import { exceeds, roundToCent, sameAmount, toNumber } from '../kit/cents';
import { formatAriaryCentimes as money } from '../kit/formats';
import type { MobileUser } from '../link/session';
import { deviseSansDecimales, type RoundingSetting, smallRemainderThreshold } from '../slips/restesArrondi';
import { filterAccessibleTreasuries, type Treasury } from '../treasury/treasuryRecord';
import { caissesUtilisables, choisirCaisseParDefaut } from '../treasury/usableTreasuries';
import { hasSendingReconciliation, type OfflinePayment, resteARapprocher } from './offlinePayment';

/*
 * A few Ariary that reconciliations leave on a receipt: they go into its cash box as a rounding gain. Where the cash box
 * was closed since, its count has taken them in already: they are only noted as counted.
 */

// ---------- Who has one ----------

/** `threshold`: what is left below it is small. Nothing is small of a receipt that nothing was settled of. */
export function isSmallRemainder(receipt: OfflinePayment, threshold: number): boolean {
  const remainder = resteARapprocher(receipt);
  return (
    receipt.status === 'pending' &&
    toNumber(receipt.reconciledAmount) > 0 &&
    exceeds(remainder, 0) &&
    remainder < threshold
  );
}

/** Those whose remainder can be settled now, also where that was begun before. */
export const petitsRestesEligibles = (receipts: readonly OfflinePayment[]): OfflinePayment[] =>
  receipts.filter(
    (receipt) =>
      isSmallRemainder(receipt, smallRemainderThreshold()) &&
      receipt.arrondiReste?.status !== 'done' &&
      !hasSendingReconciliation(receipt) &&
      !estResteCompte(receipt),
  );

/** What is left was counted at a closing. After a further reconciliation the receipt is an ordinary one again. */
export const estResteCompte = (receipt: OfflinePayment): boolean =>
  receipt.resteCompte !== undefined &&
  receipt.status === 'pending' &&
  sameAmount(resteARapprocher(receipt), roundToCent(toNumber(receipt.resteCompte.montant)));

export const restesComptesAClasser = (receipts: readonly OfflinePayment[]): OfflinePayment[] =>
  receipts.filter(
    (receipt) =>
      estResteCompte(receipt) && !receipt.resteClasse && !receipt.arrondiReste && !hasSendingReconciliation(receipt),
  );

export const resteSousSeuil = (receipt: OfflinePayment): boolean =>
  resteARapprocher(receipt) < smallRemainderThreshold();

// ---------- Whether they can be settled ----------

/** What the server computer told; each fact is null where it could not be read. */
export interface SmallRemainderContext {
  reglage: RoundingSetting | null;
  capacite: boolean | null;
  /** It can note remainders that were counted at a closing. */
  classement: boolean | null;
  /** All treasuries, also those that the user may not use. */
  caisses: readonly Treasury[] | null;
}

export const MSG_SERVER_CANNOT_SETTLE =
  'Le poste serveur est d’une version d’avant la 2.0.33 : il ne sait pas solder les petits restes. Mettez d’abord le poste serveur à jour. Rien n’a été envoyé.';

/** Why nothing can be settled; null when it can. */
export function raisonBlocagePetitsRestes({ reglage, capacite, caisses }: SmallRemainderContext): string | null {
  if (!reglage) {
    return 'Le réglage « Arrondi des règlements » n’a pas pu être lu : rien n’a été envoyé. Réessayez avec une connexion stable.';
  }
  if (!reglage.enabled) {
    return 'Le réglage « Arrondi des règlements » n’est pas activé (Paramètres › Préférences, au bureau) : les petits restes ne se soldent pas. Rien n’a été envoyé.';
  }
  if (capacite === null) {
    return 'La version du poste serveur n’a pas pu être lue : rien n’a été envoyé. Réessayez avec une connexion stable.';
  }
  if (!capacite) return MSG_SERVER_CANNOT_SETTLE;
  if (!caisses) {
    return 'La liste des caisses n’a pas pu être lue : rien n’a été envoyé. Réessayez avec une connexion stable.';
  }
  return null;
}

/** What the receipts page offers: remainders to settle, and others to note as counted. */
export function offeredRemainders(
  receipts: readonly OfflinePayment[],
  context: SmallRemainderContext | null,
  user: Pick<MobileUser, 'id' | 'role'> | null,
  warehouseId: string | null,
): { aSolder: OfflinePayment[]; aClasser: OfflinePayment[] } {
  const { reglage, classement, caisses } = context ?? {};
  if (!context || reglage?.enabled === false) return { aSolder: [], aClasser: [] };
  const eligible = petitsRestesEligibles(receipts);
  const inCents = caisses ? planPetitsRestes(eligible, caisses, user, warehouseId).aCentimes : [];
  return {
    aSolder: eligible.filter(({ id }) => !inCents.includes(id)),
    aClasser: classement && reglage ? restesComptesAClasser(receipts).filter(resteSousSeuil) : [],
  };
}

// ---------- Which cash box takes each ----------

export interface SmallRemainderPlan {
  lignes: readonly PlannedRemainder[];
  /** Sentences about those that are left out. */
  exclus: readonly string[];
  total: number;
  /** The receipts left out because their money lies in a currency with cents. */
  aCentimes: readonly string[];
}

export interface PlannedRemainder {
  rec: OfflinePayment;
  montant: number;
  caisse: Treasury;
}

/** `receipts`: those of `petitsRestesEligibles`. */
export function planPetitsRestes(
  receipts: readonly OfflinePayment[],
  treasuries: readonly Treasury[],
  user: Pick<MobileUser, 'id' | 'role'> | null,
  warehouseId: string | null,
): SmallRemainderPlan {
  const accessible = filterAccessibleTreasuries(treasuries, user, warehouseId);
  const lignes: PlannedRemainder[] = [];
  const leftOut = { none: [] as Remainder[], several: [] as Remainder[], cents: [] as LeftInTreasury[] };

  for (const rec of receipts) {
    const remainder = remainderOf(rec);
    const { caisseId } = rapprochementResume(rec);
    const holding = treasuries.find(({ id }) => id === caisseId);
    const method = rec.method || 'cash';
    const usable = caissesUtilisables(accessible, method, user?.id);
    const chosen = choisirCaisseParDefaut(usable, preferredTreasury(rec), method);
    const caisse = usable.find(({ id }) => id === chosen);
    const inCents = [holding, caisse].find((treasury) => treasury && !deviseSansDecimales(treasury.currency));
    if (inCents) leftOut.cents.push({ ...remainder, caisse: nameOf(inCents) });
    else if (caisse) lignes.push({ rec, montant: remainder.montant, caisse });
    else leftOut[usable.length > 1 ? 'several' : 'none'].push(remainder);
  }
  return {
    lignes,
    exclus: exclusions(leftOut),
    total: totalOf(lignes),
    aCentimes: leftOut.cents.map(({ recordId }) => recordId),
  };
}

/** The cash box of a settlement that was begun; else the one that took the receipt's last payment. */
function preferredTreasury({ arrondiReste, reconciliations }: OfflinePayment): string {
  if (arrondiReste?.status === 'sending') return arrondiReste.treasuryId;
  const latestFirst = [...reconciliations].reverse();
  return latestFirst.find(({ status, treasuryId }) => status === 'done' && treasuryId)?.treasuryId ?? '';
}

/** What the server computer needs to tell whether a closing has counted the remainder. */
export interface ReconciliationSummary {
  sessions: string[];
  /** ISO time of the last reconciliation. */
  le?: string;
  caisseId?: string;
}

export function rapprochementResume({ reconciliations }: OfflinePayment): ReconciliationSummary {
  const done = reconciliations.filter(({ status }) => status === 'done');
  const latestFirst = [...done].reverse();
  const paying = latestFirst.find(({ nuAmount, embAmount }) => nuAmount + embAmount > 0) ?? latestFirst[0];
  return {
    sessions: done
      .map(({ sessionId }) => sessionId)
      .filter(Boolean)
      .slice(-20),
    le: done
      .map(({ reconciledAt }) => reconciledAt)
      .sort()
      .pop(),
    caisseId: paying?.treasuryId,
  };
}

// ---------- Remainders in sentences ----------

/** A remainder as sentences name it. */
export interface Remainder {
  recordId: string;
  montant: number;
  client: string;
}

type LeftInTreasury = Remainder & { caisse: string };

export const remainderOf = (receipt: OfflinePayment): Remainder => ({
  recordId: receipt.id,
  montant: resteARapprocher(receipt),
  client: receipt.clientName || '—',
});

export const totalOf = (remainders: readonly { montant: number }[]): number =>
  roundToCent(remainders.reduce((sum, { montant }) => sum + montant, 0));

const nameOf = ({ name, id }: Treasury) => name || id;

function exclusions({ none, several, cents }: Record<'none' | 'several', Remainder[]> & { cents: LeftInTreasury[] }) {
  return [
    ...oneOrSeveral(
      none,
      ({ montant, client }) =>
        `${money(montant)} (${client}) : aucune caisse utilisable pour ce mode de paiement — ouvrez votre caisse.`,
      (n, total) => `Petits restes sans caisse utilisable : ${n}, ${total} — ouvrez votre caisse.`,
    ),
    ...oneOrSeveral(
      several,
      ({ montant, client }) =>
        `${money(montant)} (${client}) : plusieurs caisses possibles pour ce mode de paiement — rapprochez ce reste sur un bordereau, en choisissant la caisse.`,
      (n, total) =>
        `Petits restes à plusieurs caisses possibles : ${n}, ${total} — rapprochez-les sur un bordereau, en choisissant la caisse.`,
    ),
    ...oneOrSeveral(
      cents,
      ({ montant, client, caisse }) =>
        `${money(montant)} (${client}) : la caisse « ${caisse} » est dans une devise à centimes, ce reste ne se solde pas en gain d’arrondi.`,
      (n, total) =>
        `Petits restes dans une caisse à centimes : ${n}, ${total} — ils ne se soldent pas en gain d’arrondi.`,
    ),
  ];
}

/** No sentence for none, one that names the only remainder, or one with their count and total. */
export function oneOrSeveral<T extends { montant: number }>(
  remainders: readonly T[],
  one: (remainder: T) => string,
  several: (count: number, total: string) => string,
): string[] {
  const [first] = remainders;
  if (!first) return [];
  return [remainders.length === 1 ? one(first) : several(remainders.length, money(totalOf(remainders)))];
}
