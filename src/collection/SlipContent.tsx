import { memo, useMemo } from 'react';
import { onTap } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { useWarehouse } from '../kit/warehouses';
import { buildSlipLedger, type PackagingAggregate } from '../slips/slipCalculations';
import type { SettlementSlip } from '../slips/slipRecord';
import { BalanceBlock, BalanceExplainer, LedgerRow, SlipHero, SlipHeroPlaceholder } from './SlipBalanceView';
import { RecoveryHistory, SlipDueCard, SlipFacts } from './SlipFacts';
import type { SlipFigures } from './slipFigures';
import type { OpenSheet } from './slipSheets';
import { useSlipDue } from './useSlipDue';

interface SlipContentProps {
  slip: SettlementSlip;
  /** Lines of an invoice are missing: no balance and no history can be given. */
  incomplete: boolean | undefined;
  figures: SlipFigures;
  aggregates: readonly PackagingAggregate[];
  onOpen: (sheet: OpenSheet) => void;
}

/** All that is known of one slip. Reading it again draws nothing as long as it stays the same. */
export const SlipContent = memo(function SlipContent(props: SlipContentProps) {
  const { slip, incomplete, figures, aggregates, onOpen } = props;
  const { final, shown, payments } = figures;
  const due = useSlipDue(slip);
  useWarehouse(); // The history names warehouses, and their list may not have been read yet.
  const ledger = useMemo(() => (incomplete ? [] : buildSlipLedger(slip)), [slip, incomplete]);
  const { recoveryDateHistory } = slip;
  return (
    <>
      {shown ? <SlipHero slip={slip} breakdown={shown} /> : <SlipHeroPlaceholder slip={slip} busy={!incomplete} />}
      {final && <PartBalances nu={final.productBalance} emb={final.packagingBalance} />}
      {!final && !incomplete && <PartPlaceholders />}
      {due.dueDate && <SlipDueCard {...due} />}
      {shown && payments && <BalanceExplainer breakdown={shown} paiements={payments} />}
      {ledger.length > 0 && (
        <section className="card card--rows">
          <div className="card__head slip__history">
            <h3 className="card__title">{`Historique (${ledger.length})`}</h3>
            <span className="action__sub">Du plus ancien au plus récent</span>
          </div>
          {ledger.map((entry, idx) => (
            <LedgerRow key={entry.id} entry={entry} idx={idx} onClick={() => onOpen({ documentId: entry.id })} />
          ))}
        </section>
      )}
      {aggregates.length > 0 && !incomplete && (
        <PackagingCard aggregates={aggregates} onClick={() => onOpen('packaging')} />
      )}
      <SlipFacts slip={slip} />
      {recoveryDateHistory && recoveryDateHistory.length > 1 && <RecoveryHistory entries={recoveryDateHistory} />}
    </>
  );
});

function PartBalances({ nu, emb }: { nu: number; emb: number }) {
  if (Math.round(nu) === 0 && Math.round(emb) === 0) return null;
  return (
    <div className="pair">
      <BalanceBlock label="Solde NU" description="Marchandise" amount={nu} color="brand" icon="goods" />
      <BalanceBlock label="Solde Emballage" description="Consigne" amount={emb} color="warning" icon="packaging" />
    </div>
  );
}

function PackagingCard({ aggregates, onClick }: { aggregates: readonly PackagingAggregate[]; onClick: () => void }) {
  const types = aggregates.length;
  const delivered = aggregates.reduce((sum, item) => sum + item.delivered, 0);
  const returned = aggregates.reduce((sum, item) => sum + item.returned, 0);
  return (
    <button type="button" className="card card--row tap" onClick={onTap(onClick)}>
      <span className="tile tile--warning">
        <Icon name="packaging" />
      </span>
      <span className="action__text">
        <span className="action__label">Détails emballages</span>
        <span className="action__sub">
          {types > 1
            ? `${types} types · ${delivered} livrés · ${returned} retournés`
            : `${types} type · ${delivered} livrés · ${returned} retournés`}
        </span>
      </span>
      <Icon name="next" className="is-muted" />
    </button>
  );
}

function PartPlaceholders() {
  const placeholder = (
    <div className="card part skeleton">
      <i className="slip__waiting" />
      <i className="slip__waiting" />
    </div>
  );
  return (
    <div className="pair skeletons" aria-busy="true">
      {placeholder}
      {placeholder}
    </div>
  );
}
