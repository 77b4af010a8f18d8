import { memo, useCallback, useMemo, useState } from 'react';
import { Chip } from '../../kit/Chip';
import { EmptyState } from '../../kit/EmptyState';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { SearchField } from '../../kit/fields/SearchField';
import { formatAriary } from '../../kit/formats';
import { LongList } from '../../kit/lists/LongList';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { useRead } from '../../kit/reads/useRead';
import { PickerField, PickerSheet } from '../../kit/sheets/PickerSheet';
import { useWarehouse } from '../../kit/warehouses';
import type { PackagingAggregate } from '../../slips/slipCalculations';
import {
  type PackagingQuantities,
  type PackagingReturnItem,
  packagingItems,
  packagingReturn,
  packagingTotal,
  readCatalogue,
} from './packagingReturn';
import { ReturnFrame, ReturnRow, type ReturnSheetProps, useReturnSend } from './ReturnFrame';

interface PackagingReturnSheetProps extends ReturnSheetProps {
  /** The packaging of the slip. */
  aggregates: readonly PackagingAggregate[];
}

const EMPTY = { bottles: [], crates: [] };

/** Takes back bottles and crates, also more than the slip holds, and such as were never sold on it. */
export function PackagingReturnSheet({ aggregates, ...sheet }: PackagingReturnSheetProps) {
  const { slip } = sheet;
  const sending = useReturnSend('retour-emballages', sheet);
  const { data: catalogue = EMPTY, loading } = useRead({ of: 'packaging', read: readCatalogue });
  const items = useMemo(() => packagingItems(catalogue, aggregates), [catalogue, aggregates]);
  const { quantities, enter, search, setSearch } = useTypedPackaging(slip.updatedAt);
  const { warehouseId: active, allWarehouses } = useWarehouse();
  const [warehouseId, setWarehouseId] = useState(() => String(slip.documents[0]?.warehouseId || active || ''));
  const [isChoosing, setChoosing] = useState(false);

  const query = search.trim().toLowerCase();
  const shown = items.filter(({ designation }) => designation.toLowerCase().includes(query));
  const { units, amount } = packagingTotal(items, quantities);
  return (
    <ReturnFrame
      title="Retour d'emballages"
      sheet={sheet}
      sending={sending}
      total={!loading && shown.length > 0 ? { label: `Avoir consigne · ${units}u`, amount } : undefined}
      canSend={units > 0 && warehouseId !== ''}
      onSend={() => sending.send(packagingReturn(items, quantities, warehouseId))}
    >
      <PickerField
        label="Entrepôt de retour"
        leadingIcon="warehouse"
        placeholder="Sélectionner un entrepôt"
        displayValue={allWarehouses.find(({ id }) => String(id) === warehouseId)?.name}
        error={warehouseId === ''}
        onClick={() => setChoosing(true)}
      />
      <SearchField value={search} onChange={setSearch} placeholder="Rechercher un emballage…" />
      {loading ? (
        <Note icon="waiting" text="Chargement du catalogue…" />
      ) : shown.length > 0 ? (
        <div className="list">
          <LongList items={shown} heightPx={136}>
            {(item) => <ItemRow key={item.key} item={item} quantity={quantities[item.key] ?? 0} onEnter={enter} />}
          </LongList>
        </div>
      ) : query ? (
        <EmptyState icon="search" title="Aucun résultat" message="Essayez un autre terme." />
      ) : (
        <EmptyState icon="packaging" title="Catalogue vide" message="Aucune bouteille ou casier consigné configuré." />
      )}
      {isChoosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title="Entrepôt de retour"
          options={allWarehouses.map(({ id, name }) => ({ value: String(id), label: name, icon: 'warehouse' }))}
          value={warehouseId}
          onChange={setWarehouseId}
        />
      )}
    </ReturnFrame>
  );
}

/** What is typed belongs to the slip as it was: when others have changed it, one starts anew. */
function useTypedPackaging(slipState: string | null | undefined) {
  const [typed, setTyped] = useState({ slipState, quantities: {} as PackagingQuantities, search: '' });
  if (typed.slipState !== slipState) setTyped({ slipState, quantities: {}, search: '' });
  const enter = useCallback((key: string, quantity: number) => {
    setTyped((before) => {
      const { [key]: _, ...others } = before.quantities;
      return { ...before, quantities: quantity > 0 ? { ...others, [key]: quantity } : others };
    });
  }, []);
  const setSearch = (search: string) => setTyped((before) => ({ ...before, search }));
  return { ...typed, enter, setSearch };
}

interface ItemRowProps {
  item: PackagingReturnItem;
  quantity: number;
  onEnter: (key: string, quantity: number) => void;
}

/** A typed digit draws its own row again, not the whole catalogue. */
const ItemRow = memo(function ItemRow({ item, quantity, onEnter }: ItemRowProps) {
  const { key, type, designation, unitPrice, fromInvoice, remaining, delivered } = item;
  const excess = quantity - remaining;
  return (
    <ReturnRow
      name={<Name>{designation}</Name>}
      isChosen={quantity > 0}
      credit={quantity * unitPrice}
      detail={
        <>
          {type === 'bottle' ? 'Bouteille' : 'Casier'}
          {unitPrice > 0 && (
            <>
              {' · '}
              <Num>{formatAriary(unitPrice)}/u</Num>
            </>
          )}
          {fromInvoice ? (
            <span className={remaining > 0 ? 'is-warning' : 'is-off'}>{` · Reste ${remaining}/${delivered}`}</span>
          ) : (
            ' · Hors facture'
          )}
        </>
      }
      controls={
        <>
          <QuantityStepper
            value={quantity || ''}
            all={fromInvoice && remaining > 0 ? remaining : undefined}
            onChange={(typed) => onEnter(key, Number(typed))}
          />
          {!fromInvoice && <Chip tone="warning">SURPLUS</Chip>}
        </>
      }
    >
      {fromInvoice && excess > 0 && quantity > 0 && (
        <p className="field__help">{`ⓘ Dépassement ${excess} (= surplus consigne)`}</p>
      )}
    </ReturnRow>
  );
});
