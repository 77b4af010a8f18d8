import { useEffect, useRef, useState } from 'react';
import { watchLostAnswers } from '../journal/lostAnswers';
import { useGo } from '../kit/go';
import { DocumentLockBlocker } from '../kit/locks/DocumentLockBlocker';
import type { FormatPapier } from '../kit/printing/printing';
import { BusyOverlay } from '../kit/sheets/BusyOverlay';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { usePermissions } from '../shell/rights';
import { marquerBordereauxPerimes, relireBordereauxSiPerimes } from '../slips/slipsStore';
import { archiveSlip } from './archiveSlip';
import { changedElsewhere } from './changedElsewhere';
import { offeredActions } from './offeredActions';
import { SlipActionsFab } from './SlipActions';
import { SlipPackagingSheet } from './SlipPackagingSheet';
import { type OpenSheet, SLIP_SHEETS, type SlipSheet, sheetRule } from './slipSheets';
import { printSlipStatement } from './slipStatement';
import { type RemainderNotice, solderPetitReste } from './solderPetitReste';

interface SlipCommandsProps extends Omit<SlipSheet, 'close' | 'refresh'> {
  /** The slip follows the split rule of version 1.3.68. */
  rule1368: boolean;
  open: OpenSheet | undefined;
  onOpen: (sheet?: OpenSheet) => void;
  onNotice: (notice?: RemainderNotice) => void;
}

/** The button with the slip's actions, and the sheets and questions that they open. */
export function SlipCommands({ rule1368, open, onOpen, onNotice, ...shown }: SlipCommandsProps) {
  const { slip, balance, aggregates, reading } = shown;
  const { read } = reading;
  const close = () => onOpen();
  const sheet = open && open !== 'packaging' ? sheetRule(open, slip) : undefined;
  const changes = sheet !== undefined;
  useEffect(() => {
    // Another phone may have changed the slip since it was read: what the sheet shows follows.
    if (changes) void read();
  }, [changes, read]);
  const refresh = async () => {
    marquerBordereauxPerimes({ relire: false });
    await read();
    relireBordereauxSiPerimes();
  };
  const reread = async () => {
    const after = await read();
    if (!after) throw new Error('The slip could not be read again');
    return sheet?.restsOnSlip === true && changedElsewhere(slip, after);
  };

  const { can, isAdmin } = usePermissions();
  const go = useGo();
  const [busy, setBusy] = useState<string>();
  const [lostAnswers] = useState(watchLostAnswers);
  const flow = { confirm: useConfirm(), setBusy, refresh, can, lostAnswers };
  const alone = useOneAtATime();

  const print = (paper: FormatPapier) => balance && printSlipStatement(slip, balance, paper, { rule1368 });

  const actions = offeredActions({
    slip,
    balance,
    can,
    isAdmin,
    commands: {
      ...sheetCommands(onOpen),
      petit_reste: alone(async () => {
        onNotice(undefined);
        if (balance) onNotice(await solderPetitReste(slip, balance, flow));
      }),
      archive: alone(async () => {
        if (!(await archiveSlip(slip, flow))) return;
        marquerBordereauxPerimes();
        go('/bordereaux');
      }),
      print_58: () => print('58mm'),
      print_88: () => print('88mm'),
    },
  });

  return (
    <>
      <SlipActionsFab actions={actions} />
      {sheet && (
        <DocumentLockBlocker
          docType="settlement"
          docId={slip.id}
          title={`Bordereau #${slip.number || slip.id}`}
          onBlocked={() => {
            close();
            // What the other station has changed shows, and what was recorded here without an answer.
            void read();
          }}
          relire={reread}
        >
          {sheet.draw({ ...shown, close, refresh })}
        </DocumentLockBlocker>
      )}
      {open === 'packaging' && <SlipPackagingSheet onClose={close} aggregates={aggregates} />}
      {busy && <BusyOverlay message={busy} />}
    </>
  );
}

/** A command for each sheet. */
const sheetCommands = (open: (sheet: OpenSheet) => void) =>
  Object.fromEntries(
    (Object.keys(SLIP_SHEETS) as (keyof typeof SLIP_SHEETS)[]).map((name) => [name, () => open(name)]),
  );

/** Of the commands made with it one runs at a time: a second tap meanwhile does nothing. */
function useOneAtATime() {
  const running = useRef(false);
  return (command: () => Promise<void>) => async () => {
    if (running.current) return;
    running.current = true;
    try {
      await command();
    } finally {
      running.current = false;
    }
  };
}
