/**
 * The day of a fiche, "07/03/2026", from its leading "YYYY-MM-DD"; another text as it stands. Not by way of a time: late in
 * the evening that would be the next day.
 */
export const ficheDate = (date: string | null | undefined): string =>
  (date ?? '').replace(/^(\d{4})-(\d{2})-(\d{2}).*$/s, '$3/$2/$1');
