import { useEffect, useState } from 'react';
import type { ListPlace } from '../kit/lists/LongList';
import { pageCache } from '../kit/reads/caches';
import { useLatest } from '../kit/useLatest';

/** Where the list stood when a slip was opened out of it. */
const left = pageCache<{ list: string; row: number }>('agenda.place', 'sessionEnd');

export interface AgendaPlace extends ListPlace {
  /** A slip is about to be opened. */
  leave(): void;
}

/** Who comes back from a slip goes on where he was, one customer after the other. `list`: names what chose its slips. */
export function useAgendaPlace(list: string): AgendaPlace {
  const latest = useLatest(list);
  useEffect(() => left.clear(), []);
  const [place] = useState((): AgendaPlace => {
    const returned = left.read();
    let row: number | undefined;
    return {
      read: () => (row === undefined && returned?.list === latest.current ? returned.row : 0),
      write(now) {
        row = now;
      },
      leave: () => left.write({ list: latest.current, row: row ?? 0 }),
    };
  });
  return place;
}
