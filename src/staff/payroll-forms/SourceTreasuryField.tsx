import { PickedField } from '../../kit/fields/PickedField';
import { formatAriary } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { UnreadTreasuries } from '../../treasury/TreasuryField';
import type { Treasury } from '../../treasury/treasuryRecord';
import type { TreasuriesState } from '../../treasury/useTreasuries';

interface SourceTreasuryFieldProps {
  /** Whence money can be taken; a stored treasury that is closed by now is found among `all`. */
  treasuries: TreasuriesState;
  value: string;
  onChange: (id: string) => void;
}

/** Whence an employee is paid. */
export function SourceTreasuryField({ treasuries, value, onChange }: SourceTreasuryFieldProps) {
  const { open, all, relecture, error } = treasuries;
  const chosen = all.find(({ id }) => id === value);
  if (!chosen && open.length === 0 && (relecture || error !== null)) {
    return (
      <div className="field">
        <span className="field__label">Caisse source</span>
        <UnreadTreasuries {...treasuries} />
      </div>
    );
  }
  return (
    <PickedField
      label="Caisse source"
      leadingIcon="treasury"
      placeholder={open.length === 0 ? 'Aucune caisse ouverte' : '— Sélectionner —'}
      disabled={open.length === 0}
      searchable={false}
      displayValue={chosen && <TreasuryLine treasury={chosen} />}
      options={open.map(({ id, name, balance, type }) => ({
        value: id,
        label: name,
        sublabel: `${formatAriary(balance)} · ${type || 'cash'}`,
      }))}
      value={value}
      onChange={onChange}
    />
  );
}

/** The balance moves to the next line rather than being cut. */
const TreasuryLine = ({ treasury: { name, balance } }: { treasury: Treasury }) => (
  <span className="meta__row">
    <span>
      <Name>{name}</Name>
    </span>
    <span>
      <span className="meta__dot"> · </span>
      <Num>{formatAriary(balance)}</Num>
    </span>
  </span>
);
