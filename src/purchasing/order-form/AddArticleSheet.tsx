import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from '../../kit/Button';
import { LineForm } from '../../kit/entry/LineForm';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { formatAriary, formatNombre } from '../../kit/formats';
import { vibrate } from '../../kit/gestures';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { useScreenState } from '../../kit/screenState';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import { TotalLine } from '../../kit/TotalLine';
import { platform, type Stop } from '../../link/platform';
import { PackageChips } from '../../products/article-search/PackageChips';
import { colisAchatDefaut } from '../../products/colisAchatParDefaut';
import type { Product } from '../../products/productRecord';
import { stockTone } from '../../products/stockEntrepot';
import { addedArticle, belowReceivedText, QUANTITY_SHORTCUTS } from '../order-lines/articleChoice';
import { MinimumPurchaseNotice } from '../order-lines/MinimumPurchaseNotice';
import { lineForPackaging, receivedQuantityOf } from '../order-lines/orderLines';
import { PurchasePriceBlock } from '../order-lines/PurchasePriceBlock';
import { packageChoices } from '../order-lines/packageChoices';
import { type CatalogPackaging, linePriceOf } from '../order-lines/supplierCatalogue';
import type { PurchaseEntry } from './purchaseEntry';
import type { WarehouseStock } from './purchaseFigures';
import { unreadableStockText } from './purchaseNotices';

interface AddArticleSheetProps {
  entry: PurchaseEntry;
  product: Product;
  /** Its family, the supplier and the warehouse. */
  subtitle: ReactNode;
  stock: WarehouseStock | undefined;
  canEditPrice: boolean;
  onClose: () => void;
  /** `isNew`: the order did not have the article in this package yet. */
  onAdded: (isNew: boolean) => void;
}

/** A second tap within this time is the same one. */
const ADD_GUARD_MS = 300;
const NO_PACKAGINGS: readonly CatalogPackaging[] = [];

/** Puts one article into the order: in what package, and how many. */
export function AddArticleSheet({
  entry,
  product,
  subtitle,
  stock,
  canEditPrice,
  onClose,
  onAdded,
}: AddArticleSheetProps) {
  const { lines } = useScreenState(entry);
  const { catalog, stockError } = useScreenState(entry.references);
  const packagings = catalog.get(product.id)?.packagings ?? NO_PACKAGINGS;
  const [choice, setChoice] = useState(() => {
    const packaging = colisAchatDefaut(packagings);
    return { packaging, quantity: (lineForPackaging(lines, product.id, packaging?.id)?.quantity ?? 1) as number | '' };
  });
  const { packaging, quantity } = choice;
  const [refusal, setRefusal] = useState<string>();
  const [isAdding, setIsAdding] = useState(false);
  const endAdding = useRef<Stop>(undefined);
  useEffect(() => () => endAdding.current?.(), []);

  const article = addedArticle(product, packaging, quantity, { lines, catalog });
  const { existing, colis, total, canConfirm } = article;

  const choose = (id: string | null) => {
    const next = packagings.find((one) => one.id === id) ?? null;
    const there = lineForPackaging(lines, product.id, next?.id);
    setChoice({ packaging: next, quantity: there?.quantity ?? (existing ? 1 : quantity) });
  };
  const setQuantity = (typed: number | '') => {
    setRefusal(undefined);
    setChoice({ packaging, quantity: typed });
  };
  const add = () => {
    if (!canConfirm || isAdding || quantity === '') return;
    setIsAdding(true);
    endAdding.current = platform.after(ADD_GUARD_MS, () => setIsAdding(false));
    const { refusal, isNew = false } = entry.add(product, quantity, packaging);
    if (refusal) return setRefusal(refusal);
    vibrate(20);
    onAdded(isNew);
  };

  return (
    <BottomSheet
      onClose={onClose}
      title={existing ? 'Modifier' : 'Ajouter'}
      initialHeightPct={88}
      alerte={refusal}
      footer={
        <>
          <TotalLine label="Total ligne">
            <Num>{formatAriary(total)}</Num>
          </TotalLine>
          <SheetButtons busy={isAdding} onCancel={onClose}>
            <Button look="main" icon={existing ? 'tick' : 'add'} busy={isAdding} disabled={!canConfirm} onClick={add}>
              {addLabel(existing !== undefined, isAdding)}
            </Button>
          </SheetButtons>
        </>
      }
    >
      <LineForm onEnter={add}>
        <div className="subject">
          <p className="subject__name">
            <Name>{product.name || '—'}</Name>
          </p>
          <p className="subject__line">{subtitle}</p>
        </div>
        {packagings.length > 0 && (
          <section>
            <h3 className="field__label">Conditionnement</h3>
            <PackageChips
              packages={packageChoices(catalog, product, packagings)}
              selected={packaging?.id ?? null}
              unitPrice={linePriceOf(catalog, product, null).unitPrice}
              onChoose={choose}
            />
          </section>
        )}
        <QuantityStepper
          label="Quantité"
          value={quantity}
          onChange={setQuantity}
          lowest={1}
          large
          shortcuts={QUANTITY_SHORTCUTS}
          units={colis ? Number(quantity) * colis.unitsPerPackage : undefined}
        />
        <MinimumPurchaseNotice quantity={quantity} packaging={packaging} onQuantity={setQuantity} />
        {existing && article.isBelowReceived && (
          <Note tone="error" text={belowReceivedText(receivedQuantityOf(existing))} />
        )}
        <PurchasePriceBlock choice={article} canEdit={canEditPrice} />
        {stock && (
          <div className="entry-stock">
            <div>
              <span className="caps">Stock</span>
              <b className={`is-${stockTone(stock.stock)}`}>
                <Num>{formatNombre(stock.stock, 2)}</Num>
              </b>
            </div>
            <div>
              <span className="caps">Prévu</span>
              <b>
                <Num>{formatNombre(stock.prevu, 2)}</Num>
              </b>
            </div>
          </div>
        )}
        {stockError !== null && <Note tone="warning" text={unreadableStockText(stockError)} />}
      </LineForm>
    </BottomSheet>
  );
}

function addLabel(isThere: boolean, isAdding: boolean): string {
  if (isThere) return isAdding ? 'Modification…' : 'Modifier';
  return isAdding ? 'Ajout…' : 'Ajouter';
}
