import { useState } from 'react';
import { useParams } from 'react-router';
import { IconButton } from '../kit/Button';
import { toNumber } from '../kit/cents';
import { DetailSection, InfoRow } from '../kit/DetailSection';
import { formatAriary } from '../kit/formats';
import { useGo } from '../kit/go';
import { Icon } from '../kit/icons';
import { Name, Num } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { BandeauReessayer } from '../kit/reads/BandeauReessayer';
import { ReadView } from '../kit/reads/ReadView';
import { queryCollection, recordOf, recordPath } from '../kit/reads/reads';
import { type Read, useRead } from '../kit/reads/useRead';
import { nomEntrepot, useWarehouse } from '../kit/warehouses';
import { apiRequest } from '../link/apiRequest';
import { IndicateurChargement } from '../shell/IndicateurChargement';
import { can } from '../shell/rights';
import { formatQuantity } from './amounts';
import { EditedItem } from './EditedItem';
import { ProductFamiliesNotice } from './ProductFamiliesNotice';
import type { Product, WarehouseStockRow } from './productRecord';
import { stockEntrepotCourant, stockTone } from './stockEntrepot';
import { useItemCommands } from './useItemCommands';
import { useProductFamilies } from './useProductFamilies';

/** One product: its price, and how much of it lies where. */
export function ProductDetail() {
  const { id = '' } = useParams();
  return <ProductPage key={id} id={id} />;
}

function ProductPage({ id }: { id: string }) {
  const read = useRead({ of: id, read: () => readProduct(id) });
  const stocks = useRead({
    of: id,
    read: () => queryCollection<WarehouseStockRow>('warehouse_stock', { where: { itemId: id, itemType: 'product' } }),
  });
  const refresh = () => {
    void stocks.refresh();
    return read.refresh();
  };
  const [isEditing, setEditing] = useState(false);
  const go = useGo();
  const { deletingId, remove } = useItemCommands({ onDeleted: () => go('/produits', { replace: true }) });
  const product = read.data;

  return (
    <main className="page">
      <PageHeader
        title="Produit"
        showBack
        variant="primary"
        rightAction={
          product && (
            <>
              {can('products:edit') && <IconButton icon="edit" label="Modifier" onClick={() => setEditing(true)} />}
              {can('products:delete') && (
                <IconButton
                  icon="delete"
                  label="Supprimer"
                  disabled={deletingId !== undefined}
                  onClick={() => remove('products', product)}
                />
              )}
            </>
          )
        }
      />
      <ReadView read={{ ...read, refresh }} missing="Produit introuvable" waiting={<IndicateurChargement />}>
        {(shown) => (
          <div className="scroll stack">
            <Identity product={shown} />
            <Stocks product={shown} stocks={stocks} onRetry={refresh} />
          </div>
        )}
      </ReadView>
      {product && isEditing && (
        <EditedItem
          kind="products"
          item={product}
          onSaved={(saved) => read.change((before) => ({ ...before, ...saved }))}
          onDoubt={() => void read.refresh()}
          onClose={() => setEditing(false)}
        />
      )}
    </main>
  );
}

const readProduct = async (id: string) => recordOf<Product>(await apiRequest(recordPath('products', id)));

function Identity({ product: { name, category, salePrice } }: { product: Product }) {
  const { error, rows, labelOf, reload } = useProductFamilies(Boolean(category));
  return (
    <>
      {category && <ProductFamiliesNotice error={error} hasRows={rows !== null} onRetry={reload} />}
      <section className="card hero">
        <div className="product__identity">
          <span className="tile tile--brand">
            <Icon name="products" />
          </span>
          <div>
            <h2 className="hero__name">
              <Name>{name}</Name>
            </h2>
            {category && (
              <p className="is-soft">
                <bdi>{labelOf(category)}</bdi>
              </p>
            )}
          </div>
        </div>
        <p className="hero__balance">
          <span className="caps">Prix unitaire</span>
          <Num className="hero__amount">{formatAriary(salePrice)}</Num>
        </p>
      </section>
    </>
  );
}

interface StocksProps {
  product: Product;
  stocks: Read<WarehouseStockRow[]>;
  onRetry: () => void;
}

function Stocks({ product, stocks, onRetry }: StocksProps) {
  const { warehouseId, currentWarehouseName } = useWarehouse();
  const isUnreadable = stocks.data === undefined || stocks.error !== null;
  const { courant, autres } = stockEntrepotCourant(stocks.data, warehouseId, isUnreadable);
  const { actualStock, forecastStock, purchasePrice, vatRate, barcode } = product;
  return (
    <>
      {stocks.error !== null && !stocks.reading && (
        <BandeauReessayer titre="Stock par entrepôt illisible" erreur={stocks.cause} onRetry={onRetry} />
      )}
      <section className="card card--row product__stock">
        <div>
          <span className="caps">Stock dans</span>
          <p>
            <Name>{currentWarehouseName}</Name>
          </p>
        </div>
        <p className="product__quantity">
          {stocks.loading ? <Icon name="waiting" /> : <Quantity>{courant}</Quantity>}
          <span className="action__sub">{product.baseUnit || 'unité(s)'}</span>
        </p>
      </section>
      <section className="card card--rows">
        <InfoRow label="Stock global réel" value={<Num>{formatQuantity(actualStock)}</Num>} />
        <InfoRow label="Stock prévisionnel" value={<Num>{formatQuantity(forecastStock)}</Num>} />
        {toNumber(purchasePrice) > 0 && (
          <InfoRow label="Prix d'achat" value={<Num>{formatAriary(purchasePrice)}</Num>} />
        )}
        {toNumber(vatRate) > 0 && <InfoRow label="TVA" value={<Num>{formatQuantity(vatRate)}%</Num>} />}
        {barcode && <InfoRow label="Code-barres" value={barcode} mono />}
      </section>
      <DetailSection title="Autres entrepôts">
        {autres.map(({ id, warehouseId: place, quantity }) => (
          <InfoRow
            key={id}
            label={<Name>{nomEntrepot(place)}</Name>}
            value={<Quantity>{toNumber(quantity)}</Quantity>}
          />
        ))}
      </DetailSection>
    </>
  );
}

/** Coloured by how urgent it is; "—" when it is not known. */
const Quantity = ({ children: quantity }: { children: number | null }) =>
  quantity === null ? (
    <Num className="is-muted">—</Num>
  ) : (
    <Num className={`is-${stockTone(quantity)}`}>{formatQuantity(quantity)}</Num>
  );
