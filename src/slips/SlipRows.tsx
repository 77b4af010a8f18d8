import { useEffect, useRef } from 'react';
import { useOpening } from '../kit/lists/entrance';
import { type ListPlace, LongList } from '../kit/lists/LongList';
import { useLatest } from '../kit/useLatest';
import { onApproach } from './approach';
import { ROW_PX } from './listViewState';
import { SlipRow } from './SlipRow';
import { countOfClient, isFirstOfClient } from './slipList';
import type { ServerSlip } from './slipRecord';

interface SlipRowsProps {
  slips: readonly ServerSlip[];
  /** Names what chose these slips: with other filters, another list begins. */
  filters: string;
  /** How many of them the list holds so far. */
  visibleCount: number;
  place: ListPlace;
  onOpen: (id: string) => void;
  /** The end of the list is near. */
  onMore: () => void;
}

/** The rows of the slip list, which belong to its scrolling container. */
export function SlipRows({ slips, filters, visibleCount, place, onOpen, onMore }: SlipRowsProps) {
  const opening = useOpening();
  return (
    <>
      <LongList items={slips.slice(0, visibleCount)} of={filters} heightPx={ROW_PX} place={place}>
        {(slip, idx) => {
          const isFirst = isFirstOfClient(slips, idx);
          return (
            <SlipRow
              key={slip.id}
              slip={slip}
              idx={idx}
              isFirstOfClient={isFirst}
              groupCount={isFirst ? countOfClient(slips, idx) : 0}
              opening={opening}
              onOpen={onOpen}
            />
          );
        }}
      </LongList>
      {visibleCount < slips.length && <MoreRows key={visibleCount} onNear={onMore} />}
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
