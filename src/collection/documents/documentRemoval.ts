/* Taking a payment or a credit note off its slip again: who may, why, and what he is told. */
import { erreurPeutEtreEnregistree } from '../../journal/sendRequest';
import { toNumber } from '../../kit/cents';
import { formatAriary, formatAriaryCentimes } from '../../kit/formats';
import { felt } from '../../kit/gestures';
import { recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { isMissing } from '../../link/errors';
import { arrondisRetiresDe } from '../../slips/restesArrondi';
import { lignesDocument, type SettlementSlip, type SlipDocument } from '../../slips/slipRecord';
import { totalOnSlip } from '../totalOnSlip';
import { type DocumentKind, documentKind } from './documentKind';

export const MOTIFS_RETRAIT = {
  deplacement: ['regroupement', 'echeance', 'demandeClient', 'erreurSaisie', 'autre'],
  paiement: ['saisieDouble', 'montantErrone', 'mauvaisBordereau', 'nonEncaisse', 'autre'],
  avoirImport: ['soldeErrone', 'dejaRegle', 'geste', 'autre'],
  rattachement: ['retraitAbusif', 'retraitErreur', 'fusionVidee', 'ecartControle', 'autre'],
  annulationDoublon: ['venteRefacturee', 'ancienRetrait', 'autre'],
} as const;

/** Of a payment that is removed. */
export const MOTIF_LABELS: Readonly<Record<(typeof MOTIFS_RETRAIT)['paiement'][number], string>> = {
  saisieDouble: 'Paiement saisi deux fois',
  montantErrone: 'Montant erroné',
  mauvaisBordereau: 'Saisi sur le mauvais bordereau',
  nonEncaisse: 'Paiement non encaissé (chèque rejeté, mobile money échoué…)',
  autre: 'Autre',
};

export const isMotifComplete = (code: string, text: string): boolean => code in MOTIF_LABELS && text.trim().length >= 3;

export interface Remover {
  can: (right: string) => boolean;
  isAdmin: boolean;
  role: string | undefined;
}

/** The documents of such a slip stay as they are. */
export const isSealed = ({ status }: Pick<SettlementSlip, 'status'>): boolean =>
  status === 'merged' || status === 'cancelled';

/** An invoice is cancelled at the office only. */
export function canRemove(
  { type }: Pick<SlipDocument, 'type'>,
  slip: Pick<SettlementSlip, 'status'>,
  { can, isAdmin, role }: Remover,
): boolean {
  if (isSealed(slip) || (slip.status === 'archived' && !isAdmin)) return false;
  if (type === 'creditNote') return can('settlements:remove_credit_note');
  // Stored roles may end in a blank.
  return type === 'payment' && can('settlements:remove_payment') && (isAdmin || role?.trim() === 'manager');
}

/** `roundings`: those booked with the payment; `takesRoundings`: whether the server computer removes them with it. */
function sayPaymentRemoval(
  payment: SlipDocument,
  kind: DocumentKind,
  roundings: readonly SlipDocument[],
  takesRoundings: boolean | null,
): { title: string; message: string } {
  const amount = formatAriary(payment.amount);
  if (kind === 'gain' || kind === 'loss') {
    return {
      title: 'Supprimer cet arrondi ?',
      message: `L’arrondi de ${amount} sera retiré du bordereau (il n’a aucun mouvement de caisse).`,
    };
  }
  const title = 'Supprimer ce paiement ?';
  const rounding = formatAriary(sumOf(roundings));
  if (roundings.length === 0) {
    return {
      title,
      message: `Le paiement de ${amount} sera retiré du bordereau et le mouvement correspondant sera annulé en caisse. Si la caisse a été clôturée depuis, l'opération sera refusée par le serveur.`,
    };
  }
  if (takesRoundings === null) {
    return {
      title,
      message: `Le paiement de ${amount} sera retiré du bordereau et le mouvement correspondant sera annulé en caisse. L’ajustement d’arrondi de cet encaissement (${rounding}) sera retiré avec lui par un poste serveur 2.0.34 ou plus récent ; avec une version plus ancienne, il restera sur le bordereau. Si la caisse a été clôturée depuis, l'opération sera refusée par le serveur.`,
    };
  }
  return {
    title,
    message: takesRoundings
      ? `Le paiement de ${amount} sera retiré du bordereau et le mouvement correspondant sera annulé en caisse. L’ajustement d’arrondi de cet encaissement (${rounding}) sera retiré avec lui. Si la caisse a été clôturée depuis, l'opération sera refusée par le serveur.`
      : `Le paiement de ${amount} sera retiré du bordereau et le mouvement correspondant sera annulé en caisse. Le poste serveur est d’une version d’avant la 2.0.34 : l’ajustement d’arrondi de cet encaissement (${rounding}) restera sur le bordereau. Si la caisse a été clôturée depuis, l'opération sera refusée par le serveur.`,
  };
}

/** `roundings`: those that went with the payment. */
const sayRoundingsRemoved = (payment: SlipDocument, roundings: readonly SlipDocument[]): string =>
  `Paiement de ${formatAriaryCentimes(payment.amount)} supprimé. L’ajustement d’arrondi lié (${formatAriaryCentimes(sumOf(roundings))}) a été retiré avec lui : le bordereau reprend le solde d’avant l’encaissement.`;

const sumOf = (documents: readonly SlipDocument[]): number =>
  documents.reduce((sum, { amount }) => sum + toNumber(amount), 0);

/** Removing a credit note takes what came back out of the stock again: why the stock does not allow it. */
export async function stockRefusal(creditNote: SlipDocument): Promise<string | undefined> {
  const refusals = lignesDocument(creditNote).flatMap(({ bottleId, crateId, quantity }) => [
    bottleId &&
      refusalOf(
        'bottles',
        bottleId,
        quantity,
        (name) => `Stock insuffisant pour la bouteille ${name}. Suppression impossible.`,
      ),
    crateId &&
      refusalOf(
        'crates',
        crateId,
        quantity,
        (name) => `Stock insuffisant pour le casier ${name}. Suppression impossible.`,
      ),
  ]);
  return (await Promise.all(refusals)).find(Boolean) || undefined;
}

/** A record that cannot be read counts as one without stock. */
async function refusalOf(
  collection: string,
  id: string,
  quantity: number | undefined,
  say: (name: string) => string,
): Promise<string | undefined> {
  const item = await apiRequest<{ stock?: number; designation?: string } | null>(recordPath(collection, id)).catch(
    () => null,
  );
  const isEnough = item !== null && toNumber(item.stock) >= toNumber(quantity);
  return isEnough ? undefined : say(item?.designation || id);
}

// ---------- The request ----------

export interface Removal {
  question: { title: string; message: string };
  operation: 'settlement-remove-payment' | 'settlement-remove-credit-note';
  body: object;
  /** What went with the document, if the answer tells. */
  newsOf?: (answer: unknown) => string | undefined;
}

export const creditNoteRemoval = (creditNote: SlipDocument): Removal => ({
  question: {
    title: 'Supprimer cet avoir ?',
    message: `L'avoir de ${formatAriary(totalOnSlip(creditNote))} sera retiré du bordereau et le stock concerné sera décrémenté en conséquence. Action irréversible.`,
  },
  operation: 'settlement-remove-credit-note',
  body: { creditNoteId: creditNote.id },
});

/** `roundings`: those booked with the payment; `takesRoundings`: whether the server computer removes them with it. */
export const paymentRemoval = (
  payment: SlipDocument,
  { motifCode, motif }: { motifCode: string; motif: string },
  roundings: readonly SlipDocument[],
  takesRoundings: boolean | null,
): Removal => ({
  question: sayPaymentRemoval(payment, documentKind(payment), roundings, takesRoundings),
  operation: 'settlement-remove-payment',
  body: { paymentId: payment.id, motifCode, motif: motif.trim() },
  newsOf(answer) {
    const removed = arrondisRetiresDe(roundings, answer);
    return removed.length > 0 ? sayRoundingsRemoved(payment, removed) : undefined;
  },
});

/** Gives the news of it. `onDoubt`: it may be gone although this fails; the slip tells. */
export async function removeDocument(
  slip: SettlementSlip,
  { operation, body, newsOf }: Removal,
  onDoubt: () => void,
): Promise<string | undefined> {
  const request = apiRequest(`/_operations/${operation}`, { method: 'POST', body: { slipId: slip.id, ...body } });
  const answer = await felt(request).catch((error) => {
    if (erreurPeutEtreEnregistree(error) || isMissing(error)) onDoubt();
    throw error;
  });
  return newsOf?.(answer);
}
