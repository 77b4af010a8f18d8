import type { ReactNode } from 'react';
import { Chip } from '../kit/Chip';
import type { Tone } from '../kit/colors';
import { formatAriary, formatDateHeure } from '../kit/formats';
import { ListCard, type ListCardProps } from '../kit/lists/ListCard';
import { Name, Num } from '../kit/Num';

interface PaperCardProps extends Pick<ListCardProps, 'onClick' | 'checked' | 'dimmed'> {
  number: string | null | undefined;
  state: { label: string; tone?: Tone };
  date: string | null | undefined;
  /** Behind the date. */
  detail?: ReactNode;
  amount: number | undefined;
  /** A line of its own. */
  note?: ReactNode;
  /** Behind the state. */
  button?: ReactNode;
}

/** A settlement, a document or an order of a supplier. */
export function PaperCard({ number, state, date, detail, amount, note, button, ...card }: PaperCardProps) {
  return (
    <ListCard
      {...card}
      title={<Name>{number || '—'}</Name>}
      titleRight={
        <>
          <Chip tone={state.tone}>{state.label}</Chip>
          {button}
        </>
      }
      footer={
        <div className="paper-card">
          <p className="paper-card__line">
            <span>
              <Num>{formatDateHeure(date)}</Num>
              {detail && <> · {detail}</>}
            </span>
            <span className="paper-card__amount">
              <Num>{formatAriary(amount)}</Num>
            </span>
          </p>
          {note && <p>{note}</p>}
        </div>
      }
    />
  );
}
