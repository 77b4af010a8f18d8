import { type RefObject, useLayoutEffect, useRef } from 'react';

/** The latest value given, for timers and listeners that outlive the render that set them up. */
export function useDernier<T>(valeur: T): RefObject<T> {
  const dernier = useRef(valeur);
  useLayoutEffect(() => {
    dernier.current = valeur;
  });
  return dernier;
}
