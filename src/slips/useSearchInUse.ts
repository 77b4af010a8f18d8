import { type FocusEvent, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { abonnerRechercheEnTete, isHeaderSearchOpen } from '../kit/lists/headerSearch';
import { platform, type Stop } from '../link/platform';

/** A tap on a row takes the focus from the field: nothing may move under the finger until the tap is over. */
const TAP_OVER_MS = 350;

/** Whether the user types in the header's search field; the handlers go on an element around the header. */
export function useSearchInUse() {
  const open = useSyncExternalStore(abonnerRechercheEnTete, isHeaderSearchOpen);
  const [focused, setFocused] = useState(false);
  const cancelEnd = useRef<Stop>(undefined);
  useEffect(() => () => cancelEnd.current?.(), []);

  return {
    inUse: open && focused,
    onFocus({ target }: FocusEvent) {
      if (!(target instanceof HTMLInputElement)) return;
      cancelEnd.current?.();
      setFocused(true);
    },
    onBlur({ target }: FocusEvent) {
      if (!(target instanceof HTMLInputElement)) return;
      cancelEnd.current = platform.after(TAP_OVER_MS, () => setFocused(false));
    },
  };
}
