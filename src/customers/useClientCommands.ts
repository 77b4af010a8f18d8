import type { Client } from '../client-records/clientRecord';
import { useOneAction } from '../journal/useOneAction';
import { confirmerSuppression, deleteRecord } from '../kit/controleSuppression';
import { recordPath } from '../kit/reads/reads';
import type { Confirm } from '../kit/sheets/ConfirmProvider';
import { apiRequest } from '../link/apiRequest';
import { controlerClient } from './clientReferences';

interface ClientCommandsOptions {
  /** A page that shows one customer asks before his status changes. */
  asksForStatus?: boolean;
  onStatus: (client: Client, status: string) => void;
  onDeleted: (client: Client) => void;
  /** Nobody knows what became of the last change: the page reads again. */
  onDoubt: () => unknown;
}

/** Switches customers on and off, and deletes them: one at a time for the whole page. */
export function useClientCommands({ asksForStatus = false, ...on }: ClientCommandsOptions) {
  const { busyId, run, confirm } = useOneAction(on.onDoubt);
  return {
    /** The customer whose status change or deletion runs. */
    busyId,

    async switchStatus(client: Client): Promise<void> {
      const status = client.status === 'active' ? 'inactive' : 'active';
      if (asksForStatus && !(await isStatusWanted(client, status, confirm))) return;
      await run(
        client.id,
        async () => {
          await apiRequest(recordPath('clients', client.id), { method: 'PATCH', body: { status } });
          on.onStatus(client, status);
        },
        'Impossible de changer le statut',
      );
    },

    remove: (client: Client): Promise<void> =>
      run(client.id, async () => {
        if (!(await isDeletionWanted(client, confirm))) return;
        await deleteRecord('clients', client.id);
        on.onDeleted(client);
      }),
  };
}

const isStatusWanted = ({ name }: Client, status: string, confirm: Confirm): Promise<boolean> =>
  status === 'active'
    ? confirm({
        title: 'Activer le client ?',
        message: `${name} sera de nouveau disponible.`,
        confirmLabel: 'Activer',
      })
    : confirm({
        title: 'Désactiver le client ?',
        message: `${name} ne pourra plus être sélectionné dans les nouveaux documents.`,
        confirmLabel: 'Désactiver',
        danger: true,
      });

/** First whether it is possible, then whether it is meant. */
async function isDeletionWanted({ id, name }: Client, confirm: Confirm): Promise<boolean> {
  const isPossible = await confirmerSuppression({
    controler: () => controlerClient(id),
    confirmer: confirm,
    texteLiens: (references) => `Ce client est lié à : ${references.join(', ')}. Désactivez-le plutôt.`,
  });
  return (
    isPossible &&
    confirm({
      title: 'Supprimer le client ?',
      message: `${name} sera définitivement supprimé.`,
      confirmLabel: 'Supprimer',
      danger: true,
    })
  );
}
