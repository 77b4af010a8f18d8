/* What became of payments to a supplier whose answer was lost. */

import { findOut, isRecord, readStored, type StoredRecord, textOf } from '../../journal/verifierEnregistrement';
import { sameAmount, toNumber } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { PART_LABELS, type Parts, SLIP_PARTS, type SlipPart } from '../../slips/slipParts';

export type EtatDocumentFournisseur =
  { etat: 'present' | 'supprime'; doc: StoredRecord } | { etat: 'absent' | 'inconnu'; doc?: undefined };

export async function lireDocumentFournisseur(id: string): Promise<EtatDocumentFournisseur> {
  const result = await findOut<EtatDocumentFournisseur>(
    async () => {
      const doc = await readStored('supplier_documents', id);
      return doc && { etat: doc.deletedAt ? 'supprime' : 'present', doc };
    },
    () => ({ etat: 'absent' }),
  );
  return result ?? { etat: 'inconnu' };
}

export function paiementCorrespond(
  document: unknown,
  expected: { amount: number; type: string; treasuryId?: string },
): boolean {
  if (!isRecord(document)) return false;
  const { type, amount, paymentType, treasuryId } = document;
  return (
    (type || 'payment') === 'payment' &&
    typeof amount === 'number' &&
    sameAmount(amount, expected.amount) &&
    (paymentType === 'packaging') === (expected.type === 'packaging') &&
    (!treasuryId || !expected.treasuryId || textOf(treasuryId) === expected.treasuryId)
  );
}

// ---------- One entry, which pays at most both parts ----------

/** How the payments of an entry are named after its write marker. */
export const PART_LETTERS: Parts<string> = { product: 'N', packaging: 'E' };

export const paymentId = (markerId: string, part: SlipPart): string => `SPAY${markerId}${PART_LETTERS[part]}`;

/** What the server computer holds of an entry. */
export type HeldPayments = Parts<EtatDocumentFournisseur>;

export async function readHeldPayments(markerId: string): Promise<HeldPayments> {
  const [product, packaging] = await Promise.all([
    lireDocumentFournisseur(paymentId(markerId, 'product')),
    lireDocumentFournisseur(paymentId(markerId, 'packaging')),
  ]);
  return { product, packaging };
}

/** Whether the server computer has told of both parts. */
export const isAnswered = (held: HeldPayments): boolean => SLIP_PARTS.every((part) => held[part].etat !== 'inconnu');

/** What became of an entry, in words: false when nothing of it ever arrived, null when nobody can tell. */
export function verifierPaiementFournisseur(
  held: HeldPayments,
  sent: readonly SlipPart[],
): { supprime: boolean; message: string } | false | null {
  const nameAll = (wanted: EtatDocumentFournisseur['etat']) =>
    SLIP_PARTS.flatMap((part) => {
      const { etat, doc } = held[part];
      return etat === wanted && doc ? [paymentName(doc)] : [];
    }).join(' et ');

  const presentNames = nameAll('present');
  if (presentNames) {
    const missing = sent
      .filter((part) => held[part].etat !== 'present')
      .map((part) =>
        held[part].etat === 'inconnu'
          ? ` Le paiement ${PART_LABELS[part].short} n’a pas pu être vérifié : regardez le bordereau.`
          : ` Le paiement ${PART_LABELS[part].short} de ce même envoi n’est PAS enregistré.`,
      );
    const message = `Le paiement ${presentNames} envoyé plus tôt était déjà enregistré : l’envoi avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté ni débité une 2e fois.${missing.join('')} Regardez le bordereau, puis saisissez un nouveau paiement s’il en manque un.`;
    return { supprime: false, message };
  }
  if (!isAnswered(held)) return null;
  const deleted = nameAll('supprime');
  return (
    deleted !== '' && {
      supprime: true,
      message: `Le paiement ${deleted} envoyé plus tôt a été supprimé au bureau : il n’est plus enregistré. Saisissez-le de nouveau si besoin.`,
    }
  );
}

/** "NU de 50 000 Ar" */
export const paymentName = ({ paymentType, amount }: StoredRecord): string =>
  `${paymentType === 'packaging' ? 'Emballage' : 'NU'} de ${formatAriary(toNumber(amount))}`;
