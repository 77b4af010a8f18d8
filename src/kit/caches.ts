/**
 * What pages keep in memory for the next page that shows it. Every such cache stands in this one register and says
 * what empties it; a reload of the application empties them all.
 */

/** `finDeSession`: the next user must not see it. `autreServeur`: it may outlive the user, but not the business. */
export type VideQuand = 'finDeSession' | 'autreServeur';

export interface CacheDePage<T> {
  /** What was kept, or undefined. */
  lire(): T | undefined;
  ecrire(valeur: T): void;
  /** Keeps the answer of a read, and passes it on. An answer that arrives after the cache was emptied is not kept. */
  garder(lecture: Promise<T>): Promise<T>;
  vider(): void;
}

const registre = new Map<string, { videQuand: VideQuand; vider: () => void }>();

export function cacheDePage<T>(nom: string, videQuand: VideQuand): CacheDePage<T> {
  let contenu: T | undefined;
  let generation = 0;
  const cache: CacheDePage<T> = {
    lire: () => contenu,
    ecrire(valeur) {
      contenu = valeur;
    },
    async garder(lecture) {
      const depart = generation;
      const valeur = await lecture;
      if (depart === generation) contenu = valeur;
      return valeur;
    },
    vider() {
      contenu = undefined;
      generation++;
    },
  };
  registre.set(nom, { videQuand, vider: cache.vider });
  return cache;
}

/** The end of a session empties the caches of the user; another server computer empties them all. */
export function viderCaches(evenement: VideQuand): void {
  for (const { videQuand, vider } of registre.values()) {
    if (evenement === 'autreServeur' || videQuand === evenement) vider();
  }
}

/** Starts the application again on its first page, with every cache empty: after a change of warehouse or of server. */
export function relancerApplication(): void {
  window.location.hash = '#/';
  window.location.reload();
}
