import { useRef, useState } from 'react';
import { MSG_VERIFICATION_IMPOSSIBLE } from '../../journal/record';
import { useSheetWrite } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { DetailSection } from '../../kit/DetailSection';
import { formatNombre } from '../../kit/formats';
import { Icon } from '../../kit/icons';
import { Note, NoteButton } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { nettoyerMessage } from '../../kit/reads/erreurLecture';
import { type Read, useRead } from '../../kit/reads/useRead';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { PickerField, PickerSheet } from '../../kit/sheets/PickerSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import { useWarehouse, type Warehouse } from '../../kit/warehouses';
import { type DocumentLine, goodsOf, packagingOf } from '../../orders/orderRecord';
import { alreadyReceivedText } from '../orderState';
import { isCrate } from '../purchaseLines';
import type { PurchaseOrder } from '../purchaseOrder';
import { lineUnits, unitsPerPackageOf } from '../purchaseTotals';
import type { ReceptionAnswer } from '../supplierWrites';
import { readForReception, receiveOrder, warehouseInDoubt } from './receiveOrder';
import { destinationsOf, linesToCome } from './reception';
import './reception.css';

interface PurchaseReceptionSheetProps {
  order: PurchaseOrder;
  /** The goods are in. It may come long after the sheet was closed. */
  onSuccess: (answer: ReceptionAnswer) => unknown;
  onClose: (isReceived: boolean) => unknown;
  /** The sheet was closed after a press that did not end well: the order may be in the stock. */
  onDoubt: () => unknown;
}

/** Receives a whole order into a warehouse. */
export function PurchaseReceptionSheet({ order: given, onSuccess, onClose, onDoubt }: PurchaseReceptionSheetProps) {
  const answer = useRef<ReceptionAnswer>(undefined);
  const stored = useRead({ of: given.id, read: () => readForReception(given.id) });
  const { busy, alert, write, close } = useSheetWrite({
    failure: 'Erreur lors de la réception',
    onSuccess: () => onSuccess(answer.current!),
    onClose() {
      const isReceived = answer.current !== undefined;
      // The page does not know yet that others have received or deleted the order.
      if (!isReceived && stored.data !== undefined && !isWaiting(stored.data)) onDoubt();
      return onClose(isReceived);
    },
    onDoubt,
  });
  const order = stored.data ?? given;
  const canReceive = !stored.reading && stored.error === null && isWaiting(stored.data);

  const { allWarehouses } = useWarehouse();
  const { offered, proposed, notices } = destinationsOf(order, allWarehouses);
  const [chosenId, setChosenId] = useState<string>();
  const inDoubt = warehouseInDoubt(order.id);
  const wanted = chosenId ?? inDoubt;
  const warehouse = offered.find(({ id }) => id === wanted) ?? proposed;

  const confirm = () =>
    warehouse &&
    write(warehouse.id, async (press) => {
      const received = await receiveOrder(press, { order, warehouseId: warehouse.id, read: stored.refresh });
      if (received) answer.current = received;
      return Boolean(received);
    });

  return (
    <BottomSheet
      onClose={close}
      title={
        <>
          Réceptionner <Name>{order.number}</Name>
        </>
      }
      initialHeightPct={88}
      alerte={alert}
      alerteEntiere
      footer={
        <SheetButtons busy={busy} onCancel={close}>
          <Button look="accent" busy={busy} disabled={!canReceive || !warehouse} onClick={confirm}>
            {busy ? 'Réception en cours…' : 'Confirmer la réception'}
          </Button>
        </SheetButtons>
      }
    >
      <p className="is-soft">
        Confirmez la réception complète du bon de commande. Le stock sera incrémenté atomiquement et le BC passera au
        statut "Reçue".
      </p>
      <ReadState stored={stored} isInDoubt={inDoubt !== undefined} />
      <Destination
        offered={offered}
        notices={notices}
        value={warehouse?.id ?? ''}
        isDisabled={busy}
        onChange={setChosenId}
      />
      <ReceivedLines order={order} />
    </BottomSheet>
  );
}

const isWaiting = (order: PurchaseOrder | null | undefined): order is PurchaseOrder =>
  Boolean(order) && order?.status !== 'received';

/** Why the order cannot be received now. */
function ReadState({ stored, isInDoubt }: { stored: Read<PurchaseOrder | null>; isInDoubt: boolean }) {
  const { data, reading, error, refresh } = stored;
  if (reading) return <Note icon="waiting" text="Lecture du bon…" />;
  if (error !== null)
    return (
      <Note
        tone="error"
        text={
          isInDoubt
            ? MSG_VERIFICATION_IMPOSSIBLE
            : `Le bon n’a pas pu être relu (${nettoyerMessage(error)}). Rien n’a été reçu.`
        }
        button={<NoteButton action={refresh}>Réessayer</NoteButton>}
      />
    );
  if (!data) return <Note tone="error" text="Ce bon est introuvable ou a été supprimé : rien n’a été reçu." />;
  if (data.status !== 'received') return null;
  return <Note tone="info" text={alreadyReceivedText(data)} />;
}

interface DestinationProps extends Pick<ReturnType<typeof destinationsOf>, 'offered' | 'notices'> {
  value: string;
  isDisabled: boolean;
  onChange: (id: string) => void;
}

function Destination({ offered, notices, value, isDisabled, onChange }: DestinationProps) {
  const [isChoosing, setChoosing] = useState(false);
  /** Told where another one has the same name. */
  const codeOf = ({ id, name, code }: Warehouse) =>
    offered.some((other) => other.name === name && other.id !== id) ? code : undefined;
  const chosen = offered.find(({ id }) => id === value);
  return (
    <>
      <PickerField
        label="Entrepôt destinataire"
        leadingIcon="warehouse"
        displayValue={chosen && [chosen.name, codeOf(chosen)].filter(Boolean).join(' · ')}
        placeholder="Sélectionner un entrepôt"
        error={!value}
        disabled={isDisabled}
        onClick={() => setChoosing(true)}
      />
      {notices.map((notice) => (
        <Note key={notice} tone="info" text={notice} />
      ))}
      {isChoosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title="Entrepôt destinataire"
          options={offered.map((warehouse) => ({
            value: warehouse.id,
            label: warehouse.name,
            sublabel: codeOf(warehouse),
          }))}
          value={value}
          onChange={onChange}
        />
      )}
    </>
  );
}

/** Bottles come in with the rest, and are not listed. */
function ReceivedLines({ order }: { order: PurchaseOrder }) {
  const lines = linesToCome(order);
  const goods = goodsOf({ lines });
  const crates = packagingOf({ lines }).filter(isCrate);
  return (
    <>
      <DetailSection title={`Produits à réceptionner (${goods.length})`}>{goods.map(drawGoods)}</DetailSection>
      <DetailSection title={`Casiers (${crates.length})`}>{crates.map(drawCrate)}</DetailSection>
    </>
  );
}

function drawGoods(line: DocumentLine, index: number) {
  const { quantity, product, supplierPackagingLabel: label } = line;
  const size = unitsPerPackageOf(line);
  return (
    <div key={index} className="ledger">
      <div className="ledger__main">
        <p className="action__label">{product?.name ? <Name>{product.name}</Name> : '—'}</p>
        {size > 1 && (
          <p className="action__sub">
            <span dir="ltr">
              <Num>{formatNombre(quantity, 2)}</Num> {label ? <Name>{label}</Name> : 'colis'} <Num>{`× ${size}`}</Num>
            </span>
          </p>
        )}
      </div>
      <p className="received">
        <Num className="received__count">{formatNombre(lineUnits(line), 2)}</Num>
        <span className="action__sub">unités</span>
      </p>
    </div>
  );
}

const drawCrate = ({ quantity, crate, designation }: DocumentLine, index: number) => {
  const name = crate?.designation || designation;
  return (
    <div key={index} className="ledger">
      <Icon name="crate" className="is-muted" />
      <p className="ledger__main action__label">{name ? <Name>{name}</Name> : 'Casier'}</p>
      <Num className="received__count">{formatNombre(quantity, 2)}</Num>
    </div>
  );
};
