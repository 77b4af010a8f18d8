import { useDeferredValue, useEffect, useRef } from 'react';
import { onApproach } from '../kit/approach';
import { useLatest } from '../kit/useLatest';
import { SlipRow } from './SlipRow';
import { countOfClient, isFirstOfClient } from './slipList';
import type { ServerSlip } from './slipRecord';

interface SlipRowsProps {
  slips: readonly ServerSlip[];
  /** Names what chose these slips: with other filters, another list begins. */
  filters: string;
  /** How many of them are drawn. */
  visibleCount: number;
  onOpen: (id: string) => void;
  /** The end of the drawn rows is near. */
  onMore: () => void;
}

/** They fill a screen: after a change of the filters they are drawn first, and the other rows right after. */
const FIRST_ROWS = 6;

/** The rows of the slip list, which belong to its scrolling container. */
export function SlipRows({ slips, filters, visibleCount, onOpen, onMore }: SlipRowsProps) {
  const complete = useDeferredValue(filters) === filters;
  const rows = slips.slice(0, complete ? visibleCount : FIRST_ROWS);
  return (
    <>
      {rows.map((slip, idx) => {
        const isFirst = isFirstOfClient(slips, idx);
        return (
          <SlipRow
            key={slip.id}
            slip={slip}
            idx={idx}
            isFirstOfClient={isFirst}
            groupCount={isFirst ? countOfClient(slips, idx) : 0}
            onOpen={onOpen}
          />
        );
      })}
      {complete && rows.length < slips.length && <MoreRows key={rows.length} onNear={onMore} />}
    </>
  );
}

/** Calls once, when it comes near the visible part of the list. */
function MoreRows({ onNear }: { onNear: () => void }) {
  const marker = useRef<HTMLParagraphElement>(null);
  const near = useLatest(onNear);
  useEffect(() => onApproach(marker.current!, 200, () => near.current()), [near]);
  return (
    <p ref={marker} className="slips__more">
      Chargement…
    </p>
  );
}
