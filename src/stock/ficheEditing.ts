import { useCallback, useRef, useState } from 'react';
import { useGo } from '../kit/go';
import { historiquePages } from '../shell/historiquePages';

/** What an editor tells its page about a save. */
export type SendState = 'running' | 'done' | 'failed';

/**
 * Which line of a fiche is being entered. While its editor sends, nothing else on the page reacts: a late answer would take
 * the user away from where he types by then, and a late refusal would be told to nobody.
 */
export function useFicheEditing() {
  const [edited, setEdited] = useState<string>();
  const send = useRef<SendState>('done');
  const isSending = () => send.current === 'running';
  return {
    edited,
    /** Opens the editor of a line, in place of another one; without a line it closes. */
    edit: useCallback((line?: string) => {
      if (send.current === 'running') return;
      send.current = 'done';
      setEdited(line);
    }, []),
    /** From a line whose entry has ended to the next one, unless the user has gone elsewhere. */
    moveOn: (from: string, to?: string) => setEdited((now) => (now === from ? to : now)),
    isSending,
    /** The last send of the open editor was told as failed. It may stand on the fiche all the same. */
    isInDoubt: () => send.current === 'failed',
    onSend(state: SendState) {
      send.current = state;
    },
  };
}

/** The back arrow of a fiche's page: one step back when its list is the page behind. */
export function useBackToList(list: '/inventaire' | '/casse'): () => void {
  const go = useGo();
  return () => (historiquePages.precedente() === list ? go(-1) : go(list, { replace: true }));
}
