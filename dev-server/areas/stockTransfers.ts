import type { StockTransfer } from '../../src/deliveries/transfers/stockTransfer';
import { toNumber } from '../../src/kit/cents';
import { parseList } from '../../src/kit/reads/recordValues';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { calendarOf } from '../samples/calendar';
import { sampleStockTransfers } from '../samples/stockTransfers';
import type { Row } from '../table';
import { stockBook } from './stock';

/** With who received it, and when. */
type Transfer = StockTransfer & Row & { receivedAt?: string; receivedBy?: string; receivedByName?: string };

interface Reception {
  transferId: string;
  receivedLines: readonly { lineId: string; receivedQuantity: number }[];
  userId?: string;
  userName?: string;
}

const FIELDS = { product: 'productId', crate: 'crateId', bottle: 'bottleId' } as const;

/** Goods and empties on their way from one warehouse to another. */
export function stockTransfers(office: Office) {
  const { clock, collection, call, stamp } = office;
  const transfers = collection<Transfer>('stock_transfers');
  const moveStock = stockBook(office);
  for (const transfer of sampleStockTransfers(calendarOf(clock.now()))) transfers.insert(transfer);

  const controls = {
    /** Off: a server computer that knows a reception by its key alone. */
    checksStatus: true,
  };

  call<Reception>('POST /_operations/transfer-receive', ({ body, user }) => {
    checkRight(user, 'warehouses:receive_transfer');
    const transfer = transfers.find(body.transferId, 'Transfert introuvable.');
    if (controls.checksStatus && transfer.status === 'cancelled') refuse(409, 'Ce transfert est annulé.');
    if (controls.checksStatus && transfer.status !== 'validated')
      refuse(409, 'Ce transfert est déjà reçu : rien de plus n’est entré en stock.');

    const by = { documentType: 'transfer', documentId: transfer.id, userName: user.fullName };
    const lines = parseList<StockTransfer['lines'][number]>(transfer.lines);
    for (const { lineId, receivedQuantity } of body.receivedLines) {
      const { itemType, itemId, unitsPerPackage } =
        lines.find(({ id }) => id === lineId) ?? refuse(409, 'Ligne inconnue.');
      const field = FIELDS[itemType as keyof typeof FIELDS] ?? 'productId';
      const quantity = receivedQuantity * Math.max(1, toNumber(unitsPerPackage));
      moveStock([{ [field]: itemId, quantity }], transfer.toWarehouseId, 1, by);
    }
    const { userId, userName } = body;
    transfers.update(transfer.id, {
      status: 'received',
      receivedAt: stamp(),
      receivedBy: userId,
      receivedByName: userName,
    });
    return { ok: true };
  });

  return controls;
}
