import { vibrate } from '../../kit/gestures';
import { imprimerHtml } from '../../kit/printing/printing';
import { listOf, readCompany, readSoon, recordPath } from '../../kit/reads/reads';
import { afficherInfo } from '../../kit/toast';
import { apiRequest } from '../../link/apiRequest';
import { platform } from '../../link/platform';
import type { DocumentLine } from '../../orders/orderRecord';
import type { Crate, Returnable } from '../../products/productRecord';
import { isCrate } from '../purchaseLines';
import type { PurchaseOrder } from '../purchaseOrder';
import type { Supplier } from '../supplierRecord';
import { buildPurchaseOrderHtml, type OrderPaper, type OrderPrintKind } from './purchaseOrderPage';

/** Prints with what can be read: only the names of its packaging and the details of both parties may be missing. */
export async function printPurchaseOrder(order: PurchaseOrder, kind: OrderPrintKind, paper: OrderPaper): Promise<void> {
  const [crates, bottles, company, supplier] = await Promise.all([
    readList<Crate>('/crates'),
    readList<Returnable>('/bottles'),
    readSoon(readCompany),
    readSupplier(order.supplierId),
  ]);
  const lines = order.lines.map((line) => withPackaging(line, crates, bottles));
  const parties = { company: company ?? {}, supplier: supplier ?? {} };
  let isPrinted = false;
  try {
    const page = buildPurchaseOrderHtml({ ...order, lines }, kind, paper, parties, new Date(platform.now()));
    isPrinted = imprimerHtml(page, kind === 'BC' ? 'Bon de commande' : 'Bon de livraison', paper);
  } finally {
    vibrate(isPrinted ? 30 : 80);
  }
  const missing = missingParties(isEmpty(company), isEmpty(supplier));
  if (isPrinted && missing) afficherInfo(missing);
}

const readList = async <T extends object>(path: string): Promise<readonly T[]> =>
  (await readSoon(async () => listOf<T>(await apiRequest(path)))) ?? [];

const readSupplier = async (id: string): Promise<Partial<Supplier> | null> =>
  id ? readSoon(() => apiRequest<Supplier | null>(recordPath('suppliers', id))) : null;

/** Old lines name their crate or bottle by its id alone. */
function withPackaging(line: DocumentLine, crates: readonly Crate[], bottles: readonly Returnable[]): DocumentLine {
  if (isCrate(line)) return { ...line, crate: crates.find(({ id }) => id === line.crateId) ?? line.crate };
  return { ...line, bottle: bottles.find(({ id }) => id === line.bottleId) ?? line.bottle };
}

const isEmpty = (record: object | null): boolean => !record || Object.keys(record).length === 0;

function missingParties(company: boolean, supplier: boolean): string | undefined {
  if (company && supplier)
    return 'Document imprimé sans les coordonnées de la société ni du fournisseur (lecture impossible). Vérifiez la connexion.';
  if (company)
    return 'Document imprimé sans les coordonnées de la société (lecture impossible). Vérifiez la connexion.';
  return supplier
    ? 'Document imprimé sans les coordonnées du fournisseur (lecture impossible). Vérifiez la connexion.'
    : undefined;
}
