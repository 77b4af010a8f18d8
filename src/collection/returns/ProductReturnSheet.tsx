import { useEffect, useMemo, useState } from 'react';
import { EmptyState } from '../../kit/EmptyState';
import { selectAll } from '../../kit/fields/Field';
import { formatTyped } from '../../kit/fields/formatTyped';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { formatAriary } from '../../kit/formats';
import { vibrate } from '../../kit/gestures';
import { Note, NoteButton } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { useRead } from '../../kit/reads/useRead';
import { useLatest } from '../../kit/useLatest';
import {
  type EnteredLine,
  enteredLines,
  goodsReturn,
  msgConsigneNonCalculee,
  msgConsignesIllisibles,
  NOTHING_TYPED,
  refusalOfEntry,
  setReturn,
  totalOf,
  typeReturn,
} from './goodsReturn';
import { ReturnFrame, ReturnRow, type ReturnSheetProps, useReturnSend } from './ReturnFrame';
import { missingData, NO_RETURN_DATA, readReturnData } from './returnData';
import { msgLignesRelues, remapReturnDrafts } from './returnEntry';
import { returnableLines } from './returnLimits';
import { isReturnInDoubt } from './returnWrite';

const KIND = 'retour-marchandise';

/** Takes back goods that were sold on a slip, with the deposit of their bottles. */
export function ProductReturnSheet(sheet: ReturnSheetProps) {
  const sending = useReturnSend(KIND, sheet);
  const { showAlert } = sending;
  const { lines, reading, errors, reload } = useReturnableLines(sheet);
  const offered = useMemo(() => lines.filter(({ maxReturnable }) => maxReturnable > 0), [lines]);
  const [typed, setTyped] = useState(NOTHING_TYPED);
  const entered = enteredLines(offered, typed);
  const back = entered.filter(({ qty }) => qty > 0);
  const { units, amount } = totalOf(back);

  /** What was typed moves to the lines that are offered now. Tells what has found no place; nothing when all stays. */
  const follow = () => {
    const { changed, returns, drafts, dropped } = remapReturnDrafts(offered, typed.returns, typed.drafts);
    if (!changed) return undefined;
    setTyped({ returns, drafts });
    return { lost: msgLignesRelues(dropped, lines) };
  };
  const latestFollow = useLatest(follow);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change of the offered lines is the event
  useEffect(() => {
    const lost = latestFollow.current()?.lost;
    if (lost) showAlert(lost);
  }, [offered, latestFollow, showAlert]);

  const refuse = (reason: string) => {
    vibrate(80);
    // What came back with a lost answer leaves less to return: "nothing was recorded" would be read of that too.
    const isInDoubt = isReturnInDoubt(sheet.slip.id, [KIND]);
    showAlert(isInDoubt ? undefined : reason);
    if (isInDoubt) void sending.earlier.reverifier();
  };
  const save = () => {
    const wrong = refusalOfEntry(entered);
    if (wrong) return refuse(wrong);
    const followed = follow();
    if (followed) {
      const { lost = 'Bordereau relu : les lignes proposées ont changé.' } = followed;
      return refuse(`${lost} Rien n'a été enregistré : vérifiez puis réessayez.`);
    }
    if (reading) return showAlert('Chargement des consignes en cours — patientez puis réessayez');
    const unknown = msgConsigneNonCalculee(errors, back);
    if (unknown) return refuse(unknown);
    sending.send(goodsReturn(back));
  };

  const unreadable = !reading && msgConsignesIllisibles(errors);
  return (
    <ReturnFrame
      title="Retour de marchandise"
      sheet={sheet}
      sending={sending}
      total={offered.length > 0 ? { label: `Avoir marchandise · ${units}u`, amount } : undefined}
      canSend={units > 0}
      onSend={save}
    >
      {offered.length > 0 && reading && <Note icon="waiting" text="Chargement des consignes…" />}
      {offered.length > 0 && unreadable && (
        <Note
          tone="error"
          text={unreadable}
          button={
            <NoteButton
              action={() => {
                showAlert();
                void reload();
              }}
            >
              Recharger
            </NoteButton>
          }
        />
      )}
      {offered.length === 0 ? (
        <EmptyState
          icon="goods-return"
          title="Aucune marchandise à reprendre"
          message="Toutes les quantités livrées ont déjà fait l'objet d'avoirs ou ce bordereau ne contient que de la consigne."
        />
      ) : (
        <div className="list">
          {entered.map((entry) => (
            <LineRow
              key={entry.line.key}
              entry={entry}
              text={typed.drafts[entry.line.key]}
              onType={(text) => setTyped(typeReturn(typed, entry.line.key, text, entry.max))}
              onChoose={(qty) => setTyped(setReturn(typed, entry.line.key, qty))}
            />
          ))}
        </div>
      )}
    </ReturnFrame>
  );
}

/** All goods of the slip, as far as they can be worked out by now. */
function useReturnableLines({ slip }: ReturnSheetProps) {
  const read = useRead({ of: slip.id, read: () => readReturnData(slip) });
  const { data = NO_RETURN_DATA, reading, refresh } = read;
  const { products, bottles, lookups, errors } = data;
  const lines = useMemo(() => returnableLines(slip, products, bottles, lookups), [slip, products, bottles, lookups]);
  useEffect(() => {
    // The slip was read again, and names records that nobody has read.
    if (reading || data.errors.details) return;
    if (Object.values(missingData(slip, data)).some((ids) => ids.length > 0)) void refresh();
  }, [slip, data, reading, refresh]);
  return { lines, reading, errors, reload: refresh };
}

interface LineRowProps {
  entry: EnteredLine;
  /** What is being typed. */
  text: string | undefined;
  onType: (text: string) => void;
  onChoose: (qty: number) => void;
}

function LineRow({ entry: { line, qty, max, issue, credit }, text, onType, onChoose }: LineRowProps) {
  const { designation, unitPrice, vatRate, bottleUnitPrice = 0 } = line;
  return (
    <ReturnRow
      name={<Name>{designation}</Name>}
      isChosen={qty > 0}
      credit={credit}
      detail={
        <>
          <Num>{formatAriary(unitPrice)}/u</Num>
          {vatRate > 0 && ` · TVA${vatRate}%`}
          {` · Max ${max}`}
          {bottleUnitPrice > 0 && (
            <>
              {' · +consigne '}
              <Num>{formatAriary(bottleUnitPrice)}</Num>
            </>
          )}
        </>
      }
      controls={
        <QuantityStepper value={qty} highest={max} all={max} onChange={(quantity) => onChoose(Number(quantity))}>
          <input
            className={issue ? 'stepper__field is-error' : 'stepper__field'}
            inputMode="numeric"
            autoComplete="off"
            aria-label="Quantité"
            aria-invalid={Boolean(issue)}
            placeholder="0"
            value={text ?? (qty || '')}
            onFocus={selectAll}
            onChange={(event) => onType(formatTyped(event.target, (typed) => typed))}
          />
        </QuantityStepper>
      }
    >
      {issue && (
        <p className="field__help field__help--error" role="alert">
          {issue}
        </p>
      )}
    </ReturnRow>
  );
}
