import { type ReactNode, useState } from 'react';
import { Button, IconButton } from '../../kit/Button';
import { addDaysToDayKey, localDayKey } from '../../kit/days';
import { parseDateParts } from '../../kit/formats';
import { onTap, vibrate } from '../../kit/gestures';
import { Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { platform } from '../../link/platform';
import { monthGrid, monthOf, shiftMonth } from './calendarMonth';
import { dayInWords } from './dayInWords';
import './DatePickerSheet.css';

export interface DatePickerSheetProps {
  /** The caller closes the sheet, also after `onConfirm`. */
  onClose: () => void;
  /** "2027-01-04", as all days here; the empty text for none. */
  value: string;
  onConfirm: (day: string) => void;
  title: string;
  subtitle?: ReactNode;
  /** The day that is to be replaced. */
  currentDate?: string;
  confirmLabel?: string;
}

/** In days after today. */
const RESCHEDULE_QUICK_CHOICES = [1, 3, 7, 15, 30, 45, 60, 90];
const WEEKDAYS = ['Lun', 'Mar', 'Mer', 'Jeu', 'Ven', 'Sam', 'Dim'];

/** A day, by a quick choice or from the calendar. */
export function DatePickerSheet({
  onClose,
  value,
  onConfirm,
  title,
  subtitle,
  currentDate,
  confirmLabel = 'Valider',
}: DatePickerSheetProps) {
  const today = localDayKey(new Date(platform.now()));
  const [selected, setSelected] = useState(value);
  const [month, setMonth] = useState(monthOf(parseDateParts(value) ? value : today));
  const { blanks, days } = monthGrid(month);
  const [from, to] = currentDate ? ['Actuelle', currentDate] : ['Référence', today];

  return (
    <BottomSheet
      onClose={onClose}
      title={title}
      initialHeightPct={92}
      footer={
        <div className="buttons">
          <Button onClick={onClose}>Annuler</Button>
          <Button
            look="accent"
            icon="tick"
            disabled={!selected}
            onClick={() => {
              vibrate(20);
              onConfirm(selected);
            }}
          >
            {confirmLabel}
          </Button>
        </div>
      }
    >
      {subtitle && <p className="is-soft">{subtitle}</p>}
      {(currentDate || selected) && (
        <div className="calendar__change">
          <DateTile label={from} day={to} />
          <DateTile label="Nouvelle" day={selected} marked />
        </div>
      )}
      <section>
        <h3 className="field__label">Choix rapide</h3>
        <div className="calendar calendar--quick">
          {RESCHEDULE_QUICK_CHOICES.map((after) => {
            const day = addDaysToDayKey(today, after);
            return (
              <Day
                key={after}
                selected={day === selected}
                vibrationMs={8}
                onChoose={() => {
                  setSelected(day);
                  setMonth(monthOf(day));
                }}
              >
                <Num>{`+${after}j`}</Num>
              </Day>
            );
          })}
        </div>
      </section>
      <section>
        <h3 className="field__label">Ou choisir une date précise</h3>
        <div className="calendar__month">
          <IconButton icon="previous" label="Mois précédent" onClick={() => setMonth(shiftMonth(month, -1))} />
          <b>{dayInWords(month, 'month')}</b>
          <IconButton icon="next" label="Mois suivant" onClick={() => setMonth(shiftMonth(month, 1))} />
        </div>
        <div className="calendar">
          {WEEKDAYS.map((weekday) => (
            <span key={weekday} className="calendar__weekday">
              {weekday}
            </span>
          ))}
          {days.map((day, index) => (
            <Day
              key={day}
              column={index === 0 ? blanks + 1 : undefined}
              selected={day === selected}
              today={day === today}
              weekend={(blanks + index) % 7 > 4}
              disabled={day < today}
              vibrationMs={6}
              onChoose={() => setSelected(day)}
            >
              {index + 1}
            </Day>
          ))}
        </div>
      </section>
    </BottomSheet>
  );
}

interface DayProps {
  /** Where its row begins: for the first of the month. */
  column?: number;
  selected: boolean;
  today?: boolean;
  weekend?: boolean;
  disabled?: boolean;
  vibrationMs: number;
  onChoose: () => void;
  children: ReactNode;
}

function Day({ column, selected, today, weekend, disabled, vibrationMs, onChoose, children }: DayProps) {
  const look = selected ? 'is-selected' : today ? 'is-today' : weekend ? 'is-weekend' : '';
  return (
    <button
      type="button"
      className={`calendar__day tap ${look}`.trimEnd()}
      style={column ? { gridColumnStart: column } : undefined}
      aria-pressed={selected}
      aria-current={today ? 'date' : undefined}
      disabled={disabled}
      onClick={onTap(onChoose, vibrationMs)}
    >
      {children}
    </button>
  );
}

const DateTile = ({ label, day, marked = false }: { label: string; day: string; marked?: boolean }) => (
  <div className={marked && day ? 'calendar__date is-marked' : 'calendar__date'}>
    <span className="caps">{label}</span>
    <b>{day ? dayInWords(day, 'short') : '—'}</b>
  </div>
);
