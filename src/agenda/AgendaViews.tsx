import { useDeferredValue, useMemo } from 'react';
import { IconButton } from '../kit/Button';
import { localDayKey } from '../kit/days';
import { EmptyState } from '../kit/EmptyState';
import { formatAriary } from '../kit/formats';
import { onTap, ripple, vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { type ListPlace, LongList } from '../kit/lists/LongList';
import { Num } from '../kit/Num';
import type { DueInfo } from '../slips/dueDates';
import type { ServerSlip } from '../slips/slipRecord';
import { type AgendaCommands, AgendaSlipCard, Parts } from './AgendaSlipCard';
import {
  agendaCalendar,
  type CalendarDay,
  isSameLocalDay,
  LITIGE_STATUS_LABELS,
  MONTH_ABBREVIATIONS,
  overdueClass,
  owesPart,
  WEEKDAY_ABBREVIATIONS,
} from './recoveryAgenda';
import './agenda.css';

/** Usual height of a card, with the gap to the next one. */
const CARD_PX = 130;

interface ViewProps {
  /** Names what chose these slips: with other filters, another list begins. */
  filters: string;
  /** Where the list was left; 0 when it begins. */
  place: ListPlace;
  commands: AgendaCommands;
}

type Slips = readonly ServerSlip[];
type DueOf = (slip: ServerSlip) => DueInfo;

// ---------- Calendar ----------

interface AgendaCalendarProps extends ViewProps {
  /** The same function as long as it finds the same slips. */
  findSlips: () => Slips;
  dueOf: DueOf;
  today: Date;
  /** The day that the user has moved to. */
  anchor: Date;
  /** Earlier days, and what stands above them, are a pull away. */
  opensAtAnchor: boolean;
}

/** The slips by the day on which they fall due, around one day. */
export function AgendaCalendar({
  findSlips,
  filters,
  place,
  commands,
  dueOf,
  today,
  anchor,
  opensAtAnchor,
}: AgendaCalendarProps) {
  const { days, undated } = useMemo(() => agendaCalendar(findSlips(), dueOf, anchor), [findSlips, dueOf, anchor]);
  const rows = useMemo(() => days.flatMap((day) => [day, ...day.slips]), [days]);
  const [firstUndated] = undated;
  const opening = useMemo((): ListPlace => {
    const isAhead = (row: (typeof rows)[number]) => 'slips' in row && row.date >= anchor;
    return {
      read: () => place.read() || (opensAtAnchor ? Math.max(rows.findIndex(isAhead), 0) : 0),
      write: place.write,
    };
  }, [rows, opensAtAnchor, anchor, place]);
  return (
    <>
      {firstUndated && <UndatedSlips count={undated.length} onOpen={() => commands.open(firstUndated.id)} />}
      {rows.length === 0 ? (
        <EmptyState
          icon="agenda"
          title="Aucun bordereau dans cette période"
          message="Aucun recouvrement prévu sur les jours sélectionnés. Utilisez les flèches ou la date pour explorer une autre période."
        />
      ) : (
        <LongList items={rows} of={filters} heightPx={CARD_PX} place={opening}>
          {(row) =>
            'slips' in row ? (
              <DayHead key={localDayKey(row.date)} day={row} isToday={isSameLocalDay(row.date, today)} />
            ) : (
              <AgendaSlipCard key={row.id} slip={row} commands={commands} />
            )
          }
        </LongList>
      )}
    </>
  );
}

interface DayChoiceProps {
  anchor: Date;
  today: Date;
  onChange: (day: Date) => void;
}

/** Stands above the calendar, which opens at this day. */
export function DayChoice({ anchor, today, onChange }: DayChoiceProps) {
  // A browser takes as long to build a field for a date as several cards: they come first.
  const hasField = useDeferredValue(true, false);
  const move = (days: number) => onChange(new Date(anchor.getFullYear(), anchor.getMonth(), anchor.getDate() + days));
  return (
    <div className="agenda-day">
      <IconButton icon="previous" label="-7j" onClick={() => move(-7)} />
      <div className="agenda-day__label tap">
        <Icon name="agenda" size={16} />
        <DayAndMonth date={anchor} />
        {anchor.getFullYear() !== today.getFullYear() && <Num>{anchor.getFullYear()}</Num>}
        {/* The field itself takes the tap: old web views cannot open its calendar otherwise. */}
        {hasField && (
          <input
            type="date"
            aria-label="Date"
            value={localDayKey(anchor)}
            onClick={(event) => {
              const { currentTarget, clientX, clientY } = event;
              ripple({ currentTarget: currentTarget.parentElement, clientX, clientY });
              vibrate(8);
            }}
            onChange={({ target }) => {
              if (!target.value) return;
              vibrate(20);
              onChange(new Date(`${target.value}T00:00`));
            }}
          />
        )}
      </div>
      <IconButton icon="next" label="+7j" onClick={() => move(7)} />
      {!isSameLocalDay(anchor, today) && (
        <span title="Aujourd'hui">
          <IconButton
            icon="resume"
            label="Aujourd'hui"
            className="agenda-day__today"
            onClick={() => {
              vibrate(15);
              onChange(today);
            }}
          />
        </span>
      )}
    </div>
  );
}

/** One text, for each language writes a date in its own way. */
const DayAndMonth = ({ date }: { date: Date }) => <b>{`${date.getDate()} ${MONTH_ABBREVIATIONS[date.getMonth()]}`}</b>;

const UndatedSlips = ({ count, onOpen }: { count: number; onOpen: () => void }) => (
  <button type="button" className="card card--row my-treasury tap" onClick={onTap(onOpen)}>
    <span className="tile tile--warning">
      <Icon name="warning" />
    </span>
    <span className="action__text">
      <span className="action__label">
        {count > 1 ? `${count} bordereaux sans date de recouvrement` : `${count} bordereau sans date de recouvrement`}
      </span>
      <span className="action__sub">Non visible dans l'agenda — toucher pour ouvrir le premier</span>
    </span>
  </button>
);

function DayHead({ day, isToday }: { day: CalendarDay<ServerSlip>; isToday: boolean }) {
  const { date, slips, totalAmount, nuBalance, embBalance } = day;
  return (
    <section className="agenda-head">
      <h2 className={isToday ? 'agenda-head__day is-today' : 'agenda-head__day'}>
        {WEEKDAY_ABBREVIATIONS[date.getDay()]} <DayAndMonth date={date} />
      </h2>
      <Num className="agenda-head__sum">
        {slips.length} · {formatAriary(totalAmount)}
      </Num>
      {owesPart(day) && (
        <p className="agenda-head__parts">
          <Parts nuBalance={nuBalance} embBalance={embBalance} />
        </p>
      )}
    </section>
  );
}

// ---------- Late slips, disputes ----------

const OVERDUE_TONES = { critical: 'danger', urgent: 'brand', recent: 'warning' } as const;

/** `slips`: the latest ones first. */
export function OverdueList({ slips, filters, place, commands, dueOf }: ViewProps & { slips: Slips; dueOf: DueOf }) {
  if (slips.length === 0) {
    return <EmptyState icon="clock" ton="success" title="Aucun retard" message="Tous les recouvrements sont à jour." />;
  }
  return (
    <LongList items={slips} of={filters} heightPx={CARD_PX} place={place}>
      {(slip) => {
        const { daysLate } = dueOf(slip);
        const { label, look } = overdueClass(daysLate);
        return (
          <AgendaSlipCard
            key={slip.id}
            slip={slip}
            commands={commands}
            tone={OVERDUE_TONES[look]}
            state={`${daysLate} j`}
            stateTitle={label}
          />
        );
      }}
    </LongList>
  );
}

export function LitigeList({ slips, filters, place, commands: { open, choose } }: ViewProps & { slips: Slips }) {
  const commands = useMemo(() => ({ open, choose }), [open, choose]);
  if (slips.length === 0) {
    return <EmptyState icon="warning" title="Aucun litige" message="Tous les bordereaux ont un statut clair." />;
  }
  return (
    <LongList items={slips} of={filters} heightPx={CARD_PX} place={place}>
      {(slip) => (
        <AgendaSlipCard
          key={slip.id}
          slip={slip}
          commands={commands}
          tone="warning"
          state={LITIGE_STATUS_LABELS[slip.status] ?? slip.status}
        />
      )}
    </LongList>
  );
}
