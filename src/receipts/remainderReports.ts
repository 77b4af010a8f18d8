import { formatAriaryCentimes as money } from '../kit/formats';
import { smallRemainderThreshold } from '../slips/restesArrondi';
import type { OfflinePayment } from './offlinePayment';
import {
  oneOrSeveral,
  type PlannedRemainder,
  type Remainder,
  remainderOf,
  resteSousSeuil,
  type SmallRemainderPlan,
  totalOf,
} from './smallRemainders';

/* What the receipts page tells before and after small remainders are settled. */

/** A line of the page's reports. Its key is unique among them. */
export interface LigneBilan {
  cle: string;
  texte: string;
  alerte?: boolean;
}

export interface ResultatPetitReste extends Remainder {
  issue: 'fait' | 'refuse' | 'compte' | 'incertain' | 'classe';
  /** Of a refusal; it may have several lines. */
  raison?: string;
}

// ---------- Before ----------

/** What the user confirms. */
export function resumePetitsRestes({ lignes, total, exclus }: SmallRemainderPlan): string[] {
  const byTreasury = new Map<string, PlannedRemainder[]>();
  for (const line of lignes) byTreasury.set(line.caisse.id, [...(byTreasury.get(line.caisse.id) ?? []), line]);
  return [
    `Petits restes à solder : ${lignes.length}, ${money(total)} en tout. Chaque reste entre dans sa caisse comme gain d’arrondi (une ligne tracée par encaissement, au journal).`,
    ...[...byTreasury.values()].map((lines) => {
      const { name, id } = lines[0]!.caisse;
      return `Caisse « ${name || id} » : ${lines.length} — ${money(totalOf(lines))}`;
    }),
    ...exclus,
  ];
}

export const countedRemaindersText = (counted: readonly { montant: number }[]): string =>
  `Petits restes déjà comptés à une clôture de caisse : ${counted.length}, ${money(totalOf(counted))} — l’excédent ou le manque de cette clôture les a comptés : ils ne sont pas remis en caisse.`;

/**
 * What becomes of the remainders that were counted at a closing (`restesComptesAClasser`): those that the server computer
 * can note as such, and a sentence for each group. `canClassify` is the context's `classement`.
 */
export function sortCountedRemainders(
  counted: readonly OfflinePayment[],
  canClassify: boolean | null,
): { aClasser: OfflinePayment[]; lignes: string[] } {
  const say = (receipts: readonly OfflinePayment[], sentence: (count: number, total: string) => string) =>
    receipts.length > 0 ? [sentence(receipts.length, money(totalOf(receipts.map(remainderOf))))] : [];
  if (canClassify !== true) {
    return {
      aClasser: [],
      lignes: say(
        counted,
        (n, total) =>
          `Petits restes déjà comptés à une clôture de caisse : ${n}, ${total} — le poste serveur est d’une version d’avant la 2.0.35 : ils restent sur leur encaissement. Ne les rapprochez pas à la main (ils sont déjà en caisse) ; mettez le poste serveur à jour pour les classer.`,
      ),
    };
  }
  const aClasser = counted.filter(resteSousSeuil);
  const others = counted.filter((receipt) => !resteSousSeuil(receipt));
  return {
    aClasser,
    lignes: [
      ...say(
        aClasser,
        (n, total) =>
          `Petits restes déjà comptés à une clôture de caisse : ${n}, ${total} — ils seront classés « compté à la clôture », sans mouvement de caisse : plus rien à rapprocher.`,
      ),
      ...say(
        others,
        (n, total) =>
          `Petits restes déjà comptés à une clôture de caisse, au seuil du solde automatique (${money(smallRemainderThreshold())}) ou au-dessus : ${n}, ${total} — ils restent sur leur encaissement. Ne les rapprochez pas à la main (ils sont déjà en caisse) ; prévenez le responsable.`,
      ),
    ],
  };
}

// ---------- After ----------

export function bilanPetitsRestes(results: readonly ResultatPetitReste[]): LigneBilan[] {
  const settled = results.filter(({ issue }) => issue === 'fait');
  const counted = results.filter(({ issue }) => issue === 'compte');
  const lost = results.filter(({ issue }) => issue === 'incertain');
  return [
    ...(settled.length > 0 ? [{ cle: 'faits', texte: settledText(settled) }] : []),
    ...refusals(results, 'refus', {
      one: ({ montant, client }) => `${money(montant)} (${client}) non soldé :`,
      several: (n, total) => `Petits restes non soldés : ${n}, ${total} :`,
    }),
    ...(counted.length > 0 ? [{ cle: 'comptes', texte: countedRemaindersText(counted), alerte: true }] : []),
    ...lostAnswerText(lost).map((texte) => ({ cle: 'incertains', texte, alerte: true })),
  ];
}

const settledText = (settled: readonly Remainder[]) =>
  `Petits restes soldés : ${settled.length}, ${money(totalOf(settled))} en gain d’arrondi.`;

/** One sentence, or none when no answer was lost. */
export const lostAnswerText = (remainders: readonly Remainder[]): string[] =>
  oneOrSeveral(
    remainders,
    ({ montant, client }) =>
      `${money(montant)} (${client}) : la réponse du serveur s’est perdue — le reste sera vérifié au prochain passage en ligne (rien n’est écrit deux fois).`,
    (n, total) =>
      `Petits restes à reprendre : ${n}, ${total} — la réponse du serveur s’est perdue ; ils seront vérifiés au prochain passage en ligne (rien n’est écrit deux fois).`,
  );

export function bilanClassement(results: readonly ResultatPetitReste[]): LigneBilan[] {
  const classified = results.filter(({ issue }) => issue === 'classe');
  const texte = `Petits restes classés « compté à la clôture » : ${classified.length}, ${money(totalOf(classified))} — aucun mouvement de caisse.`;
  return [
    ...(classified.length > 0 ? [{ cle: 'classes', texte }] : []),
    ...refusals(results, 'classe-refus', {
      one: ({ montant, client }) => `${money(montant)} (${client}) non classé :`,
      several: (n, total) => `Petits restes non classés : ${n}, ${total} :`,
    }),
  ];
}

/** What a later look at the server computer found of settlements whose answer was lost. */
export interface RecheckedRemainders {
  faits: readonly Remainder[];
  absents: readonly Remainder[];
}

export function bilanReverification({ faits, absents }: RecheckedRemainders): LigneBilan[] {
  const [only] = faits;
  const found =
    only && faits.length === 1
      ? `Petit reste soldé : ${money(only.montant)} (${only.client}), gain d’arrondi.`
      : settledText(faits);
  const missing = `Petits restes de nouveau à solder : ${absents.length}, ${money(totalOf(absents))} — leur solde est absent du serveur, rien n’est en caisse. Touchez de nouveau « Solder les petits restes ».`;
  return [
    ...(faits.length > 0 ? [{ cle: 'faits', texte: found }] : []),
    ...(absents.length > 0 ? [{ cle: 'absents', texte: missing, alerte: true }] : []),
  ];
}

/** Refused remainders, once for each reason: a heading, then the lines of the reason. */
function refusals(
  results: readonly ResultatPetitReste[],
  key: string,
  heading: { one: (refused: Remainder) => string; several: (count: number, total: string) => string },
): LigneBilan[] {
  const byReason = new Map<string, ResultatPetitReste[]>();
  for (const result of results) {
    if (result.issue !== 'refuse') continue;
    const reason = result.raison ?? '';
    byReason.set(reason, [...(byReason.get(reason) ?? []), result]);
  }
  return [...byReason].flatMap(([reason, refused], index) => {
    const group = `${key}-${index + 1}`;
    const lines = reason.split('\n').map((line) => line.trim());
    return [
      ...oneOrSeveral(refused, heading.one, heading.several).map((texte) => ({ cle: group, texte, alerte: true })),
      ...lines.filter(Boolean).map((texte, line) => ({ cle: `${group}-${line}`, texte, alerte: true })),
    ];
  });
}
