import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Button, SmallButton } from '../../kit/Button';
import { Note } from '../../kit/Note';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import type { ReconciliationAttempt } from '../offlinePayment';
import { resumeTexts } from './reconciliationForm';

interface ReconciliationResumeProps {
  attempt: ReconciliationAttempt;
  /** Only once a resume has failed. */
  mayAbandon: boolean;
  busy: boolean;
  onAbandon: () => void;
  /** The treasury for what is missing. */
  children: ReactNode;
}

/** An attempt that was interrupted, and the way out where it cannot be finished. */
export function ReconciliationResume({ attempt, mayAbandon, busy, onAbandon, children }: ReconciliationResumeProps) {
  const [isAsked, setAsked] = useState(false);
  const [wasBusy, setWasBusy] = useState(busy);
  if (busy !== wasBusy) {
    setWasBusy(busy);
    // Whatever came of it, the question is answered.
    if (!busy) setAsked(false);
  }
  const question = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isAsked) question.current?.scrollIntoView({ block: 'end' });
  }, [isAsked]);
  return (
    <>
      <Note
        tone="warning"
        title="Synchronisation interrompue"
        text={resumeTexts(attempt).map((text) => <p key={text}>{text}</p>)}
      />
      {children}
      {mayAbandon && !isAsked && (
        <SmallButton disabled={busy} onClick={() => setAsked(true)}>
          La reprise échoue toujours ? Abandonner cette tentative
        </SmallButton>
      )}
      {isAsked && (
        <div ref={question} className="reconcile__abandon">
          <Note
            tone="error"
            role="status"
            text="Abandonner ne crédite RIEN : les montants redeviennent rapprochables sur un autre bordereau. Avant d'abandonner, l'application vérifie au serveur qu'aucun paiement n'y est déjà enregistré ; s'il y en a un, il est reconnu (rien n'est abandonné, rien n'est compté deux fois). Sans réponse du serveur, l'abandon est refusé."
          />
          <SheetButtons busy={busy} onCancel={() => setAsked(false)}>
            <Button look="outline" tone="danger" busy={busy} onClick={onAbandon}>
              {busy ? 'Vérification…' : 'Abandonner la tentative'}
            </Button>
          </SheetButtons>
        </div>
      )}
    </>
  );
}
