import type { ReactNode } from 'react';
import { Button } from '../kit/Button';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { LongList } from '../kit/lists/LongList';
import { BandeauReessayer } from '../kit/reads/BandeauReessayer';
import type { DatedPages } from '../kit/reads/useDatedPages';
import type { SupplierFilter } from './supplierFilters';

/** What such a tab is given by its page. */
export interface PagedTabProps<Row> {
  /** `shown`: the rows that the filters keep. */
  pages: DatedPages<Row> & { shown: readonly Row[] };
  /** What is typed has not been asked for yet: that nothing is found says nothing. */
  isTyping: boolean;
  /** Names the filters: other ones begin another list. */
  of: string;
  filter: SupplierFilter;
  onClearFilter: () => void;
  onOpen: (row: Row) => void;
}

interface PagedRowsProps<Row> extends Pick<PagedTabProps<Row>, 'pages' | 'isTyping' | 'of'> {
  /** The title of a failed read. */
  failed: string;
  /** On the button that reads further back. */
  more: string;
  /** While there are older rows: how far back those shown go. */
  hint?: string;
  /** In place of the rows. */
  empty: ReactNode;
  /** The same as `hint`, below `empty`. */
  emptyHint?: string;
  /** Draws one row, its `key` included. */
  children: (row: Row) => ReactNode;
}

const CARD_HEIGHT_PX = 68;

/** The rows of a tab that is read page by page. */
export function PagedRows<Row>(props: PagedRowsProps<Row>) {
  const { pages, isTyping, of, failed, more, hint, empty, emptyHint, children } = props;
  const { shown, isEnd, wasRead, reading, failure, readNext, retry } = pages;
  const isEmpty = shown.length === 0;
  const hasOlder = wasRead && !isEnd;
  const moreButton = hasOlder && !failure && (
    <Button busy={reading !== undefined} onClick={readNext}>
      {reading ? 'Lecture en cours…' : more}
    </Button>
  );

  const rows = () => {
    if (!isEmpty) {
      return (
        <>
          <LongList items={shown} of={of} heightPx={CARD_HEIGHT_PX}>
            {children}
          </LongList>
          {moreButton}
          {hasOlder && hint && <p className="paper-hint">{hint}</p>}
        </>
      );
    }
    if (failure) return null;
    if (reading || isTyping) return <ListSkeleton rows={4} />;
    return (
      <>
        {empty}
        {hasOlder && <p className="paper-hint">{emptyHint}</p>}
        {moreButton}
      </>
    );
  };

  return (
    <>
      {failure && <BandeauReessayer titre={failed} erreur={failure.cause} onRetry={retry} />}
      {rows()}
    </>
  );
}
