import { useEffect, useRef, useState } from 'react';
import { RoundButton } from '../kit/Button';
import { vibrate } from '../kit/gestures';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { platform, type Stop } from '../link/platform';
import type { SlipAction } from './offeredActions';

/** The sheet has slid away by then: what the action opens does not meet it. */
const ACTION_AFTER_MS = 200;

const FEW = 4;

/** The page's round button, and the sheet of what can be done with the slip. */
export function SlipActionsFab({ actions, hideWhenEmpty = true }: { actions: SlipAction[]; hideWhenEmpty?: boolean }) {
  const [open, setOpen] = useState(false);
  const cancelAction = useRef<Stop>(undefined);
  useEffect(() => () => cancelAction.current?.(), []);

  const visible = actions.filter((action) => action.visible);
  if (visible.length === 0 && hideWhenEmpty) return null;
  const choose = (action: SlipAction) => {
    vibrate(20);
    setOpen(false);
    cancelAction.current = platform.after(ACTION_AFTER_MS, action.onClick);
  };
  return (
    <>
      <RoundButton
        icon="actions"
        label="Actions"
        showsLabel
        onClick={() => {
          vibrate(15);
          setOpen(true);
        }}
      />
      {open && (
        <BottomSheet
          onClose={() => setOpen(false)}
          title="Actions disponibles"
          initialHeightPct={visible.length > FEW ? 70 : 50}
        >
          <div>
            {visible.map((action) => (
              <ActionSheetItem
                key={action.id}
                icon={action.icon}
                label={action.label}
                sub={action.description}
                ton={action.color ?? 'brand'}
                danger={action.danger}
                onClick={() => choose(action)}
              />
            ))}
          </div>
        </BottomSheet>
      )}
    </>
  );
}
