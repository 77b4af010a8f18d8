import { DetailSection } from '../../kit/DetailSection';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { isTrue } from '../../kit/reads/recordValues';
import { receivedLines, type StockTransfer, type StockTransferLine, shownUnits } from './stockTransfer';

/** What comes in with a transfer, by kind. */
export function TransferLines({ transfer }: { transfer: StockTransfer }) {
  const lines = receivedLines(transfer);
  const goods = lines.filter(({ itemType }) => itemType === 'product');
  const crates = lines.filter(({ itemType }) => itemType === 'crate');
  const others = lines.filter(({ itemType }) => itemType !== 'product' && itemType !== 'crate');
  return (
    <>
      <DetailSection title={`Marchandise NU (${goods.length})`}>{goods.map(drawLine)}</DetailSection>
      <DetailSection title={`Casiers consignés (${crates.length})`}>{crates.map(drawLine)}</DetailSection>
      <DetailSection title={`Autres (${others.length})`}>{others.map(drawLine)}</DetailSection>
    </>
  );
}

const drawLine = (line: StockTransferLine) => <LigneTransfert key={line.id} line={line} />;

function LigneTransfert({ line }: { line: StockTransferLine }) {
  const { itemName, quantity, unitsPerPackage, packagingLabel, isAutoPackaging, totalPrice } = line;
  const units = shownUnits(line);
  return (
    <div className="ledger">
      <div className="ledger__main">
        <p className="ledger__line">
          <span className="ledger__title">
            <Name>{itemName}</Name>
          </span>
          <span className="ledger__amount delivery-quantity">{`Qté : ${formatNombre(units, 2)}`}</span>
        </p>
        <p className="ledger__line">
          <span className="ledger__title is-soft delivery-detail">
            {packagingLabel && Number(unitsPerPackage) > 1 && (
              <>
                <span dir="ltr">
                  <Num>{quantity}</Num>
                  {' × '}
                  <Name>{packagingLabel}</Name>
                </span>{' '}
                <Num>{`(${unitsPerPackage} u) = ${formatNombre(units, 2)} u`}</Num>
              </>
            )}
            {isTrue(isAutoPackaging) && <span>Emballage auto-calculé</span>}
          </span>
          <Num className="is-soft">{formatAriary(totalPrice)}</Num>
        </p>
      </div>
    </div>
  );
}
