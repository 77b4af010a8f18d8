/** The three kinds of the catalogue, as its pages name them and let their users change them. */
import type { IconName } from '../kit/icons';
import type { Crate, Product, WarehouseStockRow } from './productRecord';

/** The name of a kind's tab, and of its collection. */
export type Kind = 'products' | 'crates' | 'bottles';

/** A record of any kind: what another kind has is missing. */
export type CatalogueItem = Product & Crate;

interface KindTexts {
  itemType: WarehouseStockRow['itemType'];
  icon: IconName;
  label: string;
  searchFor: string;
  count: (n: number) => string;
  nothing: string;
  add: string;
  edit: string;
  restore: string;
  archive: string;
  rights: { create: string; edit: string; delete: string };
}

const CRATE_RIGHT = 'products:manage_crates';
const BOTTLE_RIGHT = 'products:manage_bottles';

export const KINDS: Record<Kind, KindTexts> = {
  products: {
    itemType: 'product',
    icon: 'products',
    label: 'Produits',
    searchFor: 'Nom, catégorie, code, ID…',
    count: (n) => (n > 1 ? `${n} produits` : `${n} produit`),
    nothing: 'Aucun produit',
    add: 'Nouveau produit',
    edit: 'Modifier le produit',
    restore: 'Restaurer le produit',
    archive: 'Archiver le produit',
    rights: { create: 'products:create', edit: 'products:edit', delete: 'products:delete' },
  },
  crates: {
    itemType: 'crate',
    icon: 'crate',
    label: 'Casiers',
    searchFor: 'Désignation, abréviation, ID…',
    count: (n) => (n > 1 ? `${n} casiers` : `${n} casier`),
    nothing: 'Aucun casier',
    add: 'Nouveau casier',
    edit: 'Modifier le casier',
    restore: 'Restaurer le casier',
    archive: 'Archiver le casier',
    rights: { create: CRATE_RIGHT, edit: CRATE_RIGHT, delete: CRATE_RIGHT },
  },
  bottles: {
    itemType: 'bottle',
    icon: 'packaging',
    label: 'Bouteilles',
    searchFor: 'Désignation, ID…',
    count: (n) => (n > 1 ? `${n} bouteilles` : `${n} bouteille`),
    nothing: 'Aucune bouteille',
    add: 'Nouvelle bouteille',
    edit: 'Modifier la bouteille',
    restore: 'Restaurer la bouteille',
    archive: 'Archiver la bouteille',
    rights: { create: BOTTLE_RIGHT, edit: BOTTLE_RIGHT, delete: BOTTLE_RIGHT },
  },
};

export const nameOf = ({ name, designation }: CatalogueItem): string => name || designation || '';
