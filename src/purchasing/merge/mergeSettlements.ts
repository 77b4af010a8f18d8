import { hasLeft, lireEcriture } from '../../journal/marker';
import { entryOf, recordDocument } from '../../journal/record';
import { timeNow } from '../../journal/saveRecord';
import type { Press } from '../../journal/useGuardedSend';
import { documentPresent } from '../../journal/verifierEnregistrement';
import { listOf } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { empreinteTexte } from '../../link/keys';
import type { SupplierSettlement } from '../supplierRecord';
import { resetSuppliersCache } from '../supplierWrites';
import { mergedSettlement, validateSettlementMerge } from './settlementMerge';

/** The marker's kind. */
const MERGE = 'fusion-fournisseur';

/** The same settlements have the same marker, in whatever order they were chosen. */
export const mergeKey = (settlements: readonly SupplierSettlement[]): string =>
  empreinteTexte(
    settlements
      .map(({ id }) => id)
      .sort()
      .join('|'),
  );

/** Makes one settlement of several, once. Gives its id. */
export async function mergeSettlements(press: Press, settlements: readonly SupplierSettlement[]): Promise<string> {
  const key = mergeKey(settlements);
  const marker = lireEcriture(MERGE, key);
  // The marker's own date moves with each send, and the record's number is made from this one.
  const date = (marker && hasLeft(marker) && entryOf<{ date: string }>(marker)?.date) || timeNow();
  let id = '';
  await recordDocument(press, MERGE, key, {
    entry: { date },
    find: (_, marker) => {
      id = `SSM${marker.id}`;
      return documentPresent('supplier_settlements', id);
    },
    send: async (idempotencyKey, marker) => {
      id = `SSM${marker.id}`;
      await checkStored(settlements);
      const body = {
        mergedSettlement: mergedSettlement(settlements, { id, date }),
        originalSettlementIds: settlements.map((settlement) => settlement.id),
      };
      await apiRequest('/_operations/supplier-settlement-merge', { method: 'POST', body, idempotencyKey });
    },
    neverReceived:
      'Le serveur n’a pas reçu cette fusion : rien n’est fusionné. Vous pouvez réessayer — elle ne sera jamais faite deux fois.',
  });
  resetSuppliersCache();
  return id;
}

/** The page may show them as they were hours ago. Where they cannot be read, the server computer judges alone. */
async function checkStored(settlements: readonly SupplierSettlement[]): Promise<void> {
  const stored = await apiRequest('/supplier_settlements').then(listOf<SupplierSettlement>, () => null);
  if (!stored) return;
  const current = settlements.map(({ id }) => stored.find((row) => row.id === id && !row.deletedAt));
  if (current.includes(undefined))
    throw new Error("Un bordereau sélectionné n'existe plus. Rafraîchissez la liste avant de fusionner.");
  const refusal = validateSettlementMerge(current as SupplierSettlement[]);
  if (refusal) throw new Error(`${refusal.message}. L'état des bordereaux a changé — rafraîchissez la liste.`);
}
