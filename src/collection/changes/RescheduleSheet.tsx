import { useState } from 'react';
import { useSheetWrite } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { localDayKey } from '../../kit/days';
import { Field } from '../../kit/fields/Field';
import { formatDate } from '../../kit/formats';
import { Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { PickerField } from '../../kit/sheets/PickerSheet';
import { platform } from '../../link/platform';
import { CustomerName, SlipSubject } from '../../slips/SlipSubject';
import { DatePickerSheet } from './DatePickerSheet';
import { dayInWords } from './dayInWords';
import { canBeDue, chosenDueDate, RESCHEDULE, rescheduleSlip, utcDayOf } from './rescheduleSlip';
import { changeSlip, type SlipChangeSheetProps } from './slipChange';

/** Puts the collection of a slip off to another day. `slip` may be as a list holds it. */
export function RescheduleSheet(sheet: SlipChangeSheetProps) {
  // What was chosen belongs to the day that it replaces.
  return <Reschedule key={chosenDueDate(sheet.slip)} {...sheet} />;
}

function Reschedule(sheet: SlipChangeSheetProps) {
  const { slip } = sheet;
  const dueDate = chosenDueDate(slip);
  const failure = 'Erreur lors de la replanification';
  const { busy, alert, showAlert, close, write } = useSheetWrite({ ...sheet, failure });
  const [date, setDate] = useState(() => utcDayOf(dueDate));
  const [note, setNote] = useState('');
  const [isPicking, setPicking] = useState(false);
  const save = () => {
    const choice = { date, note: note.trim() || null };
    write(choice, (press) => changeSlip(press, slip.id, RESCHEDULE, (fresh) => rescheduleSlip(press, fresh, choice)));
  };
  return (
    <>
      <BottomSheet
        onClose={close}
        title="Replanifier le recouvrement"
        initialHeightPct={70}
        alerte={alert}
        footer={
          <Button
            look="main"
            busy={busy}
            disabled={!canBeDue(date, localDayKey(new Date(platform.now())))}
            onClick={save}
          >
            {busy ? 'Enregistrement…' : 'Replanifier'}
          </Button>
        }
      >
        <SlipSubject slip={slip}>
          {dueDate && (
            <>
              {' · Actuelle : '}
              <Num>{formatDate(dueDate)}</Num>
            </>
          )}
        </SlipSubject>
        <PickerField
          label="Nouvelle date de recouvrement"
          leadingIcon="agenda"
          displayValue={date && <>{dayInWords(date, 'even')}</>}
          placeholder="— Choisir une date —"
          disabled={busy}
          onClick={() => setPicking(true)}
        />
        <Field
          label="Motif (optionnel)"
          placeholder="Ex : Client absent, à rappeler vendredi…"
          help="Sera ajouté à l'historique de recouvrement."
          maxLength={140}
          value={note}
          onChange={setNote}
        />
      </BottomSheet>
      {isPicking && (
        <DatePickerSheet
          onClose={() => setPicking(false)}
          title="Reporter le recouvrement"
          subtitle={
            <>
              <CustomerName slip={slip} /> · <Num>{slip.number || slip.id}</Num>
            </>
          }
          value={date}
          currentDate={dueDate.slice(0, 10)}
          confirmLabel="Choisir cette date"
          onConfirm={(day) => {
            setDate(day);
            showAlert();
            setPicking(false);
          }}
        />
      )}
    </>
  );
}
