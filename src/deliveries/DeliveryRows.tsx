import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { formatNombre } from '../kit/formats';
import type { IconName } from '../kit/icons';
import { LongList } from '../kit/lists/LongList';
import { useListPlace } from '../kit/lists/listPlace';
import { BandeauReessayer } from '../kit/reads/BandeauReessayer';
import { consigneRechercheBons } from '../kit/reads/consigneSuite';
import { classerErreurLecture } from '../kit/reads/erreurLecture';

/** How far back a list goes that is read page by page. */
interface ReadPages {
  /** The rows read so far, whatever is shown of them. */
  lus: number;
  isEnd: boolean;
  reading: boolean;
  onMore: () => unknown;
}

interface DeliveryRowsProps<Row> {
  /** Names the tab and what is searched for: another list begins with its first rows. */
  of: string;
  rows: readonly Row[];
  /** `enterAfter`: in ms, for the cards with which the page opens. */
  draw: (row: Row, index: number, enterAfter?: number) => ReactNode;
  isSearching: boolean;
  failure?: { cause: unknown };
  onRetry: () => void;
  none: { icon: IconName; title: string };
  pages?: ReadPages;
}

const STEP = 30;
const CARD_HEIGHT_PX = 130;

/** One tab of the deliveries, once something is known of it. */
export function DeliveryRows<Row>(props: DeliveryRowsProps<Row>) {
  const { of, rows, draw, isSearching, failure, onRetry, none, pages } = props;
  const place = useListPlace(of);
  const [shown, setShown] = useState(() => ({ of, limit: STEP * (1 + Math.floor(place.read() / STEP)) }));
  if (shown.of !== of) setShown({ of, limit: STEP });
  const { limit } = shown;
  const isOpening = useRef(true);
  useEffect(() => {
    isOpening.current = false;
  }, []);
  const isOpenEnded = pages !== undefined && !pages.isEnd;

  if (failure && rows.length === 0) {
    const { titre, message } = classerErreurLecture(failure.cause);
    return (
      <EmptyState variant="error" title={titre} message={message} action={{ label: 'Réessayer', onClick: onRetry }} />
    );
  }
  if (rows.length === 0 && !isOpenEnded) {
    return <EmptyState icon={none.icon} title={isSearching ? 'Aucun résultat' : none.title} />;
  }
  const rest = rows.length - limit;
  return (
    <>
      {failure && <BandeauReessayer erreur={failure.cause} onRetry={onRetry} />}
      {isOpenEnded && rows.length === 0 && <p className="deliveries__hint">{nothingSoFar(pages, isSearching)}</p>}
      {isOpenEnded && rows.length > 0 && isSearching && (
        <p className="deliveries__hint">
          {consigneRechercheBons({ lus: pages.lus, retenus: rows.length, affiches: limit })}
        </p>
      )}
      <LongList of={of} items={rows.slice(0, limit)} heightPx={CARD_HEIGHT_PX} place={place}>
        {(row, index) => draw(row, index, isOpening.current ? 25 * index : undefined)}
      </LongList>
      {rest > 0 ? (
        <Button onClick={() => setShown({ of, limit: limit + STEP })}>
          {`Afficher ${Math.min(STEP, rest)} de plus (${formatNombre(rest)} restants)`}
        </Button>
      ) : (
        isOpenEnded && (
          <Button busy={pages.reading} onClick={pages.onMore}>
            {pages.reading ? 'Lecture en cours…' : 'Charger plus (bons plus anciens)'}
          </Button>
        )
      )}
    </>
  );
}

function nothingSoFar({ lus, reading }: ReadPages, isSearching: boolean): string {
  const count = formatNombre(lus);
  if (isSearching) {
    return reading
      ? `Aucun résultat parmi les ${count} plus récents déjà lus. Lecture des plus anciens…`
      : `Aucun résultat parmi les ${count} plus récents déjà lus. Appuyez sur « Charger plus » pour remonter.`;
  }
  return reading
    ? `Aucun BL facturé de cet entrepôt parmi les ${count} plus récents déjà lus. Lecture des plus anciens…`
    : `Aucun BL facturé de cet entrepôt parmi les ${count} plus récents déjà lus. Appuyez sur « Charger plus » pour remonter.`;
}
