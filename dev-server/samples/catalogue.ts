/* What the sample documents are made of. Deposits are those of the bottles and crates. */

export const BOTTLES = [
  { id: 'B1', designation: 'Bouteille 65 cl', packagingType: 'consigned', unitPrice: 700, stock: 480 },
  { id: 'B2', designation: 'Bouteille 33 cl', packagingType: 'consigned', unitPrice: 500, stock: 4 },
  { id: 'B3', designation: 'Bouteille plastique 1 L', packagingType: 'disposable', unitPrice: 0, stock: 900 },
];

export const CRATES = [
  { id: 'K1', designation: 'Casier 12', capacity: 12, packagingType: 'consigned', unitPrice: 8_000, stock: 35 },
  { id: 'K2', designation: 'Casier 24', capacity: 24, packagingType: 'consigned', unitPrice: 10_000, stock: 60 },
  { id: 'K3', designation: 'Cageot carton', capacity: 6, packagingType: 'disposable', unitPrice: 400, stock: 25 },
  {
    id: 'K4',
    designation: 'Casier 20',
    capacity: 20,
    packagingType: 'consigned',
    unitPrice: 7_500,
    stock: 0,
    deletedAt: '2024-05-02T08:00:00.000Z',
  },
  // From before crates had a capacity.
  {
    id: 'K5',
    designation: 'Casier bois',
    packagingType: 'disposable',
    unitPrice: 0,
    weight: 0,
    stock: 0,
    isArchived: true,
  },
];

/** "Ice" is missing: P7 has a family that nobody knows any more. */
export const FAMILIES = [
  { id: 'F1', value: 'Lemonade', labelFr: 'Limonade' },
  { id: 'F2', value: 'Cider', labelFr: 'Cidre' },
  { id: 'F3', value: 'Syrup', labelFr: 'Sirop' },
  { id: 'F4', value: 'Mineral Water', labelFr: 'Eau minérale' },
  { id: 'F5', value: 'Wine', labelFr: 'Vin' },
  { id: 'F6', value: 'Beer', labelFr: 'Bière' },
  { id: 'F7', value: 'Tonic Water', labelFr: 'Tonic', deletedAt: '2024-05-02T08:00:00.000Z' },
];

const PRODUCT = { currency: 'MGA', vatRate: 20, baseUnit: 'bouteille', isArchived: false };

export const PRODUCTS = [
  {
    ...PRODUCT,
    id: 'P1',
    name: 'Limonade Ranomamy',
    category: 'Lemonade',
    searchCode: 'LIM65',
    code: 'LR65',
    supplier: 'Brasserie Lalandrano',
    bottleId: 'B1',
    saleCrateId: 'K1',
    purchaseCrateId: 'K2',
    purchasePrice: 640,
    salePrice: 1_000,
    actualStock: 640,
  },
  // Sold in small bottles today; older invoices hold the large one.
  {
    ...PRODUCT,
    id: 'P2',
    name: 'Cidre Manjavolo',
    category: 'Cider',
    bottleId: 'B2',
    saleCrateId: 'K2',
    purchaseCrateId: 'K2',
    purchasePrice: 800,
    salePrice: 1_250,
    actualStock: 210,
  },
  {
    ...PRODUCT,
    id: 'P3',
    name: 'Sirop Voasary',
    category: 'Syrup',
    bottleId: 'B3',
    saleCrateId: 'K3',
    purchasePrice: 3_100,
    salePrice: 4_500,
    actualStock: 95,
  },
  {
    ...PRODUCT,
    id: 'P4',
    name: 'Eau Tsiorano',
    category: 'Mineral Water',
    bottleId: 'B3',
    salePrice: 800,
    actualStock: 0,
    deletedAt: '2024-05-02T08:00:00.000Z',
  },
  {
    ...PRODUCT,
    id: 'P5',
    name: 'Vin Ambohitsara',
    category: 'Wine',
    purchasePrice: 9_000,
    salePrice: 14_000,
    actualStock: 0,
    isArchived: true,
  },
  // Taken over without a family.
  {
    ...PRODUCT,
    id: 'P6',
    name: 'Jus de fruits pressés Mahavelona, mangue et fruit de la passion, bouteille de verre',
    purchasePrice: 98_000_000,
    salePrice: 112_450_000,
    actualStock: 2,
  },
  { ...PRODUCT, id: 'P7', name: 'Glace pilée', category: 'Ice', purchasePrice: 300, salePrice: 500, actualStock: 0 },
  {
    ...PRODUCT,
    id: 'P8',
    name: 'Bière Tsilaitra',
    category: 'Beer',
    bottleId: 'B1',
    saleCrateId: 'K4',
    purchaseCrateId: 'K4',
    purchasePrice: 1_900,
    salePrice: 2_500,
    actualStock: -2.5,
  },
];

export const PACKAGINGS = [
  { id: 'PP1', productId: 'P1', label: 'Casier de 12', unitsPerPackage: 12, salePrice: 12_000, isDefaultSale: true },
  {
    id: 'PP2',
    productId: 'P2',
    label: 'Casier de 24',
    unitsPerPackage: 24,
    salePrice: 30_000,
    discount: 2,
    isDefaultSale: true,
  },
  { id: 'PP3', productId: 'P1', label: 'Pack de 6', unitsPerPackage: 6, salePrice: 5_700, discount: 5 },
  { id: 'PP4', productId: 'P1', label: 'Demi-casier', unitsPerPackage: 6, salePrice: 0 },
  {
    id: 'PP5',
    productId: 'P1',
    label: 'Carton de 6',
    unitsPerPackage: 6,
    salePrice: 5_400,
    deletedAt: '2024-05-02T08:00:00.000Z',
  },
  { id: 'PP6', productId: 'P1', label: 'Demi-pack', unitsPerPackage: 3, salePrice: 2_900, notForSale: '1' },
];

/**
 * Warehouse, item and quantity. What lies where adds up to the item's own stock; "4-K1" stays free, a test counts it.
 */
export const STOCK: Record<'product' | 'bottle' | 'crate', readonly (readonly [string, string, number])[]> = {
  product: [
    ['3', 'P1', 400],
    ['3', 'P1', 40],
    ['4', 'P1', 180],
    ['7', 'P1', 20],
    ['3', 'P2', 3],
    ['4', 'P2', 200.5],
    ['6', 'P2', 6.5],
    ['3', 'P3', 0],
    ['4', 'P3', 30],
    ['5', 'P3', 20],
    ['6', 'P3', 15],
    ['7', 'P3', 12],
    ['8', 'P3', 10],
    ['9', 'P3', 8],
    ['3', 'P6', 0],
    ['4', 'P6', 2],
    ['3', 'P8', -2.5],
  ],
  bottle: [
    ['3', 'B1', 400],
    ['5', 'B1', 80],
    ['3', 'B2', 4],
    ['3', 'B3', 900],
  ],
  crate: [
    ['3', 'K1', 35],
    ['3', 'K2', 40],
    ['4', 'K2', 20],
    ['3', 'K3', 25],
  ],
};

export const PRICING_CATEGORIES = [
  { id: 'TG', name: 'Grossiste', sortOrder: 1 },
  { id: 'TS', name: 'Semi-gros', sortOrder: 2 },
  { id: 'TD', name: 'Détaillants et épiceries de quartier', sortOrder: 2 },
  { id: 'TX', name: 'Ancien tarif', sortOrder: 3, deletedAt: '2024-05-02T08:00:00.000Z' },
];

export const PRODUCT_PRICES = [
  { id: 'PCP1', productId: 'P1', categoryId: 'TG', salePrice: 900, discount: 5 },
  { id: 'PCP2', productId: 'P1', categoryId: 'TD', salePrice: 0, discount: 0 },
  { id: 'PCP3', productId: 'P2', categoryId: 'TG', salePrice: 0, discount: 10 },
];

export const PACKAGING_PRICES = [
  { id: 'PKCP1', packagingId: 'PP1', categoryId: 'TG', salePrice: 10_800, discount: 5 },
  { id: 'PKCP2', packagingId: 'PP1', categoryId: 'TS', salePrice: 11_400, discount: 0 },
  { id: 'PKCP3', packagingId: 'PP1', categoryId: 'TD', salePrice: 0, discount: 0 },
  { id: 'PKCP4', packagingId: 'PP2', categoryId: 'TG', salePrice: 0, discount: 5 },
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
