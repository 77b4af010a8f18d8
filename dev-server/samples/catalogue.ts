/** What the sample documents are made of. Deposits are those of the bottles and crates. */

export const BOTTLES = [
  { id: 'B1', designation: 'Bouteille 65 cl', packagingType: 'consigned', unitPrice: 700, stock: 480 },
  { id: 'B2', designation: 'Bouteille 33 cl', packagingType: 'consigned', unitPrice: 500, stock: 4 },
  { id: 'B3', designation: 'Bouteille plastique 1 L', packagingType: 'disposable', unitPrice: 0, stock: 900 },
];

export const CRATES = [
  { id: 'K1', designation: 'Casier 12', capacity: 12, packagingType: 'consigned', unitPrice: 8_000, stock: 35 },
  { id: 'K2', designation: 'Casier 24', capacity: 24, packagingType: 'consigned', unitPrice: 10_000, stock: 60 },
];

const PRODUCT = { category: 'boissons', currency: 'MGA', vatRate: 20, baseUnit: 'bouteille', isArchived: false };

export const PRODUCTS = [
  { ...PRODUCT, id: 'P1', name: 'Limonade Ranomamy', bottleId: 'B1', salePrice: 1_000, actualStock: 640 },
  // Sold in small bottles today; older invoices hold the large one.
  { ...PRODUCT, id: 'P2', name: 'Cidre Manjavolo', bottleId: 'B2', salePrice: 1_250, actualStock: 210 },
  { ...PRODUCT, id: 'P3', name: 'Sirop Voasary', bottleId: 'B3', salePrice: 4_500, actualStock: 95 },
  {
    ...PRODUCT,
    id: 'P4',
    name: 'Eau Tsiorano',
    bottleId: 'B3',
    salePrice: 800,
    actualStock: 0,
    deletedAt: '2024-05-02T08:00:00.000Z',
  },
];

export const PACKAGINGS = [
  { id: 'PP1', productId: 'P1', label: 'Casier de 12', unitsPerPackage: 12, salePrice: 12_000, isDefaultSale: true },
  { id: 'PP2', productId: 'P2', label: 'Casier de 24', unitsPerPackage: 24, salePrice: 30_000, isDefaultSale: true },
];

/** Not in their order, one value as note and as coin, one no longer used and one deleted. */
export const DENOMINATIONS = [
  ...[500, 20_000, 10_000, 5_000, 2_000, 1_000, 200, 100, 50].map((value) => ({
    id: `coupure-${value}`,
    value,
    label: `${value.toLocaleString('fr-FR')} Ar`,
    isActive: true,
  })),
  { id: 'piece-500', value: 500, label: '500 Ar (pièce)', isActive: true },
  { id: 'coupure-25000', value: 25_000, label: '25 000 Ar', isActive: false },
  { id: 'coupure-20', value: 20, label: '20 Ar', isActive: true, deletedAt: '2024-05-02T08:00:00.000Z' },
];
