/** Tells a page whether an answer still belongs to the last read it started. One for each kind of read. */
export interface JetonDerniereLecture {
  /** Call it before the read: gives the read's number. */
  demarrer(): number;
  estLaDerniere(lecture: number): boolean;
}

export function derniereLecture(): JetonDerniereLecture {
  let derniere = 0;
  return {
    demarrer: () => ++derniere,
    estLaDerniere: (lecture) => lecture === derniere,
  };
}
