import { type ReactNode, type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { BandeauAvis, type FormNotice } from '../../kit/BandeauAvis';
import { IconButton } from '../../kit/Button';
import { EmptyState } from '../../kit/EmptyState';
import { SearchField } from '../../kit/fields/SearchField';
import { vibrate } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { LongList } from '../../kit/lists/LongList';
import { Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { platform } from '../../link/platform';
import { ProductFamiliesNotice } from '../ProductFamiliesNotice';
import type { ProductFamilies } from '../useProductFamilies';
import { type FamilyHeading, headingAt } from './searchArticles';
import '../../kit/entry/entry.css';
import './articleEntry.css';

interface ArticleSearchProps {
  search: string;
  onSearch: (text: string) => void;
  onClose: () => void;
  /** Whose articles, and for where. */
  subtitle?: ReactNode;
  additions: Additions;
  notices: readonly FormNotice[];
  families: ProductFamilies;
  loading: boolean;
  /** Why there is nothing to search, or null. */
  error: string | null;
  onReload: () => void;
  /** What was found, an `ArticleResults`. */
  children: ReactNode;
}

/** The search from which one article after the other is put into a document. */
export function ArticleSearch({
  search,
  onSearch,
  onClose,
  subtitle,
  additions: { field, feedback },
  notices,
  families,
  loading,
  error,
  onReload,
  children,
}: ArticleSearchProps) {
  const [showsNotices, setShowsNotices] = useState(false);
  useEffect(() => vibrate(8), []);
  return (
    <BottomSheet
      onClose={onClose}
      initialHeightPct={95}
      header={
        <>
          <div className="article-search__head">
            {feedback && (
              <p className="article-search__feedback" role="status">
                {feedback}
              </p>
            )}
            {/* It keeps its room: the list below must not jump. */}
            <div className={feedback ? 'article-search__title is-covered' : 'article-search__title'}>
              <Icon name="search" />
              <div>
                <h2 className="sheet__title">Rechercher un article</h2>
                {subtitle && <p className="action__sub">{subtitle}</p>}
              </div>
            </div>
            <IconButton icon="close" label="Fermer la recherche" onClick={onClose} />
          </div>
          <SearchField
            ref={field}
            value={search}
            onChange={onSearch}
            placeholder="Produit, code, catégorie…"
            ariaLabel="Rechercher un article"
            autoFocus
          />
        </>
      }
    >
      <BandeauAvis avis={notices} deplies={showsNotices} onBasculer={() => setShowsNotices(!showsNotices)} />
      <ProductFamiliesNotice error={families.error} hasRows={families.rows !== null} onRetry={families.reload} />
      {loading && (
        <p className="entry-waiting">
          <Icon name="waiting" size={16} />
          <span>Chargement du catalogue…</span>
        </p>
      )}
      {!loading && error !== null && (
        <EmptyState variant="error" message={error} action={{ label: 'Recharger', onClick: onReload }} />
      )}
      {!loading && error === null && children}
    </BottomSheet>
  );
}

interface ArticleResultsProps<Row> {
  /** Each family, then its articles. */
  rows: readonly (FamilyHeading | Row)[];
  search: string;
  /** Usual height of an article. */
  heightPx: number;
  /** In place of the rows when there are none, for a reason that the search does not know. */
  empty?: ReactNode;
  /** Draws one article, its `key` included. */
  children: (row: Row) => ReactNode;
}

/**
 * The articles under their families. The heading of those in sight stays above them: the one in the list goes with the rows
 * around it.
 */
export function ArticleResults<Row extends object>({
  rows,
  search,
  heightPx,
  empty,
  children,
}: ArticleResultsProps<Row>) {
  const [passed, setPassed] = useState<FamilyHeading>();
  const place = useMemo(
    () => ({ read: () => 0, write: (row: number) => setPassed(headingAt(rows, Math.floor(row))) }),
    [rows],
  );
  const heading = passed ?? headingAt(rows, 0);
  if (!heading) return empty ?? <p className="picker__none">{search ? 'Aucun produit trouvé' : 'Catalogue vide'}</p>;
  return (
    <div>
      <div className="article-search__heading" aria-hidden="true">
        <Heading {...heading} />
      </div>
      <LongList items={rows} heightPx={heightPx} place={place}>
        {(row) => ('family' in row ? <Heading key={`#${row.family}`} {...row} /> : children(row))}
      </LongList>
    </div>
  );
}

const Heading = ({ family, count }: FamilyHeading) => (
  <h3 className="article-search__family">
    <span>{family}</span> <Num>({count})</Num>
  </h3>
);

const FEEDBACK_MS = 4_000;
/** The sheet of the article has slid away. */
const REFOCUS_MS = 250;

interface Additions {
  field: RefObject<HTMLInputElement | null>;
  /** In place of the title for a while after each addition. */
  feedback: string | false;
}

/** Counts the articles added since the search was opened, tells so for a while, and leads back to the search field. */
export function useAdditions(inWords: (count: number) => string): Additions & { countAddition: () => void } {
  const field = useRef<HTMLInputElement>(null);
  const [added, setAdded] = useState(0);
  const [forgotten, setForgotten] = useState(0);
  useEffect(() => {
    if (added === 0) return;
    const stops = [
      platform.after(FEEDBACK_MS, () => setForgotten(added)),
      platform.after(REFOCUS_MS, () => {
        field.current?.focus();
        field.current?.select();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [added]);
  return { field, feedback: added > forgotten && inWords(added), countAddition: () => setAdded(added + 1) };
}
