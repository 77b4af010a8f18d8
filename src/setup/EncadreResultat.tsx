import { useEffect, useRef } from 'react';
import { Note } from '../kit/Note';
import { platform } from '../link/platform';
import type { Result } from './result';

/** The keyboard has gone, and the page has its full height again. */
const KEYBOARD_CLOSED_MS = 350;

/** Failures that were brought before the user's eyes once. */
const shownOnce = new WeakSet<Result>();

/** The outcome of what the user just asked for, where he asked for it. */
export function EncadreResultat({ result }: { result: Result }) {
  const frame = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (result.ok || shownOnce.has(result)) return;
    shownOnce.add(result);
    (document.activeElement as HTMLElement | null)?.blur();
    const show = () => frame.current?.scrollIntoView({ block: 'center' });
    show();
    return platform.after(KEYBOARD_CLOSED_MS, show);
  }, [result]);
  return <Note ref={frame} tone={result.ok ? 'success' : 'error'} text={result.msg} />;
}
