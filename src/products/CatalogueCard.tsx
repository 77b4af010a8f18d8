import { memo, type RefObject } from 'react';
import { IconButton } from '../kit/Button';
import { COLORS } from '../kit/colors';
import { formatDateHeure } from '../kit/formats';
import { useEntrance } from '../kit/lists/entrance';
import { ListCard, type ListCardProps } from '../kit/lists/ListCard';
import { Name } from '../kit/Num';
import { formatPrice, formatQuantity } from './amounts';
import { type CatalogueItem, type Kind, nameOf } from './catalogueKinds';
import { stockTone } from './stockEntrepot';

export interface CatalogueCardProps {
  kind: Kind;
  item: CatalogueItem;
  /** In the active warehouse; nothing when it could not be read. */
  stock: number | undefined;
  /** The label of its family. */
  family: string;
  /** Its place in the list. */
  index: number;
  /** The page has just opened: its cards enter one after another. */
  isOpening: RefObject<boolean>;
  /** None for a user who may not. */
  onOpen?: (item: CatalogueItem) => void;
  onActions?: (item: CatalogueItem) => void;
}

/** One record of the catalogue. */
export const CatalogueCard = memo(function CatalogueCard({
  kind,
  item,
  stock,
  family,
  index,
  isOpening,
  onOpen,
  onActions,
}: CatalogueCardProps) {
  const animationDelay = useEntrance(isOpening, index);
  const name = nameOf(item);
  const content = kind === 'products' ? productContent(item, stock, family) : returnableContent(kind, item, stock);
  return (
    <ListCard
      title={name ? <Name>{name}</Name> : '—'}
      titleRight={onActions && <IconButton icon="other-actions" label="Actions" onClick={() => onActions(item)} />}
      animationDelay={animationDelay}
      onClick={onOpen && (() => onOpen(item))}
      onLongPress={onActions && (() => onActions(item))}
      {...content}
    />
  );
});

type CardContent = Pick<ListCardProps, 'breakdown' | 'reference' | 'dateTime' | 'statusColor'>;

function productContent(item: CatalogueItem, stock: number | undefined, family: string): CardContent {
  const tone = stock === undefined ? undefined : stockTone(stock);
  return {
    breakdown: [
      { label: 'Vente', value: formatPrice(item.salePrice) },
      {
        label: 'Stock',
        value: stock === undefined ? '—' : `${formatQuantity(stock)} ${item.baseUnit ?? ''}`.trimEnd(),
        color: tone && COLORS[tone],
        muted: tone === undefined,
      },
      { label: 'Catégorie', value: family ? <bdi>{family}</bdi> : 'Sans cat.', muted: !family },
    ],
    reference: item.code || item.id,
    dateTime: timeOf(item),
    statusColor: tone && tone !== 'success' ? COLORS[tone] : undefined,
  };
}

function returnableContent(kind: Kind, item: CatalogueItem, stock: number | undefined): CardContent {
  const isConsigned = item.packagingType === 'consigned';
  const consigned = kind === 'crates' ? 'Consigné' : 'Consignée';
  const facts = [item.capacity && `Capacité ${item.capacity}`, isConsigned ? consigned : 'Jetable', timeOf(item)];
  return {
    breakdown: [
      { label: 'Prix', value: formatPrice(item.unitPrice) },
      {
        label: 'Stock (entrepôt)',
        value: stock === undefined ? '—' : formatQuantity(stock),
        color: stock === undefined ? undefined : stock > 0 ? COLORS.success : COLORS.danger,
        muted: stock === undefined,
      },
      { label: 'Global (fiche)', value: formatQuantity(item.stock) },
    ],
    reference: item.abbreviation || item.id,
    dateTime: facts.filter(Boolean).join(' · '),
  };
}

function timeOf({ updatedAt, createdAt }: CatalogueItem): string | undefined {
  const time = updatedAt || createdAt;
  return time ? formatDateHeure(time) : undefined;
}
