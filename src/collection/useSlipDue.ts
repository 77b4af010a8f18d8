import { useEffect, useMemo, useState } from 'react';
import { buildClientIndex, findSlipClient } from '../client-records/clientMatching';
import type { Client } from '../client-records/clientRecord';
import { recordPath } from '../kit/reads/reads';
import { recordsOf } from '../kit/reads/recordValues';
import { apiRequest } from '../link/apiRequest';
import { slipDueSummary } from '../slips/dueDates';
import type { SettlementSlip } from '../slips/slipRecord';
import { useSlipsStore } from '../slips/slipsStore';

/** The day on which the slip falls due. Its customer is read where the slip list has not brought him. */
export function useSlipDue(slip: SettlementSlip) {
  const { clients } = useSlipsStore();
  const [extra, setExtra] = useState<readonly Client[]>([]);
  const index = useMemo(
    () => (clients.length + extra.length > 0 ? buildClientIndex([...clients, ...extra]) : undefined),
    [clients, extra],
  );

  const { id, clientId, clientName } = slip;
  const isMissing = Boolean(clientId || clientName) && !findSlipClient(index, { clientId, clientName });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each slip
  useEffect(() => {
    if (!isMissing) return;
    let current = true;
    // Without its customer the slip has no terms, and the page goes on.
    readClients(clientId).then(
      (found) => current && found.length > 0 && setExtra(found),
      () => {},
    );
    return () => {
      current = false;
    };
  }, [id, clientId, isMissing]);

  return slipDueSummary(slip, index);
}

async function readClients(clientId: SettlementSlip['clientId']): Promise<readonly Client[]> {
  if (!clientId) return recordsOf<Client>(await apiRequest('/clients'));
  const client = await apiRequest<Client | null>(recordPath('clients', clientId));
  return client?.id && !client.deletedAt ? [client] : [];
}
