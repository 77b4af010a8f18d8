import { useMemo, useRef, useState } from 'react';
import { clientsDirectoryForWarehouse, readClientsDirectory } from '../client-records/clientsDirectory';
import { ecritureAEnvoyer, majEcriture, ONE, oublierEcriture } from '../journal/marker';
import { messageErreurEcriture } from '../journal/sendRequest';
import { type Press, useGuardedSend } from '../journal/useGuardedSend';
import { Button } from '../kit/Button';
import { toNumber } from '../kit/cents';
import { AmountInput } from '../kit/fields/AmountInput';
import { Field } from '../kit/fields/Field';
import { formatAriaryCentimes } from '../kit/formats';
import { vibrate } from '../kit/gestures';
import { Note } from '../kit/Note';
import { Name } from '../kit/Num';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { PickerField, PickerSheet } from '../kit/sheets/PickerSheet';
import { useWarehouse } from '../kit/warehouses';
import { platform } from '../link/platform';
import { currentUser } from '../link/session';
import { keepReceipt, MSG_STORAGE_FULL } from './keepReceipt';
import type { OfflinePayment } from './offlinePayment';
import { updateOfflinePayment } from './receiptChanges';
import { encaissementsIllisibles } from './receiptList';
import { MSG_ENCAISSEMENTS_ILLISIBLES } from './storageFailures';

interface NamedClient {
  id: string;
  name: string;
}

export interface OfflinePaymentFormSheetProps {
  onClose: () => void;
  /** A receipt to correct, of which nothing is settled yet. */
  editing?: OfflinePayment | null;
  /** Who pays, where the page knows. */
  presetClient?: NamedClient | null;
  /** The receipt is kept; then the sheet closes. */
  onSaved: (receipt: OfflinePayment, isNew: boolean) => void;
}

/** The customer picker has gone by then. */
const AMOUNT_AFTER_MS = 430;

/** Takes a customer's cash, with or without a link: the receipt stays on this phone until it is settled on his slips. */
export function OfflinePaymentFormSheet({ onClose, editing, presetClient, onSaved }: OfflinePaymentFormSheetProps) {
  const marker = ['hors-ligne', presetClient?.id ?? 'nouveau'] as const;
  const guard = useGuardedSend(onClose);
  const [client, setClient] = useState<NamedClient | null>(
    editing ? { id: editing.clientId, name: editing.clientName } : (presetClient ?? null),
  );
  const [amount, setAmount] = useState<number | ''>(editing?.amount || '');
  const [note, setNote] = useState(editing?.note ?? '');
  const [isUnreadable, setUnreadable] = useState(encaissementsIllisibles);
  const amountField = useRef<HTMLDivElement>(null);
  const user = currentUser();

  const save = async (press: Press) => {
    const entered = {
      clientId: client!.id,
      clientName: client!.name,
      amount: toNumber(amount),
      ...({ method: 'cash', reference: undefined, note: note || undefined } as const),
    };
    const sent = editing ? undefined : ecritureAEnvoyer(...marker);
    // Its id outlives an application that ends during the save: pressed again, the same cash is not kept twice.
    if (sent) majEcriture(...marker, { requests: { [ONE]: { state: 'unanswered' } } });
    const receipt: OfflinePayment = editing
      ? { ...editing, ...entered }
      : {
          id: `OFP_${sent!.id}`,
          ...entered,
          collectedAt: sent!.date,
          collectedByUserId: user!.id,
          collectedByUserName: user!.fullName || user!.username,
          status: 'pending',
          reconciledAmount: 0,
          reconciliations: [],
        };
    const kept = editing ? correct(editing.id, entered) : keepReceipt(receipt);
    // A phone without a database answers at once.
    const refusal = kept instanceof Promise ? await kept : kept;
    if (refusal !== null) {
      vibrate(80);
      if (sent && press.isOpen() && press.isLatest()) oublierEcriture(...marker);
      setUnreadable(encaissementsIllisibles());
      throw new Error(refusal);
    }
    if (sent && press.isOpen()) oublierEcriture(...marker);
    vibrate(50);
    onSaved(receipt, !editing);
    press.close();
  };

  return (
    <BottomSheet
      onClose={guard.close}
      title={editing ? "Modifier l'encaissement" : 'Encaisser (hors ligne)'}
      initialHeightPct={85}
      alerte={guard.alert}
      alerteEntiere
      footer={
        <Button
          look="main"
          busy={guard.busy}
          disabled={!client?.id || !amount || !user?.id || isUnreadable}
          onClick={() =>
            guard.send(save, {
              failureText: (error) => messageErreurEcriture(error, "Erreur lors de l'enregistrement"),
            })
          }
        >
          {editing ? 'Enregistrer les modifications' : `Encaisser ${formatAriaryCentimes(toNumber(amount))}`}
        </Button>
      }
    >
      {isUnreadable && <Note tone="error" text={MSG_ENCAISSEMENTS_ILLISIBLES} />}
      {!editing && (
        <Note
          tone="info"
          icon="phone"
          title="Encaissement en espèces stocké sur le téléphone"
          text="Aucun réseau requis. Vous le rapprocherez d'un bordereau quand la connexion sera revenue."
        />
      )}
      <ClientField
        chosen={client}
        onChoose={(chosen) => {
          setClient(chosen);
          platform.after(AMOUNT_AFTER_MS, () => amountField.current?.querySelector('input')?.focus());
        }}
      />
      <div ref={amountField}>
        <AmountInput
          label="Montant reçu (Ar)"
          value={amount}
          onChange={(entered) => {
            guard.showAlert();
            setAmount(entered);
          }}
        />
      </div>
      <div className="field">
        <span className="field__label">Méthode</span>
        <div className="field__box is-disabled">
          <span className="field__value">Espèces</span>
          <span>Encaissement terrain</span>
        </div>
      </div>
      <Field label="Note (optionnel)" placeholder="Ex. : acompte tournée nord" value={note} onChange={setNote} />
    </BottomSheet>
  );
}

/** Null once the receipt is corrected; otherwise the sentence to show. */
function correct(id: string, fields: Parameters<typeof updateOfflinePayment>[1]): string | null {
  switch (updateOfflinePayment(id, fields)) {
    case 'ok':
      return null;
    case 'plusIntact':
      return 'Cet encaissement a déjà été (partiellement) rapproché — modification impossible.';
    case 'introuvable':
      return 'Cet encaissement n’est plus sur ce téléphone (supprimé entre-temps ?) — modification impossible.';
    case 'stockage':
      return MSG_STORAGE_FULL;
  }
}

// ---------- Who pays ----------

function ClientField({ chosen, onChoose }: { chosen: NamedClient | null; onChoose: (client: NamedClient) => void }) {
  const { warehouseId } = useWarehouse();
  const [choosing, setChoosing] = useState(false);
  const options = useMemo(() => {
    const unrestricted = ['admin', 'manager'].includes(String(currentUser()?.role).trim());
    return clientsDirectoryForWarehouse({ activeWarehouseId: warehouseId, unrestricted }).map(
      ({ id, name, address }) => ({ value: id, label: name, sublabel: address }),
    );
  }, [warehouseId]);

  if (options.length === 0) {
    return (
      <div className="field">
        <span className="field__label">Client</span>
        {chosen && (
          <p className="subject__name">
            <Name>{chosen.name}</Name>
          </p>
        )}
        <Note
          tone="error"
          text={
            readClientsDirectory().length === 0
              ? 'Annuaire clients vide — ouvrez la liste des clients une fois en ligne pour le remplir.'
              : 'Aucun client de votre entrepôt avec une adresse ou un quartier renseigné.'
          }
        />
      </div>
    );
  }
  return (
    <>
      <PickerField
        label="Client"
        leadingIcon="person"
        displayValue={chosen?.name}
        placeholder="— Sélectionner un client —"
        onClick={() => setChoosing(true)}
      />
      {choosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title="Choisir un client"
          searchable
          options={options}
          value={chosen?.id ?? ''}
          onChange={(id) => onChoose({ id, name: options.find(({ value }) => value === id)?.label ?? '' })}
        />
      )}
    </>
  );
}
