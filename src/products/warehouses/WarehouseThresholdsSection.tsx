import { useState } from 'react';
import { IconButton } from '../../kit/Button';
import { Icon } from '../../kit/icons';
import { RecordRow } from '../../kit/lists/RecordRow';
import { Note } from '../../kit/Note';
import { Name } from '../../kit/Num';
import { queryCollection, readHealth } from '../../kit/reads/reads';
import { isFalse } from '../../kit/reads/recordValues';
import { useRead } from '../../kit/reads/useRead';
import type { Warehouse } from '../../kit/warehouses';
import { formatQuantity } from '../amounts';
import { etatRepriseAchats } from '../colisAchatParDefaut';
import { ProductFormSection, SectionRead } from '../form/ProductFormSection';
import type { ProductWarehouse, WarehouseStockRow } from '../productRecord';
import { readList } from '../readList';
import { MSG_OLD_PURCHASES, WarehouseConfigSheet } from './WarehouseConfigSheet';
import { type WarehouseStock, warehouseStock, warehouseTags } from './warehouseLevels';

/** In each warehouse of the business: how much there is, how much there should be, and whether it is bought and sold. */
export function WarehouseThresholdsSection({ productId }: { productId: string }) {
  const read = useRead({ of: productId, read: () => readWarehouseSettings(productId), failure: 'Lecture impossible' });
  const [configured, setConfigured] = useState<PlaceSettings>();
  return (
    <ProductFormSection
      title="Entrepôts & seuils"
      count={read.error === null ? read.data?.places.length : undefined}
      productId={productId}
    >
      <SectionRead read={read} failed="Entrepôts et seuils illisibles">
        {({ places, serveurAncien }) =>
          places.length === 0 ? (
            <p className="is-muted">Aucun entrepôt configuré.</p>
          ) : (
            <>
              {serveurAncien && <Note tone="warning" text={MSG_OLD_PURCHASES} />}
              <ul>
                {places.map((place) => (
                  <WarehouseRow
                    key={place.warehouse.id}
                    place={place}
                    serveurAncien={serveurAncien}
                    onEdit={() => setConfigured(place)}
                  />
                ))}
              </ul>
            </>
          )
        }
      </SectionRead>
      {configured && (
        <WarehouseConfigSheet
          productId={productId}
          warehouse={configured.warehouse}
          existingStock={configured.stock}
          existingAssign={configured.switches}
          serveurAncien={read.data?.serveurAncien === true}
          onSaved={read.refresh}
          onDoubt={read.refresh}
          onClose={() => setConfigured(undefined)}
        />
      )}
    </ProductFormSection>
  );
}

interface PlaceSettings {
  warehouse: Warehouse;
  /** Of several rows the first counts. */
  stock: WarehouseStockRow | undefined;
  switches: ProductWarehouse | undefined;
}

async function readWarehouseSettings(productId: string) {
  const [warehouses, stocks, switches, health] = await Promise.all([
    readList<Warehouse>('/warehouses'),
    queryCollection<WarehouseStockRow>('warehouse_stock', { where: { itemId: productId, itemType: 'product' } }),
    queryCollection<ProductWarehouse>('product_warehouses', { where: { productId } }),
    readHealth(),
  ]);
  const places = warehouses
    .filter(({ isActive }) => !isFalse(isActive))
    .map((warehouse): PlaceSettings => {
      const isHere = (row: { warehouseId: string }) => String(row.warehouseId) === String(warehouse.id);
      return {
        warehouse,
        stock: stocks.find((row) => isHere(row) && row.itemId === productId && row.itemType === 'product'),
        switches: switches.find((row) => isHere(row) && row.productId === productId && !row.deletedAt),
      };
    });
  return { places, serveurAncien: etatRepriseAchats(health) === 'serveur_ancien' };
}

const LEVELS: Record<WarehouseStock['level'], string> = {
  out: 'is-danger',
  low: 'is-warning',
  high: 'is-info',
  ok: 'is-success',
};

interface WarehouseRowProps {
  place: PlaceSettings;
  serveurAncien: boolean;
  onEdit: () => void;
}

function WarehouseRow({ place: { warehouse, stock, switches }, serveurAncien, onEdit }: WarehouseRowProps) {
  const { quantity, minimum, maximum, level } = warehouseStock(stock);
  const tags = warehouseTags(switches, warehouse, serveurAncien);
  return (
    <RecordRow
      start={
        <span className="tile tile--small">
          <Icon name="warehouse" size={16} className={LEVELS[level]} />
        </span>
      }
      title={<Name>{warehouse.name}</Name>}
      facts={[
        <>
          Stock <b className={LEVELS[level]}>{formatQuantity(quantity)}</b>
        </>,
        `Min ${formatQuantity(minimum)}`,
        `Max ${formatQuantity(maximum)}`,
        ...tags,
      ]}
    >
      <IconButton icon="edit" label="Modifier" onClick={onEdit} />
    </RecordRow>
  );
}
