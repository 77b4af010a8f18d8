/** From whom the business buys, and in which packages. */
import type { ProductSupplier, ProductWarehouse, SupplierPackaging } from '../../src/products/productRecord';
import type { Supplier } from '../../src/purchasing/supplierRecord';

const LONG_AGO = '2024-05-02T08:00:00.000Z';

export const SUPPLIERS: readonly Supplier[] = [
  {
    id: 'SUP1',
    name: 'Brasserie Lalandrano',
    email: 'ventes@lalandrano.example',
    phone: '034 00 111 01',
    address: 'Zone industrielle Forello, Tanjombato',
    nif: '4000112233',
    stat: '11031 11 2008 0 00117',
    rcs: '2008 B 00112',
    paymentTerms: 45,
  },
  {
    id: 'SUP2',
    name: 'Établissements Rakotomalala & Frères, importation de boissons',
    email: 'commandes@rakotomalala-freres.example',
    phone: '032 00 222 02',
    address: 'Lot IVG 112 bis, boulevard Ratsimandrava\nToamasina',
  },
  // Nothing but old links to products refers to them.
  {
    id: 'SUP3',
    name: 'Eaux Ranovelona',
    email: 'contact@ranovelona.example',
    phone: '033 00 333 03',
    address: 'Route d’Ambohimanga',
    paymentTerms: 15,
  },
  {
    id: 'SUP4',
    name: 'Comptoir Vatomandry',
    email: 'comptoir@vatomandry.example',
    phone: '034 00 444 04',
    address: 'Vatomandry',
    deletedAt: LONG_AGO,
  },
  {
    id: 'SUP5',
    name: 'Limonaderie Manjavolo',
    email: 'facturation@manjavolo.example',
    phone: '034 00 555 05',
    address: 'Route circulaire, Ankadimbahoaka',
    paymentTerms: 30,
  },
  {
    id: 'SUP6',
    name: 'Comptoir général des emballages consignés du Vakinankaratra et de l’Itasy',
    email: 'comptoir@emballages-consignes.example',
    phone: '034 00 666 06',
    address: 'Antsirabe',
  },
];

export const PRODUCT_SUPPLIERS: readonly ProductSupplier[] = [
  { id: 'PS1', productId: 'P1', supplierId: 'SUP1', purchasePrice: 620, discount: 3, isDefault: true },
  { id: 'PS2', productId: 'P1', supplierId: 'SUP2', purchasePrice: 655, discount: -5, reference: 'LR-0065' },
  { id: 'PS3', productId: 'P1', supplierId: 'SUP3', purchasePrice: 700, discount: 0, deletedAt: LONG_AGO },
  // Its supplier was archived: nothing names him any more.
  { id: 'PS4', productId: 'P1', supplierId: 'SUP4', purchasePrice: 690, discount: 3, isDefault: 0 },
  { id: 'PS5', productId: 'P2', supplierId: 'SUP1', purchasePrice: 812.5, discount: 4, isDefault: 1 },
  // A surcharge.
  { id: 'PS6', productId: 'P3', supplierId: 'SUP1', purchasePrice: 2_950, discount: -5, isDefault: true },
  { id: 'PS7', productId: 'P6', supplierId: 'SUP1', purchasePrice: 93_708_333, discount: 0, isDefault: true },
  // Bought at the price that the product itself has.
  { id: 'PS8', productId: 'P8', supplierId: 'SUP1', purchasePrice: 0, discount: 0, isDefault: true },
];

export const SUPPLIER_PACKAGINGS: readonly SupplierPackaging[] = [
  {
    id: 'SP1',
    productSupplierId: 'PS1',
    label: 'Carton 24',
    unitsPerPackage: 24,
    purchasePrice: 14_900,
    discount: 2.5,
    purchaseCrateId: 'K2',
    isDefault: true,
    minPurchaseQty: 5,
  },
  // The same package once more.
  { id: 'SP2', productSupplierId: 'PS1', label: 'CARTON  24', unitsPerPackage: 24, purchasePrice: 0 },
  { id: 'SP3', productSupplierId: 'PS1', label: 'Palette', unitsPerPackage: 480, purchasePrice: 112_450_000 },
  {
    id: 'SP4',
    productSupplierId: 'PS1',
    label: 'Pack 6',
    unitsPerPackage: 6,
    purchasePrice: 3_900,
    deletedAt: LONG_AGO,
  },
  { id: 'SP5', productSupplierId: 'PS3', label: 'Fardeau 6', unitsPerPackage: 6, purchasePrice: 4_100 },
  // Named by its units, and priced by the unit.
  { id: 'SP6', productSupplierId: 'PS5', label: '', unitsPerPackage: 15, purchasePrice: 0 },
];

export const PRODUCT_WAREHOUSES: readonly ProductWarehouse[] = [
  { id: 'PW1', productId: 'P1', warehouseId: '3', forPurchase: true, forSale: true },
  // Of two rows the first decides.
  { id: 'PW2', productId: 'P1', warehouseId: '4', forPurchase: 0, forSale: 1 },
  { id: 'PW3', productId: 'P1', warehouseId: '4', forPurchase: 1, forSale: 0 },
  { id: 'PW4', productId: 'P2', warehouseId: '3', forPurchase: 1, forSale: 1 },
  { id: 'PW5', productId: 'P3', warehouseId: '3', forPurchase: true, forSale: true },
  { id: 'PW6', productId: 'P6', warehouseId: '3', forPurchase: false, forSale: true },
  { id: 'PW7', productId: 'P6', warehouseId: '4', forPurchase: true, forSale: true },
  { id: 'PW8', productId: 'P8', warehouseId: '3', forPurchase: 'true', forSale: true },
];

/** Lowest and highest stock of a product, by stock row. */
export const THRESHOLDS: Readonly<Record<string, { minStock: number; maxStock: number }>> = {
  '3-P1': { minStock: 450, maxStock: 600 },
  '3-P2': { minStock: 20, maxStock: 100 },
  '3-P3': { minStock: 0, maxStock: 100 },
  '3-P6': { minStock: 5, maxStock: 20 },
  '4-P1': { minStock: 20, maxStock: 150 },
  '7-P1': { minStock: 5, maxStock: 0 },
};
