import { useRef, useState } from 'react';
import { type Confirm, useConfirm } from '../kit/ConfirmProvider';
import { confirmerSuppression, deleteRecord } from '../kit/controleSuppression';
import { recordPath } from '../kit/reads';
import { apiRequest } from '../link/apiRequest';
import { messageOf } from '../link/errors';
import type { Client } from './clientRecord';
import { controlerClient } from './clientReferences';

interface ClientCommandsOptions {
  /** A page that shows one customer asks before his status changes. */
  asksForStatus?: boolean;
  onStatus: (client: Client, status: string) => void;
  onDeleted: (client: Client) => void;
}

/** Switches customers on and off, and deletes them: one at a time for the whole page. */
export function useClientCommands({ asksForStatus = false, onStatus, onDeleted }: ClientCommandsOptions) {
  const confirm = useConfirm();
  const isRunning = useRef(false);
  const [busyId, setBusyId] = useState<string>();

  const run = async ({ id }: Client, command: () => Promise<void>, failure: string) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusyId(id);
    try {
      await command();
    } catch (error) {
      const message = messageOf(error) || failure;
      await confirm({ title: 'Erreur', message, confirmLabel: 'OK', hideCancel: true });
    } finally {
      isRunning.current = false;
      setBusyId(undefined);
    }
  };

  return {
    /** The customer whose status change or deletion runs. */
    busyId,

    async switchStatus(client: Client): Promise<void> {
      const status = client.status === 'active' ? 'inactive' : 'active';
      if (asksForStatus && (isRunning.current || !(await isStatusWanted(client, status, confirm)))) return;
      await run(
        client,
        async () => {
          await apiRequest(recordPath('clients', client.id), { method: 'PATCH', body: { status } });
          onStatus(client, status);
        },
        'Impossible de changer le statut',
      );
    },

    remove: (client: Client): Promise<void> =>
      run(
        client,
        async () => {
          if (!(await isDeletionWanted(client, confirm))) return;
          await deleteRecord('clients', client.id);
          onDeleted(client);
        },
        'Suppression impossible',
      ),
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
