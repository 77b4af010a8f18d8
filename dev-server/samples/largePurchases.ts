/** What the large business buys beside the small one's purchases: for measuring. */
import type { ProductSupplier, ProductWarehouse, SupplierPackaging } from '../../src/products/productRecord';
import type { Supplier } from '../../src/purchasing/supplierRecord';
import type { Calendar } from './calendar';
import { creditNote, deposits, invoice, payment, type SettlementWithDocuments, settlement } from './purchases';
import { SUPPLIERS } from './suppliers';

const MORE_SUPPLIERS = 60 - SUPPLIERS.length;
const SETTLEMENTS = 5_000;
/** Of the first of them, who also sells so many articles. */
const OF_WHOLESALER = 1_000;
const ARTICLES = 400;
const DOCUMENTS_OF_LARGEST = 300;

export const manySuppliers: readonly Supplier[] = Array.from({ length: MORE_SUPPLIERS }, (_, n) => ({
  id: `SUP${101 + n}`,
  name: n === 0 ? 'Grossiste de la capitale' : `Fournisseur régional ${n}`,
  email: `ventes${n}@fournisseur.example`,
  phone: `034 01 000 ${10 + n}`,
  address: `Lot ${n}, zone industrielle`,
  paymentTerms: 15 * (n % 4),
}));

const supplierOf = (n: number): Supplier =>
  n < OF_WHOLESALER ? manySuppliers[0]! : manySuppliers[1 + (n % (MORE_SUPPLIERS - 1))]!;

/** Every other one is still to be paid. The very first has as many documents as one ever gathers. */
export const manySettlements = ({ day, dayKey }: Calendar, known: number): SettlementWithDocuments[] =>
  Array.from({ length: SETTLEMENTS - known }, (_, n) => {
    const age = 1 + (n % 700);
    const amount = 1_000 * (1 + (n % 900));
    const { id: supplierId, name: supplierName } = supplierOf(n);
    const isPaid = n % 2 === 1;
    const fields = {
      supplierId,
      supplierName,
      date: day(age),
      dueDate: dayKey(age - 30),
      status: isPaid ? 'paid' : 'pending',
    };
    return settlement(
      { id: `SL${1_001 + n}`, number: `BDR-F${200_000 + n}`, ...fields },
      n === 0 ? documentsOfLargest() : [invoice(amount), ...(isPaid ? [creditNote('product', amount)] : [])],
    );
  });

const documentsOfLargest = () =>
  Array.from({ length: DOCUMENTS_OF_LARGEST }, (_, n) => {
    if (n % 3 === 1) return payment('product', 10_000, { treasuryId: null });
    return n % 3 === 0 ? invoice([...deposits({ B1: 24, K1: 2 })]) : creditNote('packaging', deposits({ B1: 12 }));
  });

const links = Array.from({ length: ARTICLES }, (_, n) => ({ id: `PSL${n}`, productId: `P${1_000 + n}`, n }));

export const manyLinks = (): ProductSupplier[] =>
  links.map(({ id, productId, n }) => {
    return { id, productId, supplierId: manySuppliers[0]!.id, purchasePrice: 300 + 10 * n, discount: n % 5 };
  });

export const manyPackages = (): SupplierPackaging[] =>
  links.map(({ id, n }) => {
    const units = 6 * (1 + (n % 4));
    return {
      id: `SPL${n}`,
      productSupplierId: id,
      label: `Carton ${units}`,
      unitsPerPackage: units,
      purchasePrice: units * (290 + 10 * n),
      purchaseCrateId: 'K2',
      isDefault: true,
    };
  });

export const manySwitches = (): ProductWarehouse[] =>
  links.map(({ productId, n }) => {
    return { id: `PWL${n}`, productId, warehouseId: '3', forPurchase: n % 20 > 0, forSale: true };
  });
