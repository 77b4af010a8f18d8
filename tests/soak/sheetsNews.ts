import type { News, Sum } from './sheetsWish';

/** What leaves together. */
export type Press = readonly Sum[];

const DOUBT = /peut-être|impossible de vérifier|délai dépassé|étapes? sur|en double\.$|pas pu être relu/i;
const ABSENT = /rien n.(est|a été) enregistré|pas reçu|pas (été )?(envoyé|enregistré)|non ajouté|a échoué/i;
const RECORDED = /(déjà|bien|est|vient d.être) enregistrée?s?|encaissé sur|^retour d|^paiement \S+ enregistré/i;

/** What a sentence says of a write, if anything. "look": he has to look at what is recorded. */
function newsOf(sentence: string): News | 'look' | undefined {
  if (/portant le même identifiant|exist(e|ait) déjà|est déjà (ouverte|fermée)|Fermez, regardez/.test(sentence))
    return 'look';
  if (DOUBT.test(sentence)) return 'doubt';
  if (ABSENT.test(sentence)) return 'absent';
  return RECORDED.test(sentence) ? 'recorded' : undefined;
}

/** "NU 1 001 Ar (vous aviez saisi 1 002 Ar, non ajouté) était déjà enregistré." speaks of two sums. */
const ASIDE = /\([^()]*non ajouté\)/g;

const sentencesOf = (message: string) => message.replace(ASIDE, '').split(/(?<=[.!?»)])\s*(?=[A-ZÉ\d])|, mais /);

/** All the money that a message calls taken: more than there is looks like a second payment. */
export const collectedIn = (message: string): number =>
  [...message.matchAll(/([\d ]+) Ar encaissé sur/g)].reduce(
    (sum, [, told]) => sum + Number(told!.replaceAll(' ', '')),
    0,
  );

/** How messages name what he has typed: by the amount, or by the field. */
export interface Words {
  amount(typed: number): string;
  fields: Record<string, string>;
}

/** The sums whose amounts stand in a text, alone or with what was sent beside them. */
export function namedIn(text: string, presses: readonly Press[], { amount }: Words): readonly Sum[] {
  const names = (sums: Press) => text.includes(amount(sums.reduce((total, sum) => total + sum.amount, 0)));
  return presses.flatMap((press) => (names(press) ? press : press.filter((sum) => names([sum]))));
}

/** Reads a message as somebody does who has pressed for these sums. What names none is about the last ones. */
export function readNews(message: string, presses: readonly Press[], words: Words): [Sum, News | 'look'][] {
  const last = presses.at(-1) ?? [];
  const meant = (sentence: string): Press => {
    if (/vous venez de saisir est/.test(sentence)) return last;
    const naming = [sentence, message].find((text) => /\d Ar/.test(text));
    if (naming) return namedIn(naming, presses, words);
    const parts = last.filter(({ part }) => sentence.includes(words.fields[part]!));
    return parts.length > 0 ? parts : last;
  };
  return [...sentencesOf(message), ...(message.match(ASIDE) ?? [])].flatMap((sentence) => {
    const news = newsOf(sentence);
    return news ? meant(sentence).map((sum): [Sum, News | 'look'] => [sum, news]) : [];
  });
}
