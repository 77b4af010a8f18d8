import { useState } from 'react';
import { Button } from '../../kit/Button';
import { LineFooter } from '../../kit/entry/LineFooter';
import { LineForm } from '../../kit/entry/LineForm';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { formatAriary, formatNombre } from '../../kit/formats';
import { vibrate } from '../../kit/gestures';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { useScreenState } from '../../kit/screenState';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import type { DocumentLine } from '../../orders/orderRecord';
import { PackageChips } from '../../products/article-search/PackageChips';
import type { Product } from '../../products/productRecord';
import { belowReceivedText, changedLine, QUANTITY_SHORTCUTS } from '../order-lines/articleChoice';
import { frozenPackagingText, type LineStanding } from '../order-lines/closedLines';
import { MSG_FICHE_ARTICLE_ILLISIBLE, MSG_RECU_PARTIEL } from '../order-lines/lineCommands';
import { MinimumPurchaseNotice } from '../order-lines/MinimumPurchaseNotice';
import { lineProductOf, productIdOf, receivedQuantityOf } from '../order-lines/orderLines';
import { PurchasePriceBlock } from '../order-lines/PurchasePriceBlock';
import { packageChoices } from '../order-lines/packageChoices';
import {
  type CatalogPackaging,
  findPackaging,
  linePriceOf,
  type SupplierCatalog,
} from '../order-lines/supplierCatalogue';
import type { PurchasePrice } from './changePurchasePrice';
import { LinePrice } from './LinePrice';
import { PriceSavedNotice } from './PriceSavedNotice';
import type { PurchaseEntry } from './purchaseEntry';
import { SheetSubtitle } from './SheetSubtitle';

interface PurchaseLineSheetProps {
  entry: PurchaseEntry;
  price: PurchasePrice;
  line: DocumentLine;
  standing: LineStanding | undefined;
  /** The label of its family. */
  family: string;
  /** The user came to change the quantity. */
  focusQuantity: boolean;
  canEditPrice: boolean;
  onClose: () => void;
}

/** Changes one line of the order: its quantity, its package, and the price that its supplier takes. */
export function PurchaseLineSheet({ entry, price, line, standing, family, ...sheet }: PurchaseLineSheetProps) {
  const { lines } = useScreenState(entry);
  const { catalog, products, unreadable } = useScreenState(entry.references);
  const { openFor, sending, error, refused, saved } = useScreenState(price);
  const [quantity, setQuantity] = useState<number | ''>(line.quantity);
  const [chosen, setChosen] = useState<CatalogPackaging | null>();
  const [alert, setAlert] = useState<string>();

  const isCatalogRead = !unreadable.catalog;
  const product = lineProductOf(line, products);
  const own = findPackaging(catalog, productIdOf(line), line.supplierPackagingId);
  const edit = changedLine(line, chosen, quantity, { lines, catalog, product, isCatalogRead });
  const { isRepacked, colis } = edit;
  const packaging = isRepacked ? (chosen ?? null) : own;
  const received = receivedQuantityOf(line);
  const isPricing = openFor === line.id;

  const close = () => (sending ? false : sheet.onClose());
  const type = (typed: number | '') => {
    setAlert(undefined);
    setQuantity(typed);
  };
  const leaveUnless = (refusal: string | undefined) => {
    if (refusal) return setAlert(refusal);
    vibrate(15);
    sheet.onClose();
  };
  const confirm = () => {
    if (isPricing || quantity === '') return;
    if (edit.isBelowReceived) setAlert(MSG_RECU_PARTIEL);
    else if (edit.canConfirm) leaveUnless(entry.editLine(line.id!, quantity, isRepacked ? packaging : undefined));
  };

  return (
    <BottomSheet
      onClose={close}
      title="Modifier la ligne"
      initialHeightPct={88}
      alerte={isPricing ? error : alert}
      footer={
        isPricing ? (
          <SheetButtons busy={sending} onCancel={price.close}>
            <Button look="accent" icon="tick" busy={sending} onClick={price.save}>
              {sending ? 'Enregistrement…' : 'Enregistrer le prix'}
            </Button>
          </SheetButtons>
        ) : (
          <LineFooter
            total={<Num>{formatAriary(edit.total)}</Num>}
            canConfirm={edit.canConfirm}
            onRemove={() => leaveUnless(entry.removeLine(line.id!))}
            onCancel={close}
            onConfirm={confirm}
          />
        )
      }
    >
      <LineForm onEnter={confirm}>
        <div className="subject">
          <p className="subject__name">
            <Name>{product?.name || line.designation || '—'}</Name>
          </p>
          <p className="subject__line">
            <SheetSubtitle
              parts={[
                colis && (
                  <span key="package">
                    <Name>{colis.label}</Name> <Num>{`×${colis.unitsPerPackage}`}</Num>
                  </span>
                ),
                family && <span key="family">{family}</span>,
              ]}
            />
          </p>
        </div>
        {standing?.text && (
          <Note tone={standing.state === 'gardee' ? 'warning' : 'error'} role="alert" text={standing.text} />
        )}
        {received > 0 && (
          <Note
            text={`Déjà reçu : ${formatNombre(received, 2)}. Cette ligne ne se retire pas, et sa quantité ne descend pas sous le reçu.`}
          />
        )}
        <Packages
          catalog={catalog}
          product={product}
          packagings={catalog.get(productIdOf(line))?.packagings ?? []}
          selected={packaging?.id ?? (isRepacked ? null : line.supplierPackagingId || null)}
          kept={keptPackageText(standing, isCatalogRead)}
          disabled={isPricing}
          onChoose={setChosen}
        />
        <QuantityStepper
          label="Quantité"
          value={quantity}
          onChange={type}
          lowest={1}
          large
          shortcuts={QUANTITY_SHORTCUTS}
          units={colis ? Number(quantity) * colis.unitsPerPackage : undefined}
          disabled={isPricing}
          autoFocus={sheet.focusQuantity}
        />
        <MinimumPurchaseNotice quantity={quantity} packaging={packaging} disabled={isPricing} onQuantity={type} />
        {edit.isBelowReceived && <Note tone="error" text={belowReceivedText(received)} />}
        <PurchasePriceBlock choice={edit} canEdit={sheet.canEditPrice}>
          {sheet.canEditPrice && (
            <LinePrice entry={entry} price={price} line={line} standing={standing} isRepacked={isRepacked} />
          )}
        </PurchasePriceBlock>
        {refused?.lineId === line.id && <Note tone="error" text={refused?.text} />}
        {saved?.lineId === line.id && <PriceSavedNotice text={saved!.text} onClose={price.dismissSaved} />}
      </LineForm>
    </BottomSheet>
  );
}

/** Why the line keeps its package, whatever else is sold. */
function keptPackageText(standing: LineStanding | undefined, isCatalogRead: boolean): string | undefined {
  if (standing?.frozen) return frozenPackagingText(standing.frozen);
  return isCatalogRead
    ? undefined
    : 'Catalogue du fournisseur illisible : le colis de cette ligne ne change pas ici (seule la quantité change). Touchez « Recharger » sur le bon.';
}

interface PackagesProps {
  catalog: SupplierCatalog;
  product: Product | undefined;
  packagings: readonly CatalogPackaging[];
  selected: string | null;
  kept: string | undefined;
  disabled: boolean;
  onChoose: (packaging: CatalogPackaging | null) => void;
}

function Packages({ catalog, product, packagings, selected, kept, disabled, onChoose }: PackagesProps) {
  if (!kept && packagings.length === 0) return null;
  const reason = kept ?? (product ? undefined : MSG_FICHE_ARTICLE_ILLISIBLE);
  return (
    <section>
      <h3 className="field__label">Conditionnement</h3>
      {reason && <p className="field__help">{reason}</p>}
      {!reason && product && (
        <PackageChips
          packages={packageChoices(catalog, product, packagings)}
          selected={selected}
          unitPrice={linePriceOf(catalog, product, null).unitPrice}
          disabled={disabled}
          onChoose={(id) => onChoose(packagings.find((one) => one.id === id) ?? null)}
        />
      )}
    </section>
  );
}
