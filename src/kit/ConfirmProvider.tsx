import { createContext, type ReactNode, useCallback, useContext, useEffect, useId, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { Couche } from './couche';
import { onduler, vibrer } from './gestes';
import { Icone } from './icones';
import { useModalBack } from './useModalBack';

export interface ConfirmOptions {
  title: string;
  message?: ReactNode;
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
export type Confirmer = (options: ConfirmOptions) => Promise<boolean>;

interface Question {
  options: ConfirmOptions;
  resoudre: (reponse: boolean) => void;
}

/** The dialog hides at once; its caller goes on when the eye has seen it go. */
const REPONSE_MS = 180;

const Contexte = createContext<Confirmer | null>(null);

/** Whoever asks after his page has gone gets no for an answer: another user may look at the screen by then. */
export function useConfirm(): Confirmer {
  const confirmer = useContext(Contexte);
  if (!confirmer) throw new Error('useConfirm must be used inside ConfirmProvider');
  const present = useRef(true);
  useEffect(() => {
    present.current = true;
    return () => {
      present.current = false;
    };
  }, []);
  return useCallback(async (options) => present.current && confirmer(options), [confirmer]);
}

interface ConfirmProviderProps {
  /** The root's current screen. When it changes, a question that is still open gets no for an answer. */
  ecran?: string;
  children: ReactNode;
}

export function ConfirmProvider({ ecran, children }: ConfirmProviderProps) {
  const [question, setQuestion] = useState<Question | null>(null);
  const posee = useRef<Question | null>(null);

  const confirmer = useCallback<Confirmer>(
    (options) =>
      new Promise((resoudre) => {
        vibrer(15);
        // The caller of a question that this one replaces must not wait for ever.
        posee.current?.resoudre(false);
        posee.current = { options, resoudre };
        setQuestion(posee.current);
      }),
    [],
  );

  const repondre = useCallback((reponse: boolean) => {
    const repondue = posee.current;
    if (!repondue) return;
    vibrer(reponse ? 30 : 10);
    posee.current = null;
    setQuestion(null);
    setTimeout(() => repondue.resoudre(reponse), REPONSE_MS);
  }, []);
  const refuser = useCallback(() => repondre(false), [repondre]);

  useModalBack(question !== null, refuser);

  const { pathname, search } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: these changes are the event
  useEffect(() => refuser, [pathname, search, ecran, refuser]);

  return (
    <Contexte value={confirmer}>
      {children}
      {question && <Dialogue {...question.options} onReponse={repondre} />}
    </Contexte>
  );
}

function Dialogue({
  title,
  message,
  lignes = [],
  detail,
  danger = false,
  hideCancel = false,
  cancelLabel = 'Annuler',
  confirmLabel = 'Confirmer',
  onReponse,
}: ConfirmOptions & { onReponse: (reponse: boolean) => void }) {
  const boutonConfirmer = useRef<HTMLButtonElement>(null);
  const id = useId();
  const bouton = (reponse: boolean) => (e: React.MouseEvent) => {
    onduler(e);
    onReponse(reponse);
  };
  return (
    <Couche niveau="confirm" focus={boutonConfirmer} onDehors={() => onReponse(false)}>
      <section
        className="confirm"
        role="alertdialog"
        aria-modal="true"
        aria-labelledby={`${id}-titre`}
        aria-describedby={`${id}-corps`}
      >
        <div className="confirm__head">
          <span className={`tile tile--${danger ? 'danger' : 'info'}`}>
            <Icone role={danger ? 'alerte' : 'info'} />
          </span>
          <h2 className="confirm__title" id={`${id}-titre`}>
            {title}
          </h2>
        </div>
        <div className="confirm__body" id={`${id}-corps`}>
          {/* biome-ignore lint/suspicious/noArrayIndexKey: the lines of a question never move */}
          {lignes.length > 0 ? lignes.map((ligne, rang) => <p key={rang}>{ligne}</p>) : message}
        </div>
        {detail && <p className="confirm__detail">{detail}</p>}
        <div className="buttons">
          {!hideCancel && (
            <button type="button" className="button tap" onClick={bouton(false)}>
              <span>{cancelLabel}</span>
            </button>
          )}
          <button
            ref={boutonConfirmer}
            type="button"
            className={`button button--${danger ? 'danger' : 'accent'} tap`}
            onClick={bouton(true)}
          >
            <span>{confirmLabel}</span>
          </button>
        </div>
      </section>
    </Couche>
  );
}
