import { useCallback, useEffect, useRef, useState } from 'react';
import { plateforme } from '../link/plateforme';

/** Small values of a page (tab, filters, search) that survive a reload, but not a new start of the application. */

const cleEtat = (cle: string) => `mobile.state.${cle}`;
const cleRecherche = (cle: string) => `mobile.search.${cle}`;

/** Like `useState`, kept under the page's key. Null removes what was kept. */
export function useSessionState<T>(cle: string, initial: T): [T, (suivant: T | ((courant: T) => T)) => void] {
  const [valeur, setValeur] = useState(() => lireEtatSession(cle, initial));
  const derniere = useRef(valeur);
  const changer = useCallback(
    (suivant: T | ((courant: T) => T)) => {
      derniere.current = typeof suivant === 'function' ? (suivant as (courant: T) => T)(derniere.current) : suivant;
      // Written at once: the page may go away with this very change.
      ecrireEtatSession(cle, derniere.current);
      setValeur(derniere.current);
    },
    [cle],
  );
  return [valeur, changer];
}

/** The same for a search text; an empty text is not kept. */
export function useSearchState(cle: string, initial = ''): [string, (texte: string) => void] {
  const [texte, setTexte] = useState(() => lire(cleRecherche(cle)) ?? initial);
  useEffect(() => ecrire(cleRecherche(cle), texte || null), [cle, texte]);
  return [texte, setTexte];
}

function lireEtatSession<T>(cle: string, initial: T): T {
  const texte = lire(cleEtat(cle));
  if (texte === null) return initial;
  try {
    return JSON.parse(texte);
  } catch {
    // A text is kept as it stands, without quotes.
    return texte as T;
  }
}

function ecrireEtatSession(cle: string, valeur: unknown): void {
  if (valeur === null || valeur === undefined) ecrire(cleEtat(cle), null);
  else ecrire(cleEtat(cle), typeof valeur === 'string' ? valeur : JSON.stringify(valeur));
}

/** Session storage that is missing, full or refused never stops a page. */
function lire(cle: string): string | null {
  try {
    return plateforme.session.lire(cle);
  } catch {
    return null;
  }
}

function ecrire(cle: string, texte: string | null): void {
  try {
    if (texte === null) plateforme.session.oublier(cle);
    else plateforme.session.ecrire(cle, texte);
  } catch {
    // The value still changes on screen.
  }
}
