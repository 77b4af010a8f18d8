/* What became of payments to a supplier whose answer was lost. */

import { findOut, isRecord, readStored, type StoredRecord, textOf } from '../journal/verifierEnregistrement';
import { sameAmount, toNumber } from '../kit/cents';
import { formatAriary } from '../kit/formats';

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
    (type ?? 'payment') === 'payment' &&
    typeof amount === 'number' &&
    sameAmount(amount, expected.amount) &&
    (paymentType === 'packaging') === (expected.type === 'packaging') &&
    (!treasuryId || !expected.treasuryId || textOf(treasuryId) === expected.treasuryId)
  );
}

/**
 * The outcome of one send of supplier payments, of which there are at most two: goods ("N") and packaging ("E").
 * `targets` holds the letters of those that were sent.
 */
export async function verifierPaiementFournisseur(
  base: string,
  targets: string,
): Promise<{ supprime: boolean; message: string } | false | null> {
  const letters = ['N', 'E'] as const;
  const readings = letters.map((letter) => lireDocumentFournisseur(`SPAY${base}${letter}`));
  const payments = (await Promise.all(readings)).map((reading, i) => ({ ...reading, letter: letters[i]! }));
  const nameAll = (wanted: EtatDocumentFournisseur['etat']) =>
    payments.flatMap(({ etat, doc }) => (etat === wanted && doc ? [paymentName(doc)] : [])).join(' et ');

  const presentNames = nameAll('present');
  if (presentNames) {
    const missing = payments
      .filter(({ etat, letter }) => etat !== 'present' && targets.includes(letter))
      .map(({ etat, letter }) => {
        const part = letter === 'E' ? 'Emballage' : 'NU';
        return etat === 'inconnu'
          ? ` Le paiement ${part} n’a pas pu être vérifié : regardez le bordereau.`
          : ` Le paiement ${part} de ce même envoi n’est PAS enregistré.`;
      });
    const message = `Le paiement ${presentNames} envoyé plus tôt était déjà enregistré : l’envoi avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté ni débité une 2e fois.${missing.join('')} Regardez le bordereau, puis saisissez un nouveau paiement s’il en manque un.`;
    return { supprime: false, message };
  }
  if (payments.some(({ etat }) => etat === 'inconnu')) return null;
  const deleted = nameAll('supprime');
  return (
    deleted !== '' && {
      supprime: true,
      message: `Le paiement ${deleted} envoyé plus tôt a été supprimé au bureau : il n’est plus enregistré. Saisissez-le de nouveau si besoin.`,
    }
  );
}

const paymentName = ({ paymentType, amount }: StoredRecord) =>
  `${paymentType === 'packaging' ? 'Emballage' : 'NU'} de ${formatAriary(toNumber(amount))}`;
