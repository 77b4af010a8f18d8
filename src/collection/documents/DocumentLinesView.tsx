import type { ReactNode } from 'react';
import { toNumber } from '../../kit/cents';
import { DetailSection, InfoRow } from '../../kit/DetailSection';
import { AR, formatNombre } from '../../kit/formats';
import { LineQuantity } from '../../kit/LineQuantity';
import { Name, Num } from '../../kit/Num';
import { lignesDocument, type SlipDocument, type SlipLine } from '../../slips/slipRecord';
import { type DocumentKind, documentKind } from './documentKind';

/** What a document of a slip consists of. */
export function DocumentLinesView({ doc }: { doc: SlipDocument }) {
  if (doc.type === 'payment') return <PaymentFacts payment={doc} />;
  const lines = lignesDocument(doc);
  if (lines.length === 0) return <p className="is-soft">Aucune ligne sur ce document.</p>;
  const sign = doc.type === 'creditNote' ? '−' : '';
  const write = (amount: number | null | undefined) => `${sign}${formatNombre(amount, 3)}${AR}`;
  const goods = lines.filter((line) => !isPackaging(line));
  const packaging = lines.filter(isPackaging);
  return (
    <>
      <LineBlock
        title={goods.length > 1 ? `NU · ${goods.length} lignes` : `NU · ${goods.length} ligne`}
        lines={goods}
        write={write}
        describe={(line) => ({ name: nameOfGoods(line), detail: <GoodsDetail line={line} write={write} /> })}
      />
      <LineBlock
        title={
          packaging.length > 1 ? `Emballage · ${packaging.length} lignes` : `Emballage · ${packaging.length} ligne`
        }
        lines={packaging}
        write={write}
        describe={(line) => ({
          name: line.designation || line.bottle?.designation || line.crate?.designation,
          kind: kindOf(line),
          detail: <PackagingDetail line={line} write={write} />,
        })}
      />
      {toNumber(doc.deliveryFee) > 0 && (
        <section className="card card--rows">
          <InfoRow label="Frais de livraison" value={<Num>{write(doc.deliveryFee)}</Num>} />
        </section>
      )}
    </>
  );
}

/** Goods may name the bottle that they are sold in. */
const isPackaging = ({ type, bottleId, crateId }: SlipLine): boolean =>
  type ? type === 'packaging' : Boolean(bottleId || crateId);

type Write = (amount: number | null | undefined) => string;

interface LineBlockProps {
  title: string;
  lines: readonly SlipLine[];
  write: Write;
  /** `kind`: shown where there is no name. */
  describe: (line: SlipLine) => { name?: string | null; kind?: string; detail: ReactNode };
}

function LineBlock({ title, lines, write, describe }: LineBlockProps) {
  if (lines.length === 0) return null;
  const total = lines.reduce((sum, { totalPrice }) => sum + toNumber(totalPrice), 0);
  return (
    <DetailSection title={title} button={<Num>{write(total)}</Num>}>
      {lines.map((line, idx) => {
        const { name, kind = '—', detail } = describe(line);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines may lack an id, and never move
          <div key={idx} className="ledger">
            <div className="ledger__main">
              <p className="ledger__line">
                <span className="ledger__title">{name ? <Name>{name}</Name> : kind}</span>
                <Num className="ledger__amount">{write(line.totalPrice)}</Num>
              </p>
              <p className="action__sub">{detail}</p>
            </div>
          </div>
        );
      })}
    </DetailSection>
  );
}

const nameOfGoods = ({ designation, product, productName }: SlipLine) =>
  designation || product?.designation || product?.name || productName;

function GoodsDetail({ line, write }: { line: SlipLine; write: Write }) {
  const discount = toNumber(line.discount);
  const vatRate = toNumber(line.vatRate);
  return (
    <>
      <LineQuantity
        quantity={toNumber(line.quantity)}
        packagingLabel={line.packagingLabel}
        size={toNumber(line.unitsPerPackage)}
        unit={line.unit || line.baseUnit}
      />
      {' × '}
      <Num>{write(line.unitPrice)}</Num>
      {discount > 0 && <Num>{` · −${discount}%`}</Num>}
      {vatRate > 0 && ` · TVA ${vatRate}%`}
    </>
  );
}

const kindOf = ({ bottle, bottleId, packagingType }: SlipLine): string =>
  bottle || bottleId || packagingType === 'bottle' ? 'Bouteille' : 'Casier';

const PackagingDetail = ({ line, write }: { line: SlipLine; write: Write }) => (
  <>
    {kindOf(line)}
    {' · '}
    <Num>{toNumber(line.quantity)}</Num>
    {' × '}
    <Num>{write(line.unitPrice)}</Num>
    {line.skipStockAdjust && ' · stock préservé'}
  </>
);

const PAYMENT_TYPES: Partial<Record<DocumentKind, string>> = {
  gain: 'Arrondi (gain)',
  loss: 'Arrondi (perte)',
  refund: 'Remboursement',
};

function PaymentFacts({ payment }: { payment: SlipDocument }) {
  const { paymentType, reference, treasuryId } = payment;
  const type = PAYMENT_TYPES[documentKind(payment)] ?? 'Paiement';
  return (
    <section className="card card--rows">
      <InfoRow
        label="Type"
        value={
          <>
            {type}
            {paymentType && (paymentType === 'product' ? ' · NU' : ' · Emballage')}
          </>
        }
      />
      {reference && <InfoRow label="Référence" value={<Name>{reference}</Name>} />}
      {treasuryId && <InfoRow label="Caisse ID" value={treasuryId} mono />}
    </section>
  );
}
