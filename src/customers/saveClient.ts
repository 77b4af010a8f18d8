import type { Client } from '../client-records/clientRecord';
import { NothingSent } from '../journal/record';
import { saveRecord } from '../journal/saveRecord';
import type { NewEntry } from '../journal/storeOnce';
import { texteErreurLecture } from '../kit/reads/erreurLecture';
import { nouvelIdPrefixe } from '../link/keys';
import { type ClientForm, checkClientName, clientFields, msgNameUnchecked, savedClient } from './clientForm';
import { readClients } from './clientReads';

/** Fails when another customer has this name, or when nobody can tell. Gives this one as he is stored now. */
export async function checkNameIsFree(name: string, ownId: string | undefined): Promise<Client | undefined> {
  const clients = await readClients('réponse illisible').catch((error) => {
    throw new NothingSent(msgNameUnchecked(texteErreurLecture(error)));
  });
  const refusal = checkClientName(name, clients, ownId);
  if (refusal) throw new Error(refusal);
  return clients.find(({ id }) => id === ownId);
}

/** `client`: as he was read, to be corrected. `entry`: what the sheet keeps of a new one. */
export async function saveClient(form: ClientForm, client: Client | undefined, entry: NewEntry): Promise<Client> {
  const fields = clientFields(form, client);
  const id = await saveRecord({
    collection: 'clients',
    id: client?.id,
    entry,
    newId: () => nouvelIdPrefixe('C', 3),
    fields,
    start: { totalOrders: 0 },
  });
  return savedClient(id, fields, client);
}
