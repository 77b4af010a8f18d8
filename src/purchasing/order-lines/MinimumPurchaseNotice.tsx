import { Note, NoteButton } from '../../kit/Note';
import { manqueAchatMinimum } from '../../products/colisAchatParDefaut';
import type { CatalogPackaging } from './supplierCatalogue';

interface MinimumPurchaseNoticeProps {
  quantity: number | '';
  packaging: CatalogPackaging | null;
  /** Under a line of the order; else in a sheet where the quantity is typed. */
  onLine?: boolean;
  disabled?: boolean;
  onQuantity: (quantity: number) => void;
}

/** The supplier sells no less than that. It never stops an order. */
export function MinimumPurchaseNotice({
  quantity,
  packaging,
  onLine,
  disabled,
  onQuantity,
}: MinimumPurchaseNoticeProps) {
  const short = manqueAchatMinimum(quantity, packaging);
  if (!short) return null;
  const { minimum } = short;
  return (
    <Note
      tone="warning"
      text={
        onLine
          ? `Achat minimum du fournisseur : ${minimum} colis (${quantity} sur la ligne). L’enregistrement reste possible.`
          : `Achat minimum du fournisseur : ${minimum} colis (quantité saisie : ${quantity}). L’enregistrement reste possible.`
      }
    >
      {!disabled && <NoteButton action={() => onQuantity(minimum)}>Mettre au minimum</NoteButton>}
    </Note>
  );
}
