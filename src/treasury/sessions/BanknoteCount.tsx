import { useState } from 'react';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { formatAriary } from '../../kit/formats';
import { Num } from '../../kit/Num';
import { useRead } from '../../kit/reads/useRead';
import { apiRequest } from '../../link/apiRequest';
import { type BanknoteCounts, type BanknoteRow, banknoteLabel, banknoteRows, DEFAULT_DENOMINATIONS } from './banknotes';
import './BanknoteCount.css';

/** The table by which a cash box is counted. What was counted before the server computer's list arrives stays. */
export function useBanknotes(isCash: boolean) {
  const [count, setCount] = useState<{ rows: readonly BanknoteRow[]; counts: BanknoteCounts }>({
    rows: DEFAULT_DENOMINATIONS,
    counts: {},
  });
  useRead({
    of: isCash ? 'denominations' : '',
    read: () => apiRequest<unknown>('/denominations'),
    accept: (list) => setCount(({ rows, counts }) => ({ rows: banknoteRows(list, rows, counts), counts })),
  });
  const enter = (key: string, quantity: number) =>
    setCount(({ rows, counts }) => ({ rows, counts: { ...counts, [key]: quantity } }));
  return { ...count, enter };
}

interface BanknoteCountProps extends ReturnType<typeof useBanknotes> {
  currency: string | null | undefined;
}

export function BanknoteCount({ rows, counts, enter, currency }: BanknoteCountProps) {
  return (
    <section>
      <h3 className="field__label">Comptage par coupure</h3>
      {rows.map((row) => {
        const quantity = counts[row.key] ?? 0;
        const label = banknoteLabel(row, currency);
        return (
          <div key={row.key} className={quantity > 0 ? 'banknote is-counted' : 'banknote'}>
            <p className="banknote__value">
              <span className="card__title">{label}</span>
              <span className="action__sub">
                {quantity > 0 ? <Num>{formatAriary(quantity * row.value)}</Num> : '—'}
              </span>
            </p>
            <QuantityStepper
              ariaLabel={label}
              value={quantity || ''}
              onChange={(typed) => enter(row.key, Number(typed))}
            />
          </div>
        );
      })}
    </section>
  );
}
