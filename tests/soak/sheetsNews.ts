import { formatAriary } from '../../src/kit/formats';
import { readable } from './sheetsScreen';
import type { News, Sum } from './sheetsWish';

const DOUBT =
  /peut-être|impossible de vérifier|délai dépassé|étapes? sur|en double\.$|enregistrée?, mais|pas pu être relu/i;
const ABSENT = /rien n.(est|a été) enregistré|pas reçu|pas (été )?(envoyé|enregistré)|non ajouté/i;
const RECORDED = /(déjà|bien|est|vient d.être) enregistrée?s?|encaissé sur/i;

/** What a sentence says of a write, if anything. */
function newsOf(sentence: string): News | undefined {
  if (DOUBT.test(sentence)) return 'doubt';
  if (ABSENT.test(sentence)) return 'absent';
  return RECORDED.test(sentence) ? 'recorded' : undefined;
}

/** "NU 1 001 Ar (vous aviez saisi 1 002 Ar, non ajouté) était déjà enregistré." speaks of two sums. */
const ASIDE = /\([^()]*non ajouté\)/g;

/**
 * Reads a message as somebody does who has sent these sums, some of them together. What names no amount is about the last
 * ones.
 */
export function readNews(message: string, sums: readonly Sum[], presses: readonly (readonly Sum[])[]): [Sum, News][] {
  const sentences = message.replace(ASIDE, '').split(/(?<=[.!?»)])\s*(?=[A-ZÉ\d])/);
  return [...sentences, ...(message.match(ASIDE) ?? [])].flatMap((sentence) => {
    const news = newsOf(sentence);
    if (!news) return [];
    const naming = [sentence, message].find((text) => /\d Ar/.test(text));
    const named = naming ? namedIn(naming, sums, presses) : (presses.at(-1) ?? []);
    return named.map((sum): [Sum, News] => [sum, news]);
  });
}

function namedIn(text: string, sums: readonly Sum[], presses: readonly (readonly Sum[])[]): readonly Sum[] {
  const names = (...named: readonly Sum[]) =>
    text.includes(readable(formatAriary(named.reduce((total, { amount }) => total + amount, 0))));
  return [...presses.filter((press) => names(...press)).flat(), ...sums.filter((sum) => names(sum))];
}
