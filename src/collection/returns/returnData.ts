import { toNumber } from '../../kit/cents';
import { recordPath } from '../../kit/reads/reads';
import { recordsOf } from '../../kit/reads/recordValues';
import { apiRequest } from '../../link/apiRequest';
import { isMissing } from '../../link/errors';
import { lignesDocument, type SettlementSlip, type SlipDocument, type SlipLine } from '../../slips/slipRecord';
import { type Bottle, missingReturnData, type Product, type ReturnLookups } from './returnLimits';

/** Everything from which the returnable goods of a slip are worked out, as far as it could be read. */
export interface ReturnData {
  products: ReadonlyMap<string, Product>;
  bottles: ReadonlyMap<string, Bottle>;
  lookups: ReturnLookups;
  errors: ReturnReadErrors;
}

/** Why something is missing. */
export interface ReturnReadErrors {
  products?: string;
  bottles?: string;
  details?: string;
}

const NONE = new Map<string, never>();

export const NO_RETURN_DATA: ReturnData = {
  products: NONE,
  bottles: NONE,
  lookups: { invoiceLinesById: NONE, packagingUppById: NONE, goneProducts: NONE },
  errors: {},
};

/** Never fails: what could not be read is in `errors`. */
export async function readReturnData(slip: SettlementSlip): Promise<ReturnData> {
  const errors: ReturnReadErrors = {};
  const readList = async <T extends { id: string }>(path: string, name: 'products' | 'bottles') => {
    try {
      const answer = await apiRequest(path);
      if (!Array.isArray(answer)) throw new Error('réponse inattendue du serveur');
      return new Map(recordsOf<T>(answer).flatMap((record) => (record.id ? [[String(record.id), record]] : [])));
    } catch (error) {
      errors[name] = reasonOf(error);
      return new Map<string, T>();
    }
  };
  const [products, bottles] = await Promise.all([
    readList<Product>('/products', 'products'),
    readList<Bottle>('/bottles?includeDeleted=true', 'bottles'),
  ]);

  const invoiceLinesById = new Map<string, readonly SlipLine[]>();
  const packagingUppById = new Map<string, number | undefined>();
  const goneProducts = new Map<string, Product | undefined>();
  const data = { products, bottles, lookups: { invoiceLinesById, packagingUppById, goneProducts }, errors };
  try {
    const { invoiceIds } = missingData(slip, data);
    await eachInto(invoiceLinesById, invoiceIds, async (id) => {
      const invoice = await readDetail<Pick<SlipDocument, 'lines'>>('invoices', id);
      return invoice && !invoice.deletedAt ? lignesDocument(invoice) : [];
    });
    // The lines of these invoices name further records.
    const { packagingIds, productIds } = missingData(slip, data);
    await Promise.all([
      eachInto(packagingUppById, packagingIds, async (id) => {
        const packaging = await readDetail<{ unitsPerPackage?: number }>('product_packagings', id);
        return packaging && !packaging.deletedAt ? toNumber(packaging.unitsPerPackage) || 1 : undefined;
      }),
      eachInto(goneProducts, productIds, async (id) => (await readDetail<Product>('products', id)) ?? undefined),
    ]);
  } catch (error) {
    errors.details = reasonOf(error);
  }
  return data;
}

/** What a slip that was read again asks for beyond this data. */
export const missingData = (slip: SettlementSlip, { products, lookups, errors }: ReturnData) =>
  missingReturnData(slip, products, lookups, !errors.products);

const eachInto = <V>(found: Map<string, V>, ids: readonly string[], read: (id: string) => Promise<V>) =>
  Promise.all(ids.map(async (id) => found.set(id, await read(id))));

async function readDetail<T>(collection: string, id: string): Promise<(T & { deletedAt?: unknown }) | null> {
  try {
    return await apiRequest(recordPath(collection, id));
  } catch (error) {
    if (isMissing(error)) return null;
    throw new Error(`${collection} ${id} : ${reasonOf(error)}`);
  }
}

const reasonOf = (error: unknown): string => (error as Error | null)?.message || 'erreur de lecture';
