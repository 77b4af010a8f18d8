import { memo } from 'react';
import { SmallButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { roundToCent } from '../kit/cents';
import { formatAriary, formatDateHeure } from '../kit/formats';
import { tapFeedback } from '../kit/gestures';
import { Icon, type IconName } from '../kit/icons';
import { Num } from '../kit/Num';
import { type SupplierDocument, type SupplierSettlement, settlementStatusChip } from '../purchasing/supplierRecord';
import { DocCard, DocSection } from './DocumentRows';
import type { OpenSheet } from './openSheet';
import { type RowActionName, type RowContext, rowActions } from './rowActions';
import { SETTLED, type SupplierSettlementTotals } from './settlementBalances';
import { estFactureAnnulee } from './settlementRecord';

interface SettlementContentProps extends RowContext {
  totals: SupplierSettlementTotals;
  /** The document on which an action runs. */
  busyId: string | undefined;
  onAction: (name: RowActionName, document: SupplierDocument) => void;
  onOpen: (sheet: OpenSheet) => void;
}

/** What a settlement owes, and all of its documents. An open sheet draws nothing of it again. */
export const SettlementContent = memo(function SettlementContent(props: SettlementContentProps) {
  const { totals, busyId, onAction, onOpen, ...context } = props;
  const { documents } = context;
  const ofType = (type: string) => documents.filter((document) => document.type === type);
  const card = (document: SupplierDocument) => (
    <DocCard
      key={document.id}
      doc={document}
      isCancelled={document.type === 'invoice' && estFactureAnnulee(document.id, documents)}
      actions={rowActions(document, context)}
      busyId={busyId}
      onOpen={() => onOpen({ name: 'document', document })}
      onAction={(name) => onAction(name, document)}
    />
  );
  const [invoices, creditNotes, payments] = [ofType('invoice'), ofType('creditNote'), ofType('payment')];
  return (
    <>
      <Summary settlement={context.facts.settlement} totals={totals} onOpen={onOpen} />
      <DocSection title={`Factures (${invoices.length})`} icon="invoice" empty="Aucune facture" documents={invoices}>
        {card}
      </DocSection>
      <DocSection
        title={`Avoirs (${creditNotes.length})`}
        icon="credit-note"
        empty="Aucun avoir"
        documents={creditNotes}
      >
        {card}
      </DocSection>
      <DocSection title={`Paiements (${payments.length})`} icon="cash" empty="Aucun paiement" documents={payments}>
        {card}
      </DocSection>
    </>
  );
});

interface SummaryProps extends Pick<SettlementContentProps, 'totals' | 'onOpen'> {
  settlement: SupplierSettlement;
}

function Summary({ settlement, totals, onOpen }: SummaryProps) {
  const { balance, productBalance, packagingBalance } = totals;
  const { label, tone } = settlementStatusChip(settlement);
  const look = balance > SETTLED ? 'is-brand' : balance < -SETTLED ? 'is-success' : 'is-soft';
  const openStatement = () => onOpen({ name: 'statement' });
  const openPackaging = () => onOpen({ name: 'packaging' });
  return (
    <>
      <section className="card hero">
        <div className="hero__top">
          <Chip tone={tone}>{label}</Chip>
          {settlement.dueDate && (
            <p className="action__sub">
              {'Échéance '}
              <Num>{formatDateHeure(settlement.dueDate)}</Num>
            </p>
          )}
        </div>
        <div className="hero__balance">
          <span className="caps">Solde restant</span>
          <span className={`hero__amount ${look}`}>
            <Num>{formatAriary(balance)}</Num>
          </span>
        </div>
      </section>
      <div className="pair">
        <PartBalance
          label="Solde NU"
          hint="Voir extrait de compte"
          icon="goods"
          tone="brand"
          balance={productBalance}
          onClick={openStatement}
        />
        <PartBalance
          label="Solde Emballage"
          hint="Voir détails emballages"
          icon="packaging"
          tone="warning"
          balance={packagingBalance}
          onClick={openPackaging}
        />
      </div>
      <div className="chips">
        <SmallButton onClick={openStatement}>Extrait de compte</SmallButton>
        <SmallButton onClick={openPackaging}>Détails emballages</SmallButton>
      </div>
    </>
  );
}

interface PartBalanceProps {
  label: string;
  hint: string;
  icon: IconName;
  tone: 'brand' | 'warning';
  balance: number;
  onClick: () => void;
}

function PartBalance({ label, hint, icon, tone, balance, onClick }: PartBalanceProps) {
  const owed = roundToCent(balance);
  const look = owed > 0 ? `is-${tone}` : owed < 0 ? 'is-success' : 'is-off';
  return (
    <button
      type="button"
      className="card part settlement-part tap"
      title={hint}
      onClick={(event) => {
        tapFeedback(event);
        onClick();
      }}
    >
      <span className="part__head">
        <span className={`tile tile--small tile--${tone}`}>
          <Icon name={icon} size={16} />
        </span>
        <span className="caps">{label}</span>
      </span>
      <span className={`part__amount ${look}`}>
        <Num>{formatAriary(balance)}</Num>
      </span>
    </button>
  );
}
