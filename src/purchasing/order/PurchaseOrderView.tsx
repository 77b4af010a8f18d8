import { Chip } from '../../kit/Chip';
import { toNumber } from '../../kit/cents';
import { DetailSection, InfoRow } from '../../kit/DetailSection';
import { formatAriary, formatDateHeure, formatNombre } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { nomEntrepot, useWarehouse } from '../../kit/warehouses';
import { type DocumentLine, goodsOf, packagingOf } from '../../orders/orderRecord';
import { LineRow } from '../LineRow';
import { orderStatusChip } from '../orderState';
import { goodsName, isCrate, lineDiscount, packagingName } from '../purchaseLines';
import { type PurchaseOrder, transportTitle } from '../purchaseOrder';
import { lineUnits, unitsPerPackageOf } from '../purchaseTotals';

/** All that an order says. */
export function PurchaseOrderView({ order }: { order: PurchaseOrder }) {
  const goods = goodsOf(order);
  const packaging = packagingOf(order);
  const { label, tone } = orderStatusChip(order);
  return (
    <>
      <section className="card hero">
        <div className="chips">
          <Chip tone={tone}>{label}</Chip>
          {order.settlementId && <Chip icon="supplier-slips">Avec bordereau</Chip>}
        </div>
        <p className="hero__balance">
          <span className="caps">Total commande</span>
          <Num className="hero__amount">{formatAriary(order.total)}</Num>
        </p>
      </section>
      <Facts order={order} />
      <DetailSection title={`Produits (${goods.length})`}>{goods.map(drawGoods)}</DetailSection>
      <DetailSection title={`Emballages (${packaging.length})`}>{packaging.map(drawPackaging)}</DetailSection>
      <Totals order={order} />
    </>
  );
}

function Facts({ order }: { order: PurchaseOrder }) {
  const { supplierName, date, expectedDate, receivedAt, warehouseId } = order;
  // Reads their names, where no page before has.
  useWarehouse();
  return (
    <DetailSection title="Informations">
      <InfoRow icon="suppliers" label="Fournisseur" value={<Name>{supplierName || '—'}</Name>} />
      <InfoRow icon="agenda" label="Date BC" value={<Num>{formatDateHeure(date)}</Num>} />
      {expectedDate && (
        <InfoRow icon="clock" label="Réception prévue" value={<Num>{formatDateHeure(expectedDate)}</Num>} />
      )}
      {receivedAt && (
        <InfoRow icon="deliveries" label="Réceptionnée le" value={<Num>{formatDateHeure(receivedAt)}</Num>} />
      )}
      {warehouseId && <InfoRow icon="warehouse" label="Entrepôt" value={<Name>{nomEntrepot(warehouseId)}</Name>} />}
    </DetailSection>
  );
}

function drawGoods(line: DocumentLine, index: number) {
  const { quantity, supplierPackagingLabel: label } = line;
  const size = unitsPerPackageOf(line);
  const units = lineUnits(line);
  const counted = formatNombre(units, 2);
  return (
    <LineRow
      key={index}
      name={goodsName(line)}
      details={[
        size > 1 ? (
          <span key="units">
            <span dir="ltr">
              <Num>{quantity}</Num> {label ? <Name>{label}</Name> : 'colis'} <Num>{`× ${size}`}</Num>
            </span>{' '}
            <Num>{`= ${counted} u.`}</Num>
          </span>
        ) : (
          <span key="units">{units > 1 ? `${counted} unités` : `${counted} unité`}</span>
        ),
        discountOf(line),
      ]}
      amount={formatAriary(line.totalPrice)}
    />
  );
}

const discountOf = (line: DocumentLine) => lineDiscount(line) && <Num key="discount">{lineDiscount(line)}</Num>;

const drawPackaging = (line: DocumentLine, index: number) => (
  <LineRow
    key={index}
    icon={isCrate(line) ? 'crate' : 'packaging'}
    name={packagingName(line)}
    details={[<Num key="price">{`${formatAriary(line.unitPrice)} × ${line.quantity}`}</Num>]}
    amount={formatAriary(line.totalPrice)}
  />
);

function Totals({ order }: { order: PurchaseOrder }) {
  const { subtotal, vatAmount, transportFee, total } = order;
  const amount = (value: number | undefined) => <Num>{formatAriary(value)}</Num>;
  return (
    <DetailSection title="Totaux">
      <InfoRow label="Sous-total" value={amount(subtotal)} />
      {toNumber(vatAmount) > 0 && <InfoRow label="TVA" value={amount(vatAmount)} />}
      {toNumber(transportFee) > 0 && <InfoRow label={transportTitle(order)} value={amount(transportFee)} />}
      <InfoRow label={<b>Total</b>} value={<b>{amount(total)}</b>} />
    </DetailSection>
  );
}
