import { useCallback, useEffect, useMemo, useState } from 'react';
import { type GuardedSend, useGuardedSend } from '../journal/useGuardedSend';
import { AddArticleButton } from '../kit/entry/AddArticleButton';
import { useGo } from '../kit/go';
import { Icon } from '../kit/icons';
import { Note, NoteButton } from '../kit/Note';
import { useScreenState } from '../kit/screenState';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { useLatest } from '../kit/useLatest';
import { useWarehouse } from '../kit/warehouses';
import { useProductFamilies } from '../products/useProductFamilies';
import { ArticleSearchSheet } from './ArticleSearchSheet';
import { AvisColis } from './AvisColis';
import { type CartTab, CartTabs } from './CartTabs';
import { ChoixClientSheet } from './ChoixClientSheet';
import { ClientSection } from './ClientSection';
import { msgColisIllisibles } from './colisDeVente';
import { LineEditor } from './lines/LineEditor';
import type { Catalogue } from './orderCatalogue';
import { createOrderEntry, type OrderEntry } from './orderEntry';
import { orderFigures } from './orderFigures';
import { readNotices } from './orderNotices';
import type { DocumentLine } from './orderRecord';
import { PiedBon } from './PiedBon';
import { createOrderSave } from './sending/orderSave';
import { MSG_REPONSE_PERDUE } from './sending/orderSaveTexts';
import './orders.css';

export interface OrderFormSheetProps {
  onClose: () => unknown;
  /** The order is recorded, for the customer who was chosen in it. Closing the sheet is up to its caller. */
  onSuccess: (orderId: string, clientName: string) => void;
  /** The customer on whose page the order is taken. */
  initialClient?: { id: string; name: string };
}

/** What lies over the order. */
type OpenSheet =
  /** `thenSearch`: the user came to add articles. They follow as soon as the order has a customer. */
  | { name: 'client'; thenSearch?: boolean }
  | { name: 'search' }
  | { name: 'line'; opened: DocumentLine; focusQuantite: boolean };

/** Takes a customer's order. */
export function OrderFormSheet({ onClose, onSuccess, initialClient }: OrderFormSheetProps) {
  const go = useGo();
  const guard = useGuardedSend(onClose);
  const { entry, saving } = useOrderEntry(guard, onSuccess, initialClient?.id);
  const entered = useScreenState(entry);
  const catalogue = useScreenState(entry.catalogue);
  const families = useProductFamilies();
  const [openedSheet, setSheet] = useState<OpenSheet>();
  const [tab, setTab] = useState<CartTab>('lines');

  const { client, cart, encours } = entered;
  // He is picked, or he is the one of the page and the catalogue was still being read.
  const sheet: OpenSheet | undefined =
    openedSheet?.name === 'client' && openedSheet.thenSearch && client ? { name: 'search' } : openedSheet;
  const figures = useMemo(
    () => orderFigures(catalogue, { client, cart, encours: encours.etat === 'ok' ? encours.data : null }),
    [catalogue, client, cart, encours],
  );
  const isEmpty = cart.length === 0;
  const { colis } = catalogue;

  const closeSheet = () => setSheet(undefined);
  const pickClient = () => setSheet({ name: 'client' });
  const editQuantity = useCallback(
    (opened: DocumentLine) => setSheet({ name: 'line', opened, focusQuantite: true }),
    [],
  );
  const editPackage = useCallback(
    (opened: DocumentLine) => setSheet({ name: 'line', opened, focusQuantite: false }),
    [],
  );
  const save = () => {
    const refusal = saving.refusal();
    if (refusal) guard.showAlert(refusal);
    else guard.send(saving.save, { timeoutText: MSG_REPONSE_PERDUE });
  };
  const recordedId = saving.orderIn(guard.alert);

  return (
    <>
      <BottomSheet
        onClose={guard.close}
        title="Nouveau bon de commande"
        initialHeightPct={95}
        alerteEntiere
        alerte={
          guard.alert && (
            <>
              <span>{guard.alert}</span>
              {recordedId && (
                <span className="note__actions">
                  <NoteButton
                    action={() => {
                      onClose();
                      go(`/livraisons/order-${recordedId}`);
                    }}
                  >
                    Ouvrir ce bon
                  </NoteButton>
                </span>
              )}
            </>
          )
        }
        footer={
          <PiedBon figures={figures} isEmpty={isEmpty} busy={guard.busy} canSave={!isEmpty && !!client} onSave={save} />
        }
      >
        {isEmpty && (
          <p className="field__help">
            Saisie sans impact sur le stock — la réservation est faite à la conversion en BL.
          </p>
        )}
        <CatalogueNotices entry={entry} catalogue={catalogue} />
        <ClientSection entry={entry} entered={entered} figures={figures} onPick={pickClient} />
        {colis.etat === 'erreur' && (
          <AvisColis
            message={msgColisIllisibles(colis.erreur)}
            onReessayer={() => void entry.catalogue.relireColisEtPrix(true)}
          />
        )}
        {catalogue.loading && (
          <p className="entry-waiting" role="status">
            <Icon name="waiting" size={16} />
            <span>Chargement du catalogue…</span>
          </p>
        )}
        <AddArticleButton
          onClick={() => setSheet(client ? { name: 'search' } : { name: 'client', thenSearch: true })}
        />
        <CartTabs
          tab={tab}
          onTab={setTab}
          entry={entry}
          cart={cart}
          hasClient={client !== null}
          packagings={catalogue.packagings}
          deposits={figures.deposits}
          onPickClient={pickClient}
          onEditQty={editQuantity}
          onEditColis={editPackage}
        />
      </BottomSheet>
      {sheet?.name === 'client' && (
        <ChoixClientSheet
          entry={entry}
          onClose={closeSheet}
          onPick={(picked) => {
            entry.choisirClient(picked);
            if (!sheet.thenSearch) closeSheet();
          }}
        />
      )}
      {sheet?.name === 'search' && (
        <ArticleSearchSheet
          entry={entry}
          families={families}
          onClose={() => {
            closeSheet();
            setTab('lines');
          }}
        />
      )}
      {sheet?.name === 'line' && <LineEditor entry={entry} {...sheet} onClose={closeSheet} />}
    </>
  );
}

/** One entry, for as long as the sheet is open. A send under way outlives it. */
function useOrderEntry(guard: GuardedSend, onSuccess: OrderFormSheetProps['onSuccess'], initialClientId?: string) {
  const { warehouseId } = useWarehouse();
  const succeed = useLatest(onSuccess);
  const [order] = useState(() => {
    const entry = createOrderEntry({ warehouseId, initialClientId, say: guard.showAlert });
    const saving = createOrderSave(entry, { say: guard.showAlert, onSuccess: (...order) => succeed.current(...order) });
    return { entry, saving };
  });
  useEffect(() => {
    const stops = [order.entry.open(), order.saving.open()];
    return () => {
      for (const stop of stops) stop();
    };
  }, [order]);
  return order;
}

/** What could not be read for the order. */
function CatalogueNotices({ entry, catalogue }: { entry: OrderEntry; catalogue: Catalogue }) {
  const { references, stock } = readNotices(catalogue);
  return (
    <>
      {catalogue.error !== null && (
        <Note tone="error" text={catalogue.error}>
          <NoteButton action={entry.reload}>Recharger</NoteButton>
        </Note>
      )}
      {stock && (
        <Note tone="warning" text={stock}>
          <NoteButton action={() => void entry.catalogue.chargerCatalogueBon()}>Recharger</NoteButton>
        </Note>
      )}
      {references && (
        <Note tone="error" text={references}>
          <NoteButton action={entry.reload}>Recharger</NoteButton>
        </Note>
      )}
    </>
  );
}
