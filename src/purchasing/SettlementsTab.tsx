import { memo } from 'react';
import { SmallButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { formatDateHeure } from '../kit/formats';
import { LongList } from '../kit/lists/LongList';
import { Note } from '../kit/Note';
import { numberOrIdRef } from '../supplier-settlements/settlementRecord';
import { isPending } from './merge/settlementMerge';
import type { MergeSelection } from './merge/useMergeSelection';
import { PaperCard } from './PaperCard';
import { currencyOf, type SupplierSettlement, settlementStatusChip } from './supplierRecord';

interface SettlementsTabProps {
  /** Those that the filters keep. */
  settlements: readonly SupplierSettlement[];
  /** He has some, whatever the filters keep. */
  hasAny: boolean;
  /** Names the filters: other ones begin another list. */
  of: string;
  mayMerge: boolean;
  selection: MergeSelection;
  onOpen: (settlement: SupplierSettlement) => void;
}

const CARD_HEIGHT_PX = 84;

/** What the business owes the supplier. */
export function SettlementsTab({ settlements, hasAny, of, mayMerge, selection, onOpen }: SettlementsTabProps) {
  const { ids, currency } = selection;
  if (!hasAny) {
    return (
      <EmptyState
        icon="supplier-slips"
        title="Aucun bordereau"
        message="Les bordereaux apparaîtront après création depuis une commande reçue."
      />
    );
  }
  if (settlements.length === 0) {
    return <EmptyState title="Aucun résultat" message="Aucun bordereau ne correspond à ces filtres." />;
  }
  const isOther = (settlement: SupplierSettlement) => currency !== undefined && currencyOf(settlement) !== currency;
  const offersMerge = mayMerge && (ids !== undefined || settlements.filter(isPending).length > 1);
  return (
    <>
      {offersMerge && (
        <div className="merge-line">
          <span>{ids ? selectedText(selection.chosen.length) : countText(settlements.length)}</span>
          {ids ? (
            <SmallButton onClick={selection.end}>Annuler</SmallButton>
          ) : (
            <SmallButton icon="merge" onClick={selection.begin}>
              Sélectionner pour fusion
            </SmallButton>
          )}
        </div>
      )}
      <LongList items={settlements} of={of} heightPx={CARD_HEIGHT_PX}>
        {(settlement) => {
          const mayChoose = isPending(settlement) && !isOther(settlement);
          return (
            <SettlementCard
              key={settlement.id}
              settlement={settlement}
              choice={ids && (mayChoose ? (ids.has(settlement.id) ? 'chosen' : 'free') : 'closed')}
              onClick={ids ? selection.toggle : onOpen}
            />
          );
        }}
      </LongList>
      {ids && settlements.some((settlement) => isPending(settlement) && isOther(settlement)) && (
        <Note text="Les bordereaux en cours dans une autre devise ne sont pas proposés : une facture ne change pas de devise." />
      )}
    </>
  );
}

const selectedText = (count: number): string => (count > 1 ? `${count} sélectionnés` : `${count} sélectionné`);
const countText = (count: number): string => (count > 1 ? `${count} bordereaux` : `${count} bordereau`);

interface SettlementCardProps {
  settlement: SupplierSettlement;
  /** While some are being chosen. */
  choice: 'chosen' | 'free' | 'closed' | undefined;
  onClick: (settlement: SupplierSettlement) => void;
}

const SettlementCard = memo(function SettlementCard({ settlement, choice, onClick }: SettlementCardProps) {
  const { date, amount, dueDate } = settlement;
  const isClosed = choice === 'closed';
  return (
    <PaperCard
      number={numberOrIdRef(settlement)}
      state={settlementStatusChip(settlement)}
      date={date}
      amount={amount}
      note={dueDate && `Échéance : ${formatDateHeure(dueDate)}`}
      checked={choice && !isClosed ? choice === 'chosen' : undefined}
      dimmed={isClosed}
      onClick={isClosed ? undefined : () => onClick(settlement)}
    />
  );
});
