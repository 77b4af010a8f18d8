import { useState } from 'react';
import { messageErreurEcriture } from '../../journal/sendRequest';
import { formatAriary } from '../../kit/formats';
import { Note, NoteButton } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { listOf } from '../../kit/reads/reads';
import { useRead } from '../../kit/reads/useRead';
import { PickerField, PickerSheet } from '../../kit/sheets/PickerSheet';
import { apiRequest } from '../../link/apiRequest';
import { currentUser } from '../../link/session';
import type { PaymentMethod } from '../../slips/slipRecord';
import { type Treasury, treasuryType } from '../../treasury/treasuryRecord';
import { covers, treasuriesFor, usableTreasuries } from './paymentEntry';

/** The treasury that a payment leaves. Each read of the list chooses one, where none is chosen yet. */
export function usePaymentSource(method: PaymentMethod) {
  const [chosenId, choose] = useState('');
  const read = useRead({
    of: 'treasuries',
    read: async () => usableTreasuries(listOf<Treasury>(await apiRequest('/treasuries')), currentUser()),
    accept: (usable) => choose((before) => before || (treasuriesFor(method, usable)[0]?.id ?? '')),
  });
  const usable = read.data ?? [];
  const suitable = treasuriesFor(method, usable);
  return { read, usable, suitable, choose, treasury: suitable.find(({ id }) => id === chosenId) };
}

interface PaymentSourceProps {
  source: ReturnType<typeof usePaymentSource>;
  total: number;
}

export function PaymentSource({ source, total }: PaymentSourceProps) {
  const { read, usable, suitable, treasury, choose } = source;
  const [isChoosing, setChoosing] = useState(false);
  const isShort = treasury !== undefined && !covers(treasury, total);
  return (
    <div className="stack">
      <PickerField
        label="Caisse source"
        required
        placeholder={placeholderOf(source)}
        displayValue={
          treasury && (
            <>
              <Name>{treasury.name}</Name>
              {' · '}
              <Num>{formatAriary(treasury.balance)}</Num>
            </>
          )
        }
        error={!read.loading && (!treasury || isShort)}
        disabled={suitable.length === 0}
        onClick={() => setChoosing(true)}
      />
      {isChoosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title="Caisse source"
          options={suitable.map((option) => ({
            value: option.id,
            label: option.name,
            sublabel: `Solde : ${formatAriary(option.balance)}`,
            translate: 'sublabel',
            icon: treasuryType(option).icon,
            disabled: !covers(option, total),
          }))}
          value={treasury?.id ?? ''}
          onChange={choose}
        />
      )}
      {read.error && (
        <Note
          tone="error"
          icon={read.reading ? 'waiting' : undefined}
          text={`Les caisses n’ont pas pu être lues (${messageErreurEcriture(read.cause, 'lecture impossible')}). Rien n’a été payé.`}
          button={<NoteButton action={() => void read.refresh()}>Réessayer</NoteButton>}
        />
      )}
      {read.data && !read.error && usable.length === 0 && (
        <Note
          tone="warning"
          text="Aucune caisse n’est ouverte par vous ou affectée à vous. Ouvrez une caisse ou demandez à un administrateur de vous en affecter une : rien ne peut être payé d’ici."
        />
      )}
      {isShort && (
        <Note
          tone="error"
          text={`Solde insuffisant : caisse ${formatAriary(treasury.balance)} < ${formatAriary(total)}`}
        />
      )}
    </div>
  );
}

function placeholderOf({ read, suitable }: PaymentSourceProps['source']): string {
  if (read.loading) return 'Chargement…';
  // A note tells that they could not be read.
  return suitable.length > 0 || !read.data ? '— Sélectionner —' : 'Aucune caisse ouverte par vous ou affectée à vous';
}
