import { memo, useEffect, useRef } from 'react';
import { type ListPlace, LongList } from '../kit/LongList';
import { CatalogueCard, type CatalogueCardProps } from './CatalogueCard';
import type { CatalogueItem } from './catalogueKinds';

interface CatalogueRowsProps extends Pick<CatalogueCardProps, 'kind' | 'onOpen' | 'onActions'> {
  items: readonly CatalogueItem[];
  /** Names what chose these records: with another search, another list begins. */
  chosenBy: string;
  /** How much lies here, by id; nothing when that could not be read. */
  stocks: ReadonlyMap<string, number> | undefined;
  familyOf: (category: string | null | undefined) => string;
}

const CARD_HEIGHT_PX = 128;

/** Each new choice begins with its first record. */
const FROM_TOP: ListPlace = { read: () => 0, write() {} };

/** The cards of the list. A typed letter is drawn before them. */
export const CatalogueRows = memo(function CatalogueRows({
  items,
  chosenBy,
  stocks,
  familyOf,
  ...card
}: CatalogueRowsProps) {
  // Only the first cards of the page enter one after another, not those that a search brings.
  const isOpening = useRef(true);
  useEffect(() => {
    isOpening.current = false;
  }, []);
  return (
    <LongList key={chosenBy} items={items} heightPx={CARD_HEIGHT_PX} place={FROM_TOP}>
      {(item, index) => (
        <CatalogueCard
          key={item.id}
          item={item}
          stock={stocks && (stocks.get(item.id) ?? 0)}
          family={familyOf(item.category)}
          index={index}
          isOpening={isOpening}
          {...card}
        />
      )}
    </LongList>
  );
});
