import { toNumber } from '../kit/cents';
import { DetailSection } from '../kit/DetailSection';
import { formatAriary, formatNombre } from '../kit/formats';
import { LineQuantity } from '../kit/LineQuantity';
import { Name, Num } from '../kit/Num';
import { parseList } from '../kit/reads/recordValues';
import { type DocumentLine, goodsOf, packagingOf } from '../orders/orderRecord';
import { libelleRemise } from '../orders/prices';
import { packageSize } from './conversion/conversionLines';
import type { DeliveryDocument } from './deliveryRecord';

type LineKind = 'product' | 'packaging' | 'return';

/** What a document consists of: goods, deposits, and what came back. */
export function DocumentLines({ document }: { document: DeliveryDocument }) {
  const goods = goodsOf(document);
  const packaging = packagingOf(document);
  const returns = parseList<DocumentLine>(document.returns);
  return (
    <>
      <DetailSection title={`Articles (${goods.length})`}>{goods.map(drawAs('product'))}</DetailSection>
      <DetailSection title={`Emballages (${packaging.length})`}>{packaging.map(drawAs('packaging'))}</DetailSection>
      <DetailSection title={`Retours (${returns.length})`}>{returns.map(drawAs('return'))}</DetailSection>
    </>
  );
}

const drawAs = (kind: LineKind) => (line: DocumentLine, index: number) => (
  <LigneDocument key={index} line={line} kind={kind} />
);

function LigneDocument({ line, kind }: { line: DocumentLine; kind: LineKind }) {
  const { quantity, unitPrice, totalPrice } = line;
  const name = kind === 'packaging' ? packagingNameOf(line) : goodsNameOf(line);
  const packagingKind = kind === 'packaging' && packagingKindOf(line);
  const discount = libelleRemise(line.discount);
  const vatRate = toNumber(line.vatRate);
  return (
    <div className="ledger">
      <div className="ledger__main">
        <p className="delivery-line">
          <span>{name ? <Name>{name}</Name> : kind === 'packaging' ? 'Emballage' : 'Article'}</span>
          <Num className={kind === 'return' ? 'is-brand' : undefined}>
            {`${kind === 'return' ? '− ' : ''}${formatAriary(totalPrice)}`}
          </Num>
        </p>
        <p className="action__sub">
          {packagingKind && <span>{`${packagingKind} · `}</span>}
          <LineQuantity
            quantity={formatNombre(quantity, 2)}
            packagingLabel={line.packagingLabel}
            size={packageSize(line)}
            unit={line.unit || line.baseUnit}
          />
          {' × '}
          <Num>{formatAriary(unitPrice)}</Num>
          {discount && (
            <>
              {' · '}
              <Num>{discount}</Num>
            </>
          )}
          {vatRate > 0 && <span>{` · TVA ${vatRate}%`}</span>}
        </p>
      </div>
    </div>
  );
}

const packagingNameOf = ({ bottle, crate, designation, productName, product, packagingLabel }: DocumentLine) =>
  bottle?.designation || crate?.designation || designation || productName || product?.name || packagingLabel;

const goodsNameOf = ({ productName, product, packagingLabel, designation }: DocumentLine) =>
  productName || product?.name || packagingLabel || designation;

function packagingKindOf({ bottle, crate, packagingType }: DocumentLine): string | undefined {
  if (bottle || (!crate && packagingType === 'bottle')) return 'Bouteille';
  return crate || packagingType === 'crate' ? 'Casier' : undefined;
}
