import { createContext, type ReactNode, useCallback, useContext, useEffect, useId, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { platform } from '../../link/platform';
import { ripple, vibrate } from '../gestures';
import { Icon } from '../icons';
import { Layer } from './layer';
import { useModalBack } from './useModalBack';

export interface ConfirmOptions {
  title: string;
  message?: ReactNode;
  /** The message says that nothing was done. Who knows of an earlier action in doubt puts another one in its place. */
  deniesAll?: true;
  /** The body as separate lines, in place of `message`. */
  lignes?: ReactNode[];
  /** A smaller note under the body. */
  detail?: string;
  /** A destructive action. */
  danger?: boolean;
  /** For an information that only needs "OK". */
  hideCancel?: boolean;
  cancelLabel?: string;
  confirmLabel?: string;
}

/** True when confirmed, false when cancelled in any way. */
export type Confirm = (options: ConfirmOptions) => Promise<boolean>;

interface Question {
  options: ConfirmOptions;
  resolve: (answer: boolean) => void;
}

/** The dialog hides at once; its caller goes on when the eye has seen it go. */
const ANSWER_AFTER_MS = 180;

const ConfirmContext = createContext<Confirm | null>(null);

/** Whoever asks after his page has gone gets no for an answer: another user may look at the screen by then. */
export function useConfirm(): Confirm {
  const confirm = useContext(ConfirmContext);
  if (!confirm) throw new Error('useConfirm must be used inside ConfirmProvider');
  const present = useRef(true);
  useEffect(() => {
    present.current = true;
    return () => {
      present.current = false;
    };
  }, []);
  return useCallback(async (options) => present.current && confirm(options), [confirm]);
}

interface ConfirmProviderProps {
  /** The root's current screen. When it changes, a question that is still open gets no for an answer. */
  ecran?: string;
  children: ReactNode;
}

export function ConfirmProvider({ ecran, children }: ConfirmProviderProps) {
  const [question, setQuestion] = useState<Question | null>(null);
  const asked = useRef<Question | null>(null);

  const confirm = useCallback<Confirm>(
    (options) =>
      new Promise((resolve) => {
        vibrate(15);
        // The caller of a question that this one replaces must not wait for ever.
        asked.current?.resolve(false);
        asked.current = { options, resolve };
        setQuestion(asked.current);
      }),
    [],
  );

  const respond = useCallback((answer: boolean) => {
    const answered = asked.current;
    if (!answered) return;
    vibrate(answer ? 30 : 10);
    asked.current = null;
    setQuestion(null);
    platform.after(ANSWER_AFTER_MS, () => answered.resolve(answer));
  }, []);
  const refuse = useCallback(() => respond(false), [respond]);

  useModalBack(question !== null, refuse);

  const { pathname, search } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: these changes are the event
  useEffect(() => refuse, [pathname, search, ecran, refuse]);

  return (
    <ConfirmContext value={confirm}>
      {children}
      {question && <Dialog {...question.options} onAnswer={respond} />}
    </ConfirmContext>
  );
}

function Dialog({
  title,
  message,
  lignes = [],
  detail,
  danger = false,
  hideCancel = false,
  cancelLabel = 'Annuler',
  confirmLabel = 'Confirmer',
  onAnswer,
}: ConfirmOptions & { onAnswer: (answer: boolean) => void }) {
  const confirmButton = useRef<HTMLButtonElement>(null);
  const id = useId();
  const answerWith = (answer: boolean) => (e: React.MouseEvent) => {
    ripple(e);
    onAnswer(answer);
  };
  return (
    <Layer level="confirm" focus={confirmButton} onOutside={() => onAnswer(false)}>
      <section
        className="confirm"
        role="alertdialog"
        aria-modal="true"
        aria-labelledby={`${id}-titre`}
        aria-describedby={`${id}-corps`}
      >
        <div className="confirm__head">
          <span className={`tile tile--${danger ? 'danger' : 'info'}`}>
            <Icon name={danger ? 'warning' : 'info'} />
          </span>
          <h2 className="confirm__title" id={`${id}-titre`}>
            {title}
          </h2>
        </div>
        <div className="confirm__body" id={`${id}-corps`}>
          {/* biome-ignore lint/suspicious/noArrayIndexKey: the lines of a question never move */}
          {lignes.length > 0 ? lignes.map((line, index) => <p key={index}>{line}</p>) : message}
        </div>
        {detail && <p className="confirm__detail">{detail}</p>}
        <div className="buttons">
          {!hideCancel && (
            <button type="button" className="button tap" onClick={answerWith(false)}>
              <span>{cancelLabel}</span>
            </button>
          )}
          <button
            ref={confirmButton}
            type="button"
            className={`button button--${danger ? 'danger' : 'accent'} tap`}
            onClick={answerWith(true)}
          >
            <span>{confirmLabel}</span>
          </button>
        </div>
      </section>
    </Layer>
  );
}
