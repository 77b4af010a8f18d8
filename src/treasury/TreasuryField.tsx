import { useState } from 'react';
import { formatAriary } from '../kit/formats';
import { Note, NoteButton } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { PickerField, PickerSheet } from '../kit/sheets/PickerSheet';
import type { Treasury } from './treasuryRecord';
import type { PayingMethod } from './usableTreasuries';
import type { TreasuriesState } from './useTreasuries';

/** Why nothing can be chosen, by the way the money is paid. */
const NONE_USABLE: Record<PayingMethod, string> = {
  cash: "Aucune caisse ouverte — ouvrez votre caisse depuis l'onglet « Caisse » pour encaisser en espèces.",
  mobile_money: 'Aucune caisse Mobile Money assignée à votre compte.',
  check: 'Aucune caisse bancaire assignée à votre compte.',
  transfer: 'Aucune caisse bancaire assignée à votre compte.',
};

interface TreasuryFieldProps {
  method: PayingMethod;
  /** Those that take money paid this way. */
  usable: readonly Treasury[];
  read: Pick<TreasuriesState, 'relecture' | 'error' | 'refresh'>;
  chosen: Treasury | undefined;
  onChoose: (id: string) => void;
}

/** The treasury that a payment goes into, or comes out of. */
export function TreasuryField({ method, usable, read, chosen, onChoose }: TreasuryFieldProps) {
  const [choosing, setChoosing] = useState(false);
  if (usable.length === 0) {
    return (
      <div className="field">
        <span className="field__label">Caisse</span>
        <NothingToChoose method={method} {...read} />
      </div>
    );
  }
  return (
    <>
      <PickerField
        label="Caisse"
        placeholder="— Sélectionner une caisse —"
        displayValue={
          chosen && (
            // The balance moves to the next line rather than being cut. Plain spans, because the row's gaps follow its direction.
            <span className="meta__row">
              <span>
                <Name>{chosen.name}</Name>
              </span>
              <span>
                <span className="meta__dot"> · </span>
                <Num>{formatAriary(chosen.balance)}</Num>
              </span>
            </span>
          )
        }
        onClick={() => setChoosing(true)}
      />
      {choosing && (
        <PickerSheet
          onClose={() => setChoosing(false)}
          title="Choisir une caisse"
          options={usable.map(({ id, name, balance }) => ({ value: id, label: name, sublabel: formatAriary(balance) }))}
          value={chosen?.id ?? ''}
          onChange={onChoose}
        />
      )}
    </>
  );
}

function NothingToChoose({ method, ...read }: TreasuryFieldProps['read'] & { method: PayingMethod }) {
  if (read.relecture || read.error) return <UnreadTreasuries {...read} />;
  return <Note tone="warning" text={NONE_USABLE[method]} />;
}

/** In place of a choice, until the list is read. */
export const UnreadTreasuries = ({ relecture, refresh }: Pick<TreasuriesState, 'relecture' | 'refresh'>) =>
  relecture ? (
    <Note icon="waiting" text="Chargement…" />
  ) : (
    <Note
      tone="error"
      text="La liste des caisses n’a pas pu être lue (connexion perdue ou refusée)."
      button={<NoteButton action={() => void refresh()}>Réessayer</NoteButton>}
    />
  );
