import { useState } from 'react';
import { felt } from '../kit/gestures';
import type { MarqueEcriture } from './marker';
import { messageErreurEcriture } from './sendRequest';
import { texteReponseTardive } from './sentences';
import { fermerApresVerification, useEnvoiPrecedent } from './useEnvoiPrecedent';
import { type Press, useGuardedSend } from './useGuardedSend';
import type { ConstatVerification } from './verifierEnregistrement';

/** Tells the user that his press has recorded nothing. */
export interface DocumentMessage {
  text: string;
  /** He has something to look at. */
  attention: boolean;
}

interface DocumentSendOptions {
  type: string;
  id: string;
  /** What became of an earlier send under the marker of (type, id). */
  check: (marker: MarqueEcriture) => Promise<ConstatVerification>;
  /** Told when a failure brings no message. */
  failure: string;
  /** The record has one more document, `recorded` in words: the page has to read again. The sheet closes by itself. */
  onSuccess: (recorded?: string) => unknown;
  /** The sheet was closed after a press that did not end well. */
  onDoubt?: () => unknown;
  onClose: () => unknown;
}

/** The main button of an open sheet that records one document, and what became of an earlier press of it. */
export function useDocumentSend({ type, id, check, failure, onSuccess, onDoubt, onClose }: DocumentSendOptions) {
  const { busy, alert, showAlert, send, close } = useGuardedSend(onClose, onDoubt);
  const earlier = useEnvoiPrecedent(type, id, check);
  const { precedent, bloque: isBlocked } = earlier;
  const [told, setTold] = useState<DocumentMessage>();
  const message = told ?? (precedent?.etat === 'retrouve' ? { text: precedent.message, attention: false } : undefined);
  /** What he reads already stays: a late answer knows nothing of it. */
  const tell = (news: DocumentMessage) => setTold((before) => before ?? news);
  const end = () => {
    earlier.fermer();
    onSuccess();
    onClose();
  };
  return {
    busy,
    alert,
    showAlert,
    isBlocked,
    earlier,
    message,
    end,
    /** `write` gives nothing for a document that was recorded as `entry` says. `words`: that document. */
    send: (entry: unknown, write: (press: Press) => Promise<DocumentMessage | undefined>, words?: string) =>
      send(
        async (press) => {
          // That an earlier send never arrived must not be read of this one.
          earlier.fermer();
          const news = await felt(write(press));
          // "This one is recorded" would be read of what was pressed since.
          const isLate = !press.isAwaited() && !news?.attention;
          if (isLate) tell({ text: texteReponseTardive(words), attention: true });
          else if (news && press.isOpen()) return tell(news);
          onSuccess(news ? undefined : words);
          press.close();
        },
        { choice: entry, failureText: (error) => messageErreurEcriture(error, failure) },
      ),
    close: () => fermerApresVerification({ busy, trouve: message !== undefined, onSuccess: end, onClose: close }),
  };
}

export type DocumentSending = ReturnType<typeof useDocumentSend>;
