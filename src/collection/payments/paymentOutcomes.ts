/* What the user is told about a payment once it is known what the server computer holds, sentence by sentence. */
import { sameAmount } from '../../kit/cents';
import { formatAriaryCentimes as money } from '../../kit/formats';

/** `recorded`: the parts that an earlier send had recorded; `sent`: the one that has just followed them. */
export function sayAlreadyRecorded([first = '', second]: readonly string[], sent?: string): string[] {
  if (sent) {
    return [
      `${first} était déjà enregistré (l’envoi précédent avait abouti, seule la réponse s’était perdue) ; ${sent} vient d’être enregistré.`,
    ];
  }
  return [
    second
      ? `${first} et ${second} étaient déjà enregistrés (l’envoi précédent avait abouti, seule la réponse s’était perdue) : rien n’a été ajouté.`
      : `${first} était déjà enregistré (l’envoi précédent avait abouti, seule la réponse s’était perdue) : rien n’a été ajouté.`,
    'Pour encaisser une autre somme, saisissez un nouveau paiement.',
  ];
}

export const sayNeverReceived = (send: string): string[] => [
  `Le serveur n’avait pas reçu l’envoi précédent (${send}) : rien n’est enregistré.`,
  'Vous pouvez saisir le paiement — il ne sera jamais enregistré deux fois.',
];

export const sayCollected = (number: string, collected: number): string =>
  `${money(collected)} encaissé sur ${number}.`;
export const sayPaidBack = (number: string, paid: number): string => `${money(paid)} remboursé sur ${number}.`;

/** A payment that was recorded together with the rounding of its gap. */
export interface RoundedPayment {
  /** Of the slip. */
  number: string;
  /** Above 0 a loss, below 0 a gain. */
  rounding: number;
  /** One part of the slip was settled, not the whole. */
  onePart: boolean;
  /** What the slip still owes; null when nobody can tell. */
  remaining: number | null;
}

export function sayRounded({ number, rounding, onePart, remaining }: RoundedPayment, collected: number): string[] {
  const received = sayCollected(number, collected);
  if (onePart) {
    return [
      received,
      `Perte d’arrondi de ${money(rounding)} soldée sur la part payée (tracée, sans mouvement de caisse).`,
      `Encore dû sur le bordereau : ${money(remaining)}.`,
    ];
  }
  if (rounding === 0) return [received, 'Bordereau soldé.'];
  return [
    received,
    'Bordereau soldé.',
    rounding < 0 ? `Gain d’arrondi : ${money(-rounding)}.` : `Perte d’arrondi : ${money(rounding)}.`,
  ];
}

export function sayAlreadyRounded({ number, rounding, onePart, remaining }: RoundedPayment): string[] {
  const nothingAdded = `Ce paiement était déjà enregistré sur ${number} (l’envoi précédent avait abouti, seule la réponse s’était perdue) : rien n’a été ajouté.`;
  if (onePart) {
    return [
      nothingAdded,
      remaining === null
        ? `L’encaissement enregistré a soldé une part en perte d’arrondi de ${money(rounding)} ; le reste du bordereau reste dû.`
        : `L’encaissement enregistré a soldé une part en perte d’arrondi de ${money(rounding)} ; encore dû sur le bordereau : ${money(remaining)}.`,
    ];
  }
  if (sameAmount(rounding, 0)) return [nothingAdded];
  return [
    nothingAdded,
    rounding < 0
      ? `L’encaissement enregistré a soldé le bordereau, gain d’arrondi : ${money(-rounding)}.`
      : `L’encaissement enregistré a soldé le bordereau, perte d’arrondi : ${money(rounding)}.`,
  ];
}
