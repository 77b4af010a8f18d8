import { type NewEntry, storeOnce } from '../journal/storeOnce';
import { texteErreurLecture } from '../kit/erreurLecture';
import { recordPath } from '../kit/reads';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';
import { nouvelIdPrefixe } from '../products/productRecord';
import { type ClientForm, checkClientName, clientFields, msgNameUnchecked, savedClient } from './clientForm';
import { readClients } from './clientReads';
import type { Client } from './clientRecord';

/** Fails when another customer has this name, or when nobody can tell. */
export async function checkNameIsFree(name: string, ownId: string | undefined): Promise<void> {
  const clients = await readClients('réponse illisible').catch((error) => {
    throw new Error(msgNameUnchecked(texteErreurLecture(error)));
  });
  const refusal = checkClientName(name, clients, ownId);
  if (refusal) throw new Error(refusal);
}

/** `client`: as he was read, to be corrected. `entry`: what the sheet keeps of a new one. */
export async function saveClient(form: ClientForm, client: Client | undefined, entry: NewEntry): Promise<Client> {
  const now = new Date(platform.now()).toISOString();
  const fields = clientFields(form, client);
  const body = { ...fields, updatedAt: now };
  if (client) {
    await apiRequest(recordPath('clients', client.id), { method: 'PATCH', body });
    return savedClient(client.id, fields, client);
  }
  await storeOnce(entry, () => nouvelIdPrefixe('C', 3), 'clients', body, { totalOrders: 0, createdAt: now });
  return savedClient(entry.id!, fields, undefined);
}
