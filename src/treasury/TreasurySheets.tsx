import { isTrue } from '../kit/reads/recordValues';
import { TreasuryMovementSheet } from './cash-entries/TreasuryMovementSheet';
import { TreasuryTransferSheet } from './cash-entries/TreasuryTransferSheet';
import type { useTreasuryDeletion } from './deleteTreasury';
import { CloseTreasurySheet } from './sessions/CloseTreasurySheet';
import { OpenTreasurySheet } from './sessions/OpenTreasurySheet';
import { printSessionReceipt } from './sessions/printSession';
import { TransferDecisionSheet } from './TransferDecisionSheet';
import { TreasuryFormSheet } from './TreasuryFormSheet';
import { TreasuryConfigSheet, TreasuryPrintSheet } from './TreasuryMenus';
import type { Treasury, TreasuryMovement, TreasuryTransfer } from './treasuryRecord';
import type { TransferAction } from './treasuryWrites';
import { resetTreasuriesCache } from './useTreasuries';

/** The sheet that is open on the page of a cash box. */
export type TreasurySheet =
  | { name: 'open' | 'close' | 'transfer' | 'form' | 'config' | 'print' }
  | { name: 'movement'; type: TreasuryMovement['type'] }
  | { name: 'decision'; transfer: TreasuryTransfer; action: TransferAction };

interface TreasurySheetsProps {
  sheet: TreasurySheet;
  /** As it was read last. */
  treasury: Treasury;
  /** As they were read last. */
  treasuries: { all: readonly Treasury[]; accessible: readonly Treasury[] };
  deletion: ReturnType<typeof useTreasuryDeletion>;
  refresh: () => unknown;
  /** Reads the cash box alone. */
  relire: () => Promise<Treasury | null>;
  onChange: (sheet?: TreasurySheet) => void;
}

export function TreasurySheets(props: TreasurySheetsProps) {
  const { sheet, treasury, treasuries, deletion, refresh, relire, onChange } = props;
  const end = { onSuccess: refresh, onDoubt: refresh, onClose: () => onChange() };
  const openOnes = (list: readonly Treasury[]) => list.filter(({ id, isOpen }) => isTrue(isOpen) && id !== treasury.id);
  switch (sheet.name) {
    case 'open':
      return <OpenTreasurySheet {...end} treasury={treasury} relire={relire} />;
    case 'movement':
      return <TreasuryMovementSheet {...end} treasury={treasury} type={sheet.type} />;
    case 'transfer':
      return <TreasuryTransferSheet {...end} fromTreasury={treasury} targets={openOnes(treasuries.accessible)} />;
    case 'close':
      return (
        <CloseTreasurySheet {...end} treasury={treasury} transferTargets={openOnes(treasuries.all)} relire={relire} />
      );
    case 'decision': {
      // The list does not know yet that this cash box has been opened on this page.
      const known = treasuries.accessible.map((other) =>
        other.id === treasury.id ? { ...other, ...treasury } : other,
      );
      return (
        <TransferDecisionSheet
          {...end}
          transfer={sheet.transfer}
          action={sheet.action}
          treasuries={known}
          all={treasuries.all}
        />
      );
    }
    case 'form':
      return (
        <TreasuryFormSheet
          treasury={treasury}
          onSaved={() => {
            resetTreasuriesCache();
            refresh();
          }}
          onClose={end.onClose}
        />
      );
    case 'config':
      return (
        <TreasuryConfigSheet
          isDeleting={deletion.deleting !== undefined}
          onEdit={() => onChange({ name: 'form' })}
          onDelete={() => {
            onChange();
            void deletion.remove(treasury);
          }}
          onClose={end.onClose}
        />
      );
    case 'print':
      return (
        <TreasuryPrintSheet
          title="Imprimer la fiche de recette"
          text={
            isTrue(treasury.isOpen)
              ? 'Fiche en cours (mouvements de la session ouverte)'
              : 'Fiche de la dernière clôture (avec billetage)'
          }
          onPrint={(paper) => {
            onChange();
            void printSessionReceipt(treasury, paper);
          }}
          onClose={end.onClose}
        />
      );
  }
}
