import { useState } from 'react';
import { isTrue } from '../../kit/reads/recordValues';
import type { Treasury } from '../treasuryRecord';

/**
 * The cash box that a sheet opens or closes, as it was read last before that was done: an earlier press may have done it,
 * and a repeat has to be known again.
 */
export function useSessionToChange(read: Treasury): Treasury {
  const [shown, show] = useState(read);
  if (shown !== read && isTrue(read.isOpen) === isTrue(shown.isOpen)) show(read);
  return shown;
}
