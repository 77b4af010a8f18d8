import type { News, Sum } from './sheetsWish';

/** What leaves together. */
export type Press = readonly Sum[];

const DOUBT =
  /peut-être|impossible de vérifier|délai dépassé|étapes? sur|en double\.$|enregistrée?, mais|pas pu être relu/i;
const ABSENT = /rien n.(est|a été) enregistré|pas reçu|pas (été )?(envoyé|enregistré)|non ajouté/i;
const RECORDED = /(déjà|bien|est|vient d.être) enregistrée?s?|encaissé sur|^retour d/i;

/** What a sentence says of a write, if anything. "look": he has to look at what is recorded. */
function newsOf(sentence: string): News | 'look' | undefined {
  if (/même identifiant|exist(e|ait) déjà/.test(sentence)) return 'look';
  if (DOUBT.test(sentence)) return 'doubt';
  if (ABSENT.test(sentence)) return 'absent';
  return RECORDED.test(sentence) ? 'recorded' : undefined;
}

/** "NU 1 001 Ar (vous aviez saisi 1 002 Ar, non ajouté) était déjà enregistré." speaks of two sums. */
const ASIDE = /\([^()]*non ajouté\)/g;

const sentencesOf = (message: string) => message.replace(ASIDE, '').split(/(?<=[.!?»)])\s*(?=[A-ZÉ\d])/);

/** All the money that a message calls taken: more than there is looks like a second payment. */
export const collectedIn = (message: string): number =>
  [...message.matchAll(/([\d ]+) Ar encaissé sur/g)].reduce(
    (sum, [, told]) => sum + Number(told!.replaceAll(' ', '')),
    0,
  );

/** The sums that a text names, alone or with what was sent beside them. `words`: how an amount is written. */
export function namedIn(text: string, presses: readonly Press[], words: (amount: number) => string): readonly Sum[] {
  const names = (sums: Press) => text.includes(words(sums.reduce((total, { amount }) => total + amount, 0)));
  return presses.flatMap((press) => (names(press) ? press : press.filter((sum) => names([sum]))));
}

/** Reads a message as somebody does who has pressed for these sums. What names none is about the last ones. */
export function readNews(
  message: string,
  presses: readonly Press[],
  words: (amount: number) => string,
): [Sum, News | 'look'][] {
  return [...sentencesOf(message), ...(message.match(ASIDE) ?? [])].flatMap((sentence) => {
    const news = newsOf(sentence);
    if (!news) return [];
    const isLast = /vous venez de saisir est/.test(sentence);
    const naming = isLast ? undefined : [sentence, message].find((text) => /\d Ar/.test(text));
    const told = naming ? namedIn(naming, presses, words) : (presses.at(-1) ?? []);
    return told.map((sum): [Sum, News | 'look'] => [sum, news]);
  });
}
