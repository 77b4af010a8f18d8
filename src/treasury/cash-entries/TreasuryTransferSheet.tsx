import { useState } from 'react';
import type { WritingSheet } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { toNumber } from '../../kit/cents';
import { AmountInput } from '../../kit/fields/AmountInput';
import { formatMontant } from '../../kit/fields/amount';
import { Field } from '../../kit/fields/Field';
import { formatAriary } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { usePermissions } from '../../shell/rights';
import { DestinationField } from '../DestinationField';
import type { Treasury } from '../treasuryRecord';
import { atMostBalance, TRANSFER, transferEntry } from './cashEntries';
import { EarlierCashEntry } from './EarlierCashEntry';
import { useCashEntrySend } from './useCashEntrySend';
import { useSaisieEnDoute } from './useSaisieEnDoute';

interface TreasuryTransferSheetProps extends WritingSheet {
  fromTreasury: Treasury;
  /** Where the money may go. */
  targets: readonly Treasury[];
}

/** Sends money to another treasury, where somebody has to confirm that it has arrived. */
export function TreasuryTransferSheet({ fromTreasury, targets, ...sheet }: TreasuryTransferSheetProps) {
  const { id, name } = fromTreasury;
  const mayTransfer = usePermissions().can('treasury:transfer');
  const doubt = useSaisieEnDoute(TRANSFER, id, sheet.onSuccess);

  /** Nothing until the user chooses: a single target goes without saying. */
  const [chosenId, setChosenId] = useState<string>();
  const [amount, setAmount] = useState<number | ''>('');
  const [motive, setMotive] = useState('');
  const chosen = targets.find((target) => target.id === (chosenId ?? (targets.length === 1 ? targets[0]?.id : '')));

  const entry = transferEntry({ fromTreasuryId: id, toTreasuryId: chosen?.id ?? '', amount: Number(amount), motive });
  const { busy, alert, clearAlert, also, info, close, send } = useCashEntrySend({
    kind: TRANSFER,
    id,
    doubt,
    entry,
    failure: 'Erreur lors du transfert',
    onClear() {
      setAmount('');
      setMotive('');
    },
    ...sheet,
  });

  const balance = toNumber(fromTreasury.balance);
  const isTooMuch = entry.amount > balance;
  return (
    <BottomSheet
      onClose={close}
      title="Transfert inter-caisses"
      initialHeightPct={88}
      alerte={alert}
      footer={
        <Button
          look="main"
          tone="info"
          icon="transfer"
          busy={busy}
          disabled={!mayTransfer || entry.amount <= 0 || isTooMuch || !chosen || chosen.id === id}
          onClick={send}
        >
          {busy ? (
            'Envoi…'
          ) : (
            <>
              {also ? 'Envoyer AUSSI' : 'Envoyer'} <Num>{formatAriary(entry.amount)}</Num>
            </>
          )}
        </Button>
      }
    >
      <EarlierCashEntry
        kind={TRANSFER}
        doubt={doubt}
        info={info}
        onRefill={(earlier) => {
          setChosenId(earlier.toTreasuryId);
          setAmount(earlier.amount || '');
          setMotive(earlier.description ?? '');
        }}
      />
      {!mayTransfer && (
        <Note
          tone="warning"
          icon="lock"
          title="Permission insuffisante."
          text="Le transfert inter-caisses est réservé aux administrateurs et responsables de point de vente."
        />
      )}
      <div className="subject">
        <p className="caps">Source</p>
        <p className="subject__name clamp-2">
          <Name>{name}</Name>
        </p>
        <p className="subject__line">
          Solde disponible : <Num>{formatAriary(balance)}</Num>
        </p>
      </div>
      {targets.length > 0 ? (
        <DestinationField
          label="Destination"
          placeholder="— Sélectionner une caisse —"
          title="Choisir une caisse destination"
          targets={targets}
          chosen={chosen}
          onChoose={setChosenId}
        />
      ) : (
        <Note
          tone="warning"
          title="Destination"
          text="Aucune autre caisse ouverte disponible. Le destinataire doit avoir sa caisse ouverte pour recevoir un transfert."
        />
      )}
      <AmountInput
        label="Montant à transférer"
        value={amount}
        onChange={(typed) => {
          clearAlert();
          setAmount(atMostBalance(typed, balance));
        }}
        placeholder={formatMontant(balance)}
        disabled={targets.length === 0}
        action={
          balance > 0
            ? {
                label: (
                  <>
                    Tout transférer : <Num>{formatAriary(balance)}</Num>
                  </>
                ),
                onClick: () => setAmount(Math.floor(balance)),
              }
            : undefined
        }
        error={isTooMuch && '⚠ Solde insuffisant'}
      />
      <Field
        label="Motif (optionnel)"
        value={motive}
        onChange={setMotive}
        maxLength={120}
        placeholder="Ex : Approvisionnement caisse PDV…"
      />
      <Note
        tone="info"
        text={
          <>
            Le montant sera <strong>débité immédiatement</strong> de votre caisse, mais ne sera crédité au destinataire
            qu'après <strong>sa validation</strong>. En cas de refus, le montant vous est recrédité.
          </>
        }
      />
    </BottomSheet>
  );
}
