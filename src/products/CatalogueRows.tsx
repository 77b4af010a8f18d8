import { memo } from 'react';
import { useOpening } from '../kit/lists/entrance';
import { LongList } from '../kit/lists/LongList';
import { useListPlace } from '../kit/lists/listPlace';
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

/** The cards of the list. A typed letter is drawn before them. */
export const CatalogueRows = memo(function CatalogueRows({
  items,
  chosenBy,
  stocks,
  familyOf,
  ...card
}: CatalogueRowsProps) {
  const isOpening = useOpening();
  const place = useListPlace(chosenBy);
  return (
    <LongList items={items} of={chosenBy} heightPx={CARD_HEIGHT_PX} place={place}>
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
