/**
 * A part of a list in words: standing first, after others, and last where that is told in another way. Whole texts, so
 * that the translation knows them.
 */
export interface Part {
  alone: string;
  next?: (before: string) => string;
  last?: (before: string) => string;
}

/** "a, b et c"; a part that is false is left out. The form for a place in which a part never stands can be missing. */
export function enumerate(all: (Part | '' | false | null | undefined)[]): string {
  const parts = all.filter((part): part is Part => Boolean(part));
  return parts.reduce((before, { alone, next, last }, i) => {
    if (i === 0) return alone;
    return (i === parts.length - 1 ? (last ?? next) : next)?.(before) ?? before;
  }, '');
}
