import type { ReactNode } from 'react';
import { DocumentSheet } from '../../journal/DocumentSheet';
import { ecritureAEnvoyer, lireEcriture } from '../../journal/marker';
import { NothingSent } from '../../journal/record';
import { useDocumentSend } from '../../journal/useDocumentSend';
import type { Press } from '../../journal/useGuardedSend';
import { Button } from '../../kit/Button';
import { formatAriary } from '../../kit/formats';
import { Num } from '../../kit/Num';
import { TotalLine } from '../../kit/TotalLine';
import { verifierDansBordereau } from '../../slips/documentsOnSlip';
import { noteRecorded } from '../../slips/recordedSinceRead';
import { SlipSubject } from '../../slips/SlipSubject';
import type { SlipReading } from '../../slips/useSlip';
import type { SlipChangeSheetProps } from '../changes/slipChange';
import { confirmReturnable } from '../confirmDue';
import { creditNoteId, type ReturnEntry, type ReturnKind, returnWrite, THIS_RETURN } from './returnWrite';

export interface ReturnSheetProps extends SlipChangeSheetProps {
  /** Each press reads the slip again. */
  reading: SlipReading;
  /** `recorded`: the return in words, for the page to tell. */
  onSuccess: (recorded?: string) => void;
}

/** What one opening of a return sheet sends, and what became of it or of an earlier one. */
export function useReturnSend(kind: ReturnKind, { slip, reading, onSuccess, onDoubt, onClose }: ReturnSheetProps) {
  const { send, earlier, ...sending } = useDocumentSend({
    type: kind,
    id: slip.id,
    check: (marker) => verifierDansBordereau(slip.id, creditNoteId(kind, marker), THIS_RETURN),
    failure: 'Erreur lors du retour',
    onSuccess,
    onDoubt,
    onClose,
  });
  const write = async (entry: ReturnEntry, press: Press) => {
    const { id } = ecritureAEnvoyer(kind, slip.id);
    await confirmReturnable(slip, reading.read);
    // Meanwhile the sheet has gone, and nobody would be told; or an earlier press is recorded, and this would be a second return.
    if (!press.isOpen() || lireEcriture(kind, slip.id)?.id !== id) throw new NothingSent();
    return returnWrite(press, kind, slip, entry);
  };
  const nouveau = () => {
    // The marker that stood for it goes: nobody pays what the slip owed before.
    noteRecorded(slip.id);
    void reading.read();
    earlier.nouveau();
  };
  return {
    ...sending,
    earlier: { ...earlier, nouveau },
    send: (entry: ReturnEntry) => send(entry, (press) => write(entry, press), entry.libelle),
  };
}

interface ReturnFrameProps {
  title: string;
  sheet: ReturnSheetProps;
  sending: ReturnType<typeof useReturnSend>;
  /** Without anything to return there is no button. */
  total?: { label: string; amount: number };
  canSend: boolean;
  onSend: () => void;
  children: ReactNode;
}

/** What both return sheets have around their lines. */
export function ReturnFrame({ title, sheet, sending, total, canSend, onSend, children }: ReturnFrameProps) {
  const { busy, isBlocked } = sending;
  return (
    <DocumentSheet
      title={title}
      sending={sending}
      ou="le bordereau"
      footer={
        total && (
          <>
            <TotalLine label={total.label}>
              <Num>{formatAriary(total.amount)}</Num>
            </TotalLine>
            <Button look="main" busy={busy} disabled={!canSend || isBlocked} onClick={onSend}>
              {busy ? 'Enregistrement…' : 'Enregistrer le retour'}
            </Button>
          </>
        )
      }
    >
      <SlipSubject slip={sheet.slip} />
      {children}
    </DocumentSheet>
  );
}

interface ReturnRowProps {
  name: ReactNode;
  /** Some of it comes back. */
  isChosen: boolean;
  /** What the customer gets for that. */
  credit: number;
  /** At the start of the row: prices and limits. */
  detail: ReactNode;
  /** The quantity with its buttons. */
  controls: ReactNode;
  /** What is to be said about it. */
  children?: ReactNode;
}

/** One product, bottle or crate that may come back. */
export const ReturnRow = ({ name, isChosen, credit, detail, controls, children }: ReturnRowProps) => (
  <div className={isChosen ? 'card card--pad return is-chosen' : 'card card--pad return'}>
    <p className="ledger__line">
      <span className="ledger__title">{name}</span>
      {credit > 0 && <Num className="ledger__amount is-success">{`−${formatAriary(credit)}`}</Num>}
    </p>
    <p className="action__sub">{detail}</p>
    <div className="return__controls">{controls}</div>
    {children}
  </div>
);
