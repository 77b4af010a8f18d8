import { memo } from 'react';
import { SmallButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { COLORS, type Tone } from '../kit/colors';
import { formatAriary } from '../kit/formats';
import { ripple, vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Name, Num } from '../kit/Num';
import type { ServerSlip } from '../slips/slipRecord';
import { useCardSwipe } from './cardSwipe';
import { formatDayMonth, owesPart } from './recoveryAgenda';

/** What can be done with a slip of the agenda. The object stays the same while the rights do. */
export interface AgendaCommands {
  open: (id: string) => void;
  /** Only for those who may; the same holds for `reschedule`. */
  pay?: (slip: ServerSlip) => void;
  reschedule?: (slip: ServerSlip) => void;
  /** Shows all that can be done. */
  choose: (slip: ServerSlip) => void;
}

interface AgendaSlipCardProps {
  slip: ServerSlip;
  commands: AgendaCommands;
  /** Of the stripe and of the state. */
  tone?: Tone;
  /** In a word or two. */
  state?: string;
  /** Explains it. */
  stateTitle?: string;
}

/** One slip of the agenda. Pulled to the right it is collected, to the left put off. */
export const AgendaSlipCard = memo(function AgendaSlipCard({
  slip,
  commands,
  tone = 'brand',
  state,
  stateTitle,
}: AgendaSlipCardProps) {
  const { id, number, date, status, clientName, totalAmount = 0, nuBalance = 0, embBalance = 0 } = slip;
  const { open, pay, reschedule, choose } = commands;
  const owes = status === 'validated' && owesPart(slip);
  const onPay = pay && owes ? () => pay(slip) : undefined;
  const onReschedule = reschedule && (() => reschedule(slip));
  const swipe = { onRight: onPay, onLeft: onReschedule, onLongPress: () => choose(slip) };
  const { uncovered, touch, isTap } = useCardSwipe(swipe);
  const wasMoved = Boolean(slip.rescheduledRecoveryDate) && slip.rescheduledRecoveryDate !== slip.recoveryDate;
  return (
    <article className="agenda-card">
      {uncovered && (
        <div className={`agenda-card__under is-${uncovered.side}${uncovered.acts ? ' is-ready' : ''}`} aria-hidden>
          {uncovered.side === 'left' ? <Icon name="card" /> : <Icon name="reschedule" />}
          <span>{uncovered.side === 'left' ? 'Encaisser' : 'Reporter'}</span>
        </div>
      )}
      <div className="row-card row-card--stripe tap" {...touch}>
        <span className="row-card__stripe" style={{ background: COLORS[tone] }} />
        <div className="agenda-card__line">
          <button
            type="button"
            className="row-card__title row-card__open clamp-2"
            aria-label={`Bordereau ${number || id} - ${clientName || 'Sans client'}`}
            onClick={(event) => {
              if (!isTap()) return;
              const { clientX, clientY } = event;
              ripple({ currentTarget: event.currentTarget.closest('.row-card'), clientX, clientY });
              vibrate(6);
              open(id);
            }}
          >
            {clientName ? <Name>{String(clientName)}</Name> : 'Sans client'}
          </button>
          <b className={totalAmount < 0 ? 'num is-success' : 'num'}>{formatAriary(totalAmount)}</b>
        </div>
        <div className="agenda-card__line agenda-card__meta">
          <span>
            <Num>{String(number || id)}</Num>
            {date && (
              <>
                {' · '}
                <Num>{formatDayMonth(date)}</Num>
              </>
            )}
          </span>
          {wasMoved && <Chip tone="info">↻ reporté</Chip>}
          {state && (
            <span className={`chip chip--${tone}`} title={stateTitle}>
              {state}
            </span>
          )}
        </div>
        {(owes || onReschedule) && (
          <div className="agenda-card__line agenda-card__foot">
            {owes && <Parts nuBalance={nuBalance} embBalance={embBalance} />}
            <span className="agenda-card__buttons">
              {onPay && (
                <SmallButton tone="success" label="Encaisser ce bordereau" onClick={onPay}>
                  Encaisser
                </SmallButton>
              )}
              {onReschedule && (
                <SmallButton tone="info" label="Reporter le recouvrement de ce bordereau" onClick={onReschedule}>
                  Reporter
                </SmallButton>
              )}
            </span>
          </div>
        )}
      </div>
    </article>
  );
});

type PartBalances = Record<'nuBalance' | 'embBalance', number>;

/** What the parts of a slip, or of a day, still owe. */
export const Parts = ({ nuBalance, embBalance }: PartBalances) => (
  <>
    <Part label="NU" amount={nuBalance} color="is-brand" />
    <Part label="Emb" amount={embBalance} color="is-warning" />
  </>
);

const Part = ({ label, amount, color }: { label: string; amount: number; color: string }) =>
  Math.round(amount) > 0 && (
    <span className="agenda-card__part">
      {label} <b className={`num ${color}`}>{formatAriary(amount)}</b>
    </span>
  );
