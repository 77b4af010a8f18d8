import { useCallback, useEffect, useState } from 'react';
import { BandeauAvis } from '../../kit/BandeauAvis';
import { vibrate } from '../../kit/gestures';
import { TabBar } from '../../kit/lists/TabBar';
import { DocumentLockBlocker } from '../../kit/locks/DocumentLockBlocker';
import { Name } from '../../kit/Num';
import { useScreenState } from '../../kit/screenState';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetHead } from '../../kit/sheets/SheetHead';
import type { DocumentLine } from '../../orders/orderRecord';
import { useProductFamilies } from '../../products/useProductFamilies';
import { usePermissions } from '../../shell/rights';
import { lineProductOf } from '../order-lines/orderLines';
import { PackagingLinesTab, PurchaseLines } from '../order-lines/PurchaseLines';
import { type TransportFee, transportCounts, transportOf } from '../order-lines/transportFee';
import { orderLockTitle } from '../orderState';
import { orderDisplayNumber, type PurchaseOrder } from '../purchaseOrder';
import type { Supplier } from '../supplierRecord';
import { DestinationWarehouseSheet } from './DestinationWarehouseSheet';
import { PriceSavedNotice } from './PriceSavedNotice';
import { PurchaseArticleSearch } from './PurchaseArticleSearch';
import { PurchaseLineSheet } from './PurchaseLineSheet';
import { PurchaseOrderFields } from './PurchaseOrderFields';
import { PurchaseOrderFooter } from './PurchaseOrderFooter';
import { formNotices } from './purchaseNotices';
import { displayCurrency } from './purchasePress';
import { SheetSubtitle } from './SheetSubtitle';
import { TransportFeeSheet } from './TransportFeeSheet';
import { usePurchaseForm } from './usePurchaseForm';

interface PurchaseOrderFormSheetProps {
  supplier: Pick<Supplier, 'id' | 'name'>;
  /** The order to change, as the page has it; none for a new one. */
  initialOrder?: PurchaseOrder;
  /** What a new order begins with. */
  initialLines?: readonly DocumentLine[];
  initialWarehouseId?: string | null;
  /** `mayHaveChanged`: what the page shows of the orders may be past. */
  onClose: (mayHaveChanged: boolean) => void;
  /** The order is recorded. It may come long after the form was closed, while another one is open. */
  onSuccess: (order: PurchaseOrder) => void;
}

/** Takes an order to a supplier, or changes one that is still open. */
export function PurchaseOrderFormSheet({
  supplier,
  initialOrder: order,
  onClose,
  onSuccess,
  ...begun
}: PurchaseOrderFormSheetProps) {
  const opened = { supplier, order, lines: begun.initialLines, warehouseId: begun.initialWarehouseId };
  const form = usePurchaseForm(opened, { onClose, onSuccess });
  const { edited } = form.entry;
  return (
    <DocumentLockBlocker
      docType="purchaseOrder"
      docId={order?.id}
      title={order && orderLockTitle(order)}
      // A send in doubt may be what has changed it.
      relire={async () => !form.press.sends.isInDoubt() && edited !== undefined && edited.hasChanged()}
      onBlocked={form.leave}
    >
      <FormContent {...form} />
    </DocumentLockBlocker>
  );
}

/** What lies over the form. */
type OpenSheet =
  /** `thenSearch`: the user came to add articles. They follow as soon as the order has a warehouse. */
  | { name: 'warehouse'; thenSearch?: boolean }
  | { name: 'transport' | 'search' }
  | { name: 'line'; id: string; focusQuantity: boolean };

function FormContent({ entry, press, price, ...form }: ReturnType<typeof usePurchaseForm>) {
  const view = useScreenState(entry.view);
  const { saved } = useScreenState(price);
  const families = useProductFamilies();
  const { can } = usePermissions();
  const canEditPrice = can('purchases:edit_purchase_price');
  const [sheet, setSheet] = useState<OpenSheet>();
  const [tab, setTab] = useState<'lines' | 'packaging'>('lines');
  const [showsNotices, setShowsNotices] = useState(false);
  useEffect(() => entry.open(), [entry]);

  const { entered, lists, stored, figures, plan, standings } = view;
  const { lines, warehouseId } = entered;
  const { supplier } = entry.opened;
  const isRereading = stored?.etat === 'lecture';
  const isLocked = form.isSending || (stored !== undefined && stored.etat !== 'ok');
  const opensLine = sheet?.name === 'line' ? lines.find(({ id }) => id === sheet.id) : undefined;
  const notices = formNotices({
    references: lists,
    figures,
    plan,
    standings,
    stored,
    setAside: entered.setAside,
    tellsClosedLines: press.isAboutClosedLines(form.alert),
    reload: form.reload,
    rereadOrder: () => void entry.edited?.load(),
  });

  const closeSheet = () => setSheet(undefined);
  const { say } = form;
  const changeQuantity = useCallback(
    (id: string, quantity: number) => say(entry.changeQuantity(id, quantity)),
    [entry, say],
  );
  const removeLine = useCallback((id: string) => say(entry.removeLine(id)), [entry, say]);
  const editLine = useCallback(
    (id: string, focusQuantity: boolean) => {
      price.show(id);
      setSheet({ name: 'line', id, focusQuantity });
    },
    [price],
  );

  return (
    <>
      <BottomSheet
        onClose={form.close}
        title={
          <SheetHead onClose={form.close}>
            {form.isNew ? (
              'Nouveau bon de commande'
            ) : (
              <>
                Modifier <Name>{orderDisplayNumber(stored!.order)}</Name>
              </>
            )}
            <span className="sheet-head__sub">
              <SheetSubtitle
                parts={[
                  <Name key="supplier">{supplier.name}</Name>,
                  <Name key="currency">{stored?.order.currency || displayCurrency()}</Name>,
                ]}
              />
            </span>
          </SheetHead>
        }
        initialHeightPct={95}
        alerteEntiere
        alerte={form.alert}
        footer={
          <>
            {saved && !form.alert && notices.length === 0 && !opensLine && (
              <PriceSavedNotice text={saved.text} onClose={price.dismissSaved} />
            )}
            <PurchaseOrderFooter
              lines={lines}
              figures={figures}
              showsTotals={lines.length + figures.deposits.length > 0 && !(form.alert && notices.length > 0)}
              label={saveLabel(form.isNew, form.busy, isRereading)}
              busy={form.busy || isRereading}
              disabled={
                !form.online ||
                lines.length + figures.deposits.length === 0 ||
                (!warehouseId && !plan.isWarehouseOptional)
              }
              onSave={form.save}
            />
          </>
        }
      >
        <BandeauAvis avis={notices} deplies={showsNotices} onBasculer={() => setShowsNotices(!showsNotices)} />
        <PurchaseOrderFields
          entry={entry}
          disabled={isLocked}
          onWarehouse={() => setSheet({ name: 'warehouse' })}
          onTransport={() => setSheet({ name: 'transport' })}
          onArticle={() => setSheet(warehouseId ? { name: 'search' } : { name: 'warehouse', thenSearch: true })}
        />
        <div>
          <TabBar
            label="Contenu du bon"
            value={tab}
            onChange={setTab}
            options={[
              { value: 'lines', label: `Articles saisis (${lines.length})` },
              { value: 'packaging', label: `Emballages (${figures.deposits.length})` },
            ]}
          />
          {tab === 'lines' ? (
            <fieldset disabled={isLocked}>
              <PurchaseLines
                lines={lines}
                catalog={lists.catalog}
                standings={standings}
                supplier={supplier.name}
                onQuantity={changeQuantity}
                onEdit={editLine}
                onRemove={removeLine}
              />
            </fieldset>
          ) : (
            <PackagingLinesTab deposits={figures.deposits} />
          )}
        </div>
      </BottomSheet>
      {sheet?.name === 'warehouse' && (
        <DestinationWarehouseSheet
          plan={plan.warehouses}
          value={warehouseId}
          isNew={form.isNew}
          reading={lists.warehouses === null && lists.warehousesError === null}
          error={lists.warehouses?.length ? null : lists.warehousesError}
          onReload={form.reload}
          onChoose={(id) => {
            vibrate(8);
            entry.chooseWarehouse(id);
            setSheet(sheet.thenSearch ? { name: 'search' } : undefined);
          }}
          onClose={closeSheet}
        />
      )}
      {sheet?.name === 'transport' && (
        <TransportFeeSheet
          fee={figures.transport}
          counts={transportCounts(lines)}
          kept={stored && keptFee(stored.order)}
          onChange={entry.setTransport}
          onClose={closeSheet}
        />
      )}
      {sheet?.name === 'search' && (
        <PurchaseArticleSearch
          entry={entry}
          families={families}
          canEditPrice={canEditPrice}
          onReload={form.reload}
          onClose={() => {
            closeSheet();
            setTab('lines');
          }}
        />
      )}
      {sheet?.name === 'line' && opensLine && (
        <PurchaseLineSheet
          key={sheet.id}
          entry={entry}
          price={price}
          line={opensLine}
          standing={standings.get(sheet.id)}
          family={families.labelOf(lineProductOf(opensLine, lists.products)?.category)}
          focusQuantity={sheet.focusQuantity}
          canEditPrice={canEditPrice}
          onClose={() => {
            price.show(undefined);
            closeSheet();
          }}
        />
      )}
    </>
  );
}

function saveLabel(isNew: boolean, isSaving: boolean, isRereading: boolean): string {
  if (isRereading) return 'Relecture du bon…';
  if (isNew) return isSaving ? 'Création…' : 'Créer le BC';
  return isSaving ? 'Enregistrement…' : 'Enregistrer';
}

/** An amount that was stored without its mode. */
function keptFee(order: PurchaseOrder): TransportFee | undefined {
  const fee = transportOf(order);
  return fee.mode === 'none' && fee.total > 0 ? fee : undefined;
}
