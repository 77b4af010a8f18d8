import { useState } from 'react';
import { Button } from '../../kit/Button';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetHead } from '../../kit/sheets/SheetHead';
import { type ConversionLine, packageSize } from './conversionLines';
import { infoStockLigne, type LineStock, type StockRead } from './conversionStock';
import { StockText } from './StockText';

interface FicheQuantiteProps {
  ligne: ConversionLine;
  /** None without a source warehouse. */
  info: LineStock | undefined;
  etatStock: StockRead['etat'];
  onClose: () => void;
  onValider: (quantity: number) => void;
}

/** The quantity of one line, against what its warehouse holds. */
export function FicheQuantite({ ligne, info, etatStock, onClose, onValider }: FicheQuantiteProps) {
  const { product, packagingLabel, unitPrice } = ligne;
  const [typed, setTyped] = useState<number | ''>(ligne.quantity || 1);
  const entered = Math.max(0, Math.trunc(Number(typed)));
  const stock = infoStockLigne(info, ligne, etatStock);
  const isShort =
    info !== undefined &&
    info.dispo !== null &&
    info.besoinCumul - info.unites + entered * packageSize(ligne) > info.dispo;
  const submit = () => {
    if (entered > 0) onValider(entered);
  };
  return (
    <BottomSheet
      onClose={onClose}
      title={
        <SheetHead onClose={onClose}>
          <Name>{product?.name || '—'}</Name>
        </SheetHead>
      }
      initialHeightPct={80}
      footer={
        <div className="buttons">
          <Button onClick={onClose}>Annuler</Button>
          <Button look="accent" disabled={entered === 0} onClick={submit}>
            Valider
          </Button>
        </div>
      }
    >
      <dl className="card card--pad facts">
        <div>
          <dt>Prix unitaire</dt>
          <dd>
            <Num>{formatAriary(unitPrice)}</Num>
          </dd>
        </div>
        <div>
          <dt>Stock</dt>
          <dd>
            <StockText stock={stock} packagingLabel={packagingLabel} />
          </dd>
        </div>
      </dl>
      <QuantityStepper
        label="Quantité"
        value={typed}
        onChange={setTyped}
        large
        autoFocus
        error={isShort}
        onEnter={submit}
      />
      <p className="conversion-total">
        <b>
          <Num>{formatAriary(entered * unitPrice)}</Num>
        </b>
      </p>
      {isShort && stock.max > 0 && (
        <Button tone="warning" onClick={() => setTyped(stock.max)}>
          {`Stock insuffisant — ajuster à ${formatNombre(stock.max)}`}
        </Button>
      )}
    </BottomSheet>
  );
}
