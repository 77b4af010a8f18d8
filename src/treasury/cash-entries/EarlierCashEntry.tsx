import { BandeauSaisieEnDoute } from '../../journal/BandeauSaisieEnDoute';
import { Note } from '../../kit/Note';
import type { CashEntryKind } from './cashEntries';
import type { SaisieControl } from './useSaisieEnDoute';

interface EarlierCashEntryProps<E> {
  kind: CashEntryKind<E>;
  doubt: SaisieControl<E>;
  /** What became of the last press. */
  info: string | undefined;
  /** Fills the fields with an entry that was never received. */
  onRefill: (entry: E) => void;
}

/** What the sheet of a cash entry tells of an earlier one, above its fields. */
export function EarlierCashEntry<E>({ kind, doubt, info, onRefill }: EarlierCashEntryProps<E>) {
  const { saisie, reverifier, nouvelle, fermer } = doubt;
  return (
    <>
      {saisie && (
        <BandeauSaisieEnDoute
          saisie={saisie}
          libelle={kind.label(saisie.contenu)}
          onReprendre={() => {
            onRefill(saisie.contenu);
            fermer();
          }}
          onReverifier={() => void reverifier()}
          onNouvelle={nouvelle}
          onFermer={fermer}
        />
      )}
      {info && <Note tone="info" text={info} />}
    </>
  );
}
