import { formatNombre } from '../../kit/formats';
import { LineQuantity } from '../../kit/LineQuantity';
import { Num } from '../../kit/Num';
import type { StockShown } from './conversionStock';

interface StockTextProps {
  stock: StockShown;
  packagingLabel?: string | null;
  /** Says of packages that they are there to be taken. */
  dispo?: boolean;
}

/** What a line's warehouse holds: in packages where it is sold in them. */
export function StockText({ stock: { etat, dispo: units, colis }, packagingLabel, dispo = false }: StockTextProps) {
  if (etat !== 'lu') return <span>{etat === 'illisible' ? '?' : '…'}</span>;
  if (colis === null) return <Num>{formatNombre(units, 2)}</Num>;
  return (
    <>
      <LineQuantity quantity={formatNombre(colis)} packagingLabel={packagingLabel} unit="colis" />{' '}
      {dispo && <span>dispo </span>}
      <Num>{`(${formatNombre(units, 2)} bout.)`}</Num>
    </>
  );
}
