import { Name, Num } from './Num';

interface LineQuantityProps {
  /** As it is shown. */
  quantity: string | number;
  /** What people call the package. */
  packagingLabel?: string | null;
  /** Units in one package. */
  size?: number;
  /** What is counted where there is no package. */
  unit?: string | null;
}

/**
 * "3 Casier de 12 ×12", "3 PCK×24", "3 bouteille". The name of a package stays as it is, and is read from left to right
 * with the numbers around it; a unit is a word of the page.
 */
export function LineQuantity({ quantity, packagingLabel, size = 1, unit }: LineQuantityProps) {
  if (!packagingLabel && size <= 1) return <span>{`${quantity} ${unit || 'unité'}`}</span>;
  return (
    <span dir="ltr">
      <Num>{quantity}</Num> {packagingLabel && <Name>{packagingLabel}</Name>}
      {size > 1 && <Num>{packagingLabel ? ` ×${size}` : `PCK×${size}`}</Num>}
    </span>
  );
}
