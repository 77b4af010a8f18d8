import { useEffect, useRef, useState } from 'react';
import { BusyOverlay } from '../kit/BusyOverlay';
import { useConfirm } from '../kit/ConfirmProvider';
import { DocumentLockBlocker } from '../kit/DocumentLockBlocker';
import { useGo } from '../kit/go';
import { usePermissions } from '../shell/rights';
import { marquerBordereauxPerimes, relireBordereauxSiPerimes } from '../slips/slipsStore';
import { archiveSlip } from './archiveSlip';
import { changedElsewhere } from './changedElsewhere';
import { offeredActions } from './offeredActions';
import { SlipActionsFab } from './SlipActions';
import { SLIP_SHEETS, type SlipSheet, type SlipSheetName } from './slipSheets';
import { type RemainderNotice, solderPetitReste } from './solderPetitReste';

interface SlipCommandsProps extends Pick<SlipSheet, 'slip' | 'balance' | 'balanceOf' | 'reading'> {
  onNotice: (notice?: RemainderNotice) => void;
}

/** The button with the slip's actions, and the sheets and questions that they open. */
export function SlipCommands({ slip, balance, balanceOf, reading, onNotice }: SlipCommandsProps) {
  const { read } = reading;
  const [sheet, setSheet] = useState<SlipSheetName>();
  const close = () => setSheet(undefined);
  useEffect(() => {
    // Another phone may have changed the slip since it was read: what the sheet shows follows.
    if (sheet) void read();
  }, [sheet, read]);
  const refresh = async () => {
    marquerBordereauxPerimes({ relire: false });
    await read();
    relireBordereauxSiPerimes();
  };
  const reread = async () => {
    const after = await read();
    if (!after) throw new Error('The slip could not be read again');
    return changedElsewhere(slip, after);
  };

  const { can, isAdmin } = usePermissions();
  const go = useGo();
  const [busy, setBusy] = useState<string>();
  const flow = { confirm: useConfirm(), setBusy, refresh, can };
  const alone = useOneAtATime();

  const actions = offeredActions({
    slip,
    balance,
    can,
    isAdmin,
    commands: {
      ...sheetCommands(setSheet),
      petit_reste: alone(async () => {
        onNotice(undefined);
        if (balance) onNotice(await solderPetitReste(slip, balance, flow));
      }),
      archive: alone(async () => {
        if (!(await archiveSlip(slip, flow))) return;
        marquerBordereauxPerimes();
        go('/bordereaux');
      }),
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
          onBlocked={close}
          relire={reread}
        >
          {SLIP_SHEETS[sheet]({ slip, balance, balanceOf, reading, close, refresh })}
        </DocumentLockBlocker>
      )}
      <BusyOverlay open={busy !== undefined} message={busy} />
    </>
  );
}

/** A command for each sheet. */
const sheetCommands = (open: (name: SlipSheetName) => void) =>
  Object.fromEntries((Object.keys(SLIP_SHEETS) as SlipSheetName[]).map((name) => [name, () => open(name)]));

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
