import type { ReactNode } from 'react';
import { sameAmount, toNumber } from '../../kit/cents';
import { DetailSection } from '../../kit/DetailSection';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Num } from '../../kit/Num';
import type { TreasuryReceipt } from '../treasuryRecord';
import { transferBanknotes } from './banknotes';

/** The banknotes that come with the transfer, and the sums of the session that they were counted after. */
export function ClosingCount({ receipt, amount }: { receipt: TreasuryReceipt; amount: number }) {
  const { rows, count, total } = transferBanknotes(receipt);
  if (rows.length === 0) return null;
  const isOther = !sameAmount(total, amount);
  const gap = toNumber(receipt.difference);
  const sums: [label: string, amount: ReactNode][] = [
    ['Total entrées', <>+{formatAriary(receipt.totalIn)}</>],
    ['Total sorties', <>−{formatAriary(receipt.totalOut)}</>],
    ['Solde attendu', formatAriary(receipt.expectedBalance)],
    ['Solde réel (billetage)', formatAriary(receipt.actualBalance)],
  ];
  return (
    <DetailSection title="Billetage" text={`${count} coupure(s)`}>
      <ul className="facts closing-count">
        {rows.map((row) => (
          <li key={row.value}>
            <span>
              <Num>{formatAriary(row.value)}</Num>
            </span>
            <Num className="is-soft">× {formatNombre(row.count)}</Num>
            <b>
              <Num>{formatAriary(row.value * row.count)}</Num>
            </b>
          </li>
        ))}
      </ul>
      <dl className="facts">
        <div className={isOther ? 'facts__sum is-warning' : 'facts__sum'}>
          <dt>Total billetage</dt>
          <dd>
            <Num>{formatAriary(total)}</Num>
            {isOther && ' ⚠ ≠ montant'}
          </dd>
        </div>
        {sums.map(([label, shown]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>
              <Num>{shown}</Num>
            </dd>
          </div>
        ))}
        <div className={`facts__sum is-${gap === 0 ? 'success' : gap > 0 ? 'warning' : 'danger'}`}>
          <dt>{gap === 0 ? 'Écart' : gap > 0 ? 'Excédent' : 'Manque'}</dt>
          <dd>
            {gap === 0 ? (
              "— Pas d'écart"
            ) : (
              <Num>
                {gap > 0 && '+'}
                {formatAriary(gap)}
              </Num>
            )}
          </dd>
        </div>
      </dl>
    </DetailSection>
  );
}
