import { useEffect, useRef } from 'react';
import { Note } from '../kit/Note';
import type { Resultat } from './resultat';

/** The keyboard has gone, and the page has its full height again. */
const CLAVIER_FERME_MS = 350;

/** Failures that were brought before the user's eyes once. */
const montres = new WeakSet<Resultat>();

/** The outcome of what the user just asked for, where he asked for it. */
export function EncadreResultat({ result }: { result: Resultat }) {
  const cadre = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (result.ok || montres.has(result)) return;
    montres.add(result);
    (document.activeElement as HTMLElement | null)?.blur();
    const montrer = () => cadre.current?.scrollIntoView({ block: 'center' });
    montrer();
    setTimeout(montrer, CLAVIER_FERME_MS);
  }, [result]);
  return <Note ref={cadre} ton={result.ok ? 'success' : 'error'} texte={result.msg} />;
}
