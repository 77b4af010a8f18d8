import { formatAriary, formatNombre } from '../formats';
import { Icon } from '../icons';
import { Name, Num } from '../Num';
import './entry.css';

interface DepositRowProps {
  isCrate: boolean;
  designation: string | null | undefined;
  quantity: number;
  unitPrice: number;
  totalPrice: number;
}

/** The bottles or crates that follow from the articles of a document. */
export const DepositRow = ({ isCrate, designation, quantity, unitPrice, totalPrice }: DepositRowProps) => (
  <li className="entry-deposit">
    <Icon name={isCrate ? 'crate' : 'packaging'} />
    <span className="entry-deposit__text">
      <span className="clamp-2">
        <Name>{designation || '—'}</Name>
      </span>
      <Num className="is-soft">{`${formatAriary(unitPrice)} × ${formatNombre(quantity)}`}</Num>
    </span>
    <b>
      <Num>{formatAriary(totalPrice)}</Num>
    </b>
  </li>
);
