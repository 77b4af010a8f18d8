/** Tells a page whether an answer still belongs to the last read it started. One for each kind of read. */
export interface JetonDerniereLecture {
  /** Call it before the read: gives the read's number. */
  demarrer(): number;
  estLaDerniere(reading: number): boolean;
}

export function derniereLecture(): JetonDerniereLecture {
  let latest = 0;
  return {
    demarrer: () => ++latest,
    estLaDerniere: (reading) => reading === latest,
  };
}
