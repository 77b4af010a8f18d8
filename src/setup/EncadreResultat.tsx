import { useEffect, useRef } from 'react';
import { Icone } from '../kit/icones';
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
  return (
    <div ref={cadre} className={`note note--${result.ok ? 'success' : 'error'}`} role={result.ok ? 'status' : 'alert'}>
      <Icone role={result.ok ? 'succes' : 'erreur'} />
      <span className="note__text">{result.msg}</span>
    </div>
  );
}
