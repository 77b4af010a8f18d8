import { Chip } from '../../kit/Chip';
import { carriesEmpties, type StockTransfer } from './stockTransfer';

/** Goods or empties. */
export const TransferKind = ({ transfer }: { transfer: StockTransfer }) =>
  carriesEmpties(transfer) ? <Chip tone="warning">VID</Chip> : <Chip tone="brand">MER</Chip>;
