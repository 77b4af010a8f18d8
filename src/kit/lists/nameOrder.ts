let collator: Intl.Collator | undefined;

/** The phone's order of names. Its first use costs a slow phone a tenth of a second: call it while an answer is awaited. */
export function nameOrder(): Intl.Collator {
  collator ??= new Intl.Collator();
  return collator;
}

/** The rows in the order of their names; one without a name counts as the empty text. */
export function sortByName<Row>(rows: readonly Row[], nameOf: (row: Row) => string | null | undefined): Row[] {
  const { compare } = nameOrder();
  return [...rows].sort((a, b) => compare(nameOf(a) || '', nameOf(b) || ''));
}
