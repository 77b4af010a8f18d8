import { type ReactNode, useState } from 'react';
import { FoldButton } from '../FoldButton';
import { formatAriary } from '../formats';
import { Icon } from '../icons';
import { Num } from '../Num';
import './entry.css';

interface TotalsFooterProps {
  /** `TotalCell`s, as far as they fit side by side. Without any there is nothing to unfold. */
  cells?: ReactNode;
  /** What they unfold to. */
  children?: ReactNode;
  total: number;
  /** Records the document. */
  button: ReactNode;
}

/** What a document comes to, and the button that records it. */
export function TotalsFooter({ cells, children, total, button }: TotalsFooterProps) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      {cells && (
        <div className="totals">
          <FoldButton isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} className="totals__strip">
            <span className="total-cells">{cells}</span>
            <Icon name={isOpen ? 'unfold' : 'fold'} size={16} />
          </FoldButton>
          {isOpen && children}
        </div>
      )}
      <div className="totals-foot">
        <p className="totals-foot__total">
          <span className="caps">Total</span>
          <b>
            <Num>{formatAriary(total)}</Num>
          </b>
        </p>
        {button}
      </div>
    </>
  );
}

interface TotalCellProps {
  label: string;
  value: ReactNode;
  limit?: string | false;
}

/** A small label over its figure. */
export const TotalCell = ({ label, value, limit }: TotalCellProps) => (
  <span className="total-cell">
    <span className="caps">{label}</span>
    <b>{value}</b>
    {limit && <small>{limit}</small>}
  </span>
);

/** One row of the details, inside a `dl.facts`. */
export const TotalDetailRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
);
