import { type MouseEvent, useEffect, useState } from 'react';
import { Button, SmallButton } from '../../kit/Button';
import { vibrate } from '../../kit/gestures';
import { Note } from '../../kit/Note';
import { Name } from '../../kit/Num';
import { useScreenState } from '../../kit/screenState';
import { useLatest } from '../../kit/useLatest';
import { platform } from '../../link/platform';
import { AnswerNote, useInView } from '../AnswerNote';
import type { SendState } from '../ficheEditing';
import { MovementQuestion } from '../MovementQuestion';
import { OpeningFacts, OpeningState, OpeningWarnings } from '../OpeningFacts';
import { GapFields, QuantityFields } from './CountFields';
import type { LigneInventaire, OuvertureLigne } from './comptageApi';
import { type CountOutcome, createCountEntry, isComplete } from './countEntry';
import './EditeurComptage.css';

export interface EditeurComptageProps {
  sheetId: string;
  ligne: LigneInventaire;
  /** Units in a package of the article. */
  colis?: number;
  enLigne: boolean;
  /** The version of the fiche's lines that the page knows. */
  version: number;
  /** `suivant`: the next line is to be opened. */
  onFait: (outcome: CountOutcome, suivant: boolean) => void;
  onFermer: () => void;
  onOuverte: (opening: OuvertureLigne) => void;
  onSend: (state: SendState) => void;
}

const CHECK_EVERY_MS = 20_000;

/** Takes the place of a line's card while the line is counted. */
export function EditeurComptage(props: EditeurComptageProps) {
  const { ligne, enLigne, onFermer } = props;
  const { entry, state } = useCountEntry(props);
  const { opening, openingState, byGap, quantity, busy, error, notice, question, moves } = state;
  const editor = useInView<HTMLElement>('start');
  const mayAct = enLigne && openingState === 'ok' && !busy;
  const next = () => mayAct && entry.next();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus where it is
    <section ref={editor} className="card card--pad count-editor" onMouseDown={keepFocus}>
      <div>
        <h2 className="entry-card__title">
          <Name>{ligne.itemName}</Name>
        </h2>
        {ligne.itemCode && <span className="num is-muted">{ligne.itemCode}</span>}
      </div>
      <OpeningState enLigne={enLigne} state={openingState} onRetry={entry.open} />
      {moves > 0 && openingState === 'ok' && (
        <Note key={moves} tone="warning" role="alert" text={<b>Le stock a bougé : comptez maintenant.</b>} />
      )}
      <OpeningFacts opening={opening} />
      {byGap ? (
        <GapFields entry={entry} state={state} disabled={!mayAct} />
      ) : (
        <QuantityFields entry={entry} quantity={quantity} colis={props.colis} disabled={!mayAct} onEnter={next} />
      )}
      <OpeningWarnings opening={opening} />
      <SmallButton disabled={!mayAct} onClick={() => entry.enter({ byGap: !byGap })}>
        {byGap ? 'Je compte l’article' : 'Je connais l’écart'}
      </SmallButton>
      {notice && (
        <AnswerNote key={notice.text} tone="warning" role="alert" text={notice.text}>
          <SmallButton disabled={busy} onClick={entry.recount}>
            Je recompte
          </SmallButton>
          {notice.kind !== 'autre' && (
            <SmallButton disabled={busy} onClick={entry.confirm}>
              {notice.kind === 'jeton' ? 'C’est la quantité de maintenant' : 'Remplacer'}
            </SmallButton>
          )}
        </AnswerNote>
      )}
      {error && <AnswerNote key={error} tone="error" text={error} />}
      <div className="buttons">
        <Button disabled={busy} onClick={onFermer}>
          Fermer
        </Button>
        <Button look="accent" busy={busy} disabled={!mayAct || (byGap && !isComplete(state))} onClick={next}>
          Suivant
        </Button>
      </div>
      {question && (
        <MovementQuestion
          name={ligne.itemName}
          quantity={Number(quantity)}
          question={question}
          busy={busy}
          alert={error ?? notice?.text}
          onAnswer={entry.answer}
          onRecount={entry.recount}
        />
      )}
    </section>
  );
}

/** The entry of one line, opened at once. While its keeper counts, it asks whether the stock moves. */
function useCountEntry(props: EditeurComptageProps) {
  const page = useLatest(props);
  const [entry] = useState(() =>
    createCountEntry({
      sheetId: props.sheetId,
      line: props.ligne,
      version: () => page.current.version,
      onOpened: (opening) => page.current.onOuverte(opening),
      onDone(outcome) {
        if (outcome.ligne) vibrate(50);
        page.current.onFait(outcome, true);
      },
      onSend: (state) => page.current.onSend(state),
    }),
  );
  const state = useScreenState(entry.screen);
  const { opening, byGap, quantity, question, notice, moves } = state;
  const isCounting = props.enLigne && !byGap && quantity === '' && !question && !notice;

  useEffect(() => void entry.open(), [entry]);
  useEffect(
    () => (isCounting && opening ? platform.every(CHECK_EVERY_MS, entry.check) : undefined),
    [isCounting, opening, entry],
  );
  useEffect(() => {
    if (moves > 0) vibrate(80);
  }, [moves]);
  return { entry, state };
}

/** A press on a button leaves the focus in the field: the keyboard would fall and rise again at each line. */
function keepFocus(event: MouseEvent): void {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}
