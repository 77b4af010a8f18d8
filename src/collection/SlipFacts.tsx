/* The days of a slip, and what else is known of it. */
import type { ReactNode } from 'react';
import { formatAriary, formatDate } from '../kit/formats';
import { Icon } from '../kit/icons';
import { Num } from '../kit/Num';
import type { DueInfo } from '../slips/dueDates';
import type { RecoveryDateEntry, SettlementSlip } from '../slips/slipRecord';
import { dayInWords } from './changes/dayInWords';

export function SlipDueCard({ dueDate, daysLate }: Pick<DueInfo, 'dueDate' | 'daysLate'>) {
  const late = daysLate > 0;
  return (
    <section className="card card--row">
      <span className={`tile tile--${late ? 'warning' : 'info'}`}>
        <Icon name="reschedule" />
      </span>
      <div className="action__text">
        <p className="action__sub">Date de recouvrement</p>
        <p className="card__title">{dayInWords(dueDate, 'long')}</p>
      </div>
      {late && <span className="chip chip--warning">{`${daysLate} j`}</span>}
    </section>
  );
}

export function SlipFacts({ slip }: { slip: SettlementSlip }) {
  const { date, createdAt, lastPaymentDate, lastPaymentAmount, mergedFrom } = slip;
  const merged = mergedFrom?.length ?? 0;
  return (
    <section className="card card--pad">
      <dl className="facts">
        <SlipInfoRow label="Date">
          <Num>{formatDate(date)}</Num>
        </SlipInfoRow>
        {createdAt && createdAt !== date && (
          <SlipInfoRow label="Créé le">
            <Num>{formatDate(createdAt)}</Num>
          </SlipInfoRow>
        )}
        {lastPaymentDate && (
          <SlipInfoRow label="Dernier paiement">
            <Num>{formatAriary(lastPaymentAmount)}</Num> · <Num>{formatDate(lastPaymentDate)}</Num>
          </SlipInfoRow>
        )}
        {merged > 0 && (
          <SlipInfoRow label="Fusion de">{merged > 1 ? `${merged} bordereaux` : `${merged} bordereau`}</SlipInfoRow>
        )}
      </dl>
    </section>
  );
}

function SlipInfoRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** Every change of the slip's day or status, newest first. */
export function RecoveryHistory({ entries }: { entries: readonly RecoveryDateEntry[] }) {
  return (
    <section className="card card--pad">
      <div className="card__head">
        <h3 className="card__title">Historique recouvrement</h3>
      </div>
      <ul className="facts">
        {[...entries].reverse().map(({ date, reason, changedAt }, idx) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: nothing else tells two changes of one moment apart
          <li key={idx}>
            <Num>{formatDate(date)}</Num>
            <span className="slip__reason">{reason}</span>
            <Num className="is-muted">{formatDate(changedAt)}</Num>
          </li>
        ))}
      </ul>
    </section>
  );
}
