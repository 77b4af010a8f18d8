import { useMemo } from 'react';
import { Button } from '../../kit/Button';
import { exceeds } from '../../kit/cents';
import { COLORS } from '../../kit/colors';
import { formatAriary, formatDateCourte } from '../../kit/formats';
import { Icon, type IconName } from '../../kit/icons';
import { BreakdownCell } from '../../kit/lists/ListCard';
import { LongList } from '../../kit/lists/LongList';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import type { SupplierSettlementTotals } from '../settlementBalances';
import { numberOrIdRef } from '../settlementRecord';
import { usePrintWithCompany } from './printWithCompany';
import { lignesExtrait, type StatementRow, type StatementTag } from './statement';
import { extraitHtml } from './statementPrint';
import './AccountStatementSheet.css';

interface AccountStatementSheetProps {
  settlement: SupplierSettlement;
  /** Without deleted ones. */
  documents: readonly SupplierDocument[];
  totals: SupplierSettlementTotals;
  onClose: () => unknown;
}

/** The documents of a settlement in the order of time, with the balances after each. */
export function AccountStatementSheet({ settlement, documents, totals, onClose }: AccountStatementSheetProps) {
  const rows = useMemo(() => lignesExtrait(documents), [documents]);
  const { printing, failure, print } = usePrintWithCompany();
  const printOn = (format: 'A4' | 'A5') =>
    print('Extrait de compte fournisseur', format === 'A4' ? 'A4L' : 'A5', (head) =>
      extraitHtml(format, { ...head, settlement, rows, totals }),
    );
  return (
    <BottomSheet
      onClose={onClose}
      title={
        <>
          <span>Extrait de compte</span> <Name>{numberOrIdRef(settlement)}</Name>
        </>
      }
      initialHeightPct={95}
      footer={<Button onClick={onClose}>Fermer</Button>}
    >
      <div className="card card--pad">
        <div className="figures statement__totals">
          <Balance label="Solde NU" amount={totals.productBalance} />
          <Balance label="Solde Emb." amount={totals.packagingBalance} />
          <Balance label="Total" amount={totals.balance} emphasis />
        </div>
      </div>
      {failure && <Note tone="error" text={failure} />}
      <div className="buttons">
        <Button busy={printing === 'A4L'} disabled={Boolean(printing)} onClick={() => printOn('A4')}>
          Imprimer A4 paysage
        </Button>
        <Button busy={printing === 'A5'} disabled={Boolean(printing)} onClick={() => printOn('A5')}>
          Imprimer A5 portrait
        </Button>
      </div>
      <section>
        <div className="statement__heads caps">
          <span>Document</span>
          <span>Débit / Crédit</span>
          <span>Solde NU / Emb.</span>
        </div>
        {rows.length === 0 && <p className="picker__none">Aucun mouvement enregistré</p>}
        <LongList items={rows} heightPx={ROW_PX}>
          {(row) => <Row key={row.id} {...row} />}
        </LongList>
      </section>
    </BottomSheet>
  );
}

const ROW_PX = 93;

/** Above 0 it is owed to the supplier. */
function Balance({ label, amount, emphasis }: { label: string; amount: number; emphasis?: boolean }) {
  const color = amount > 0.01 ? COLORS.brand : amount < -0.01 ? COLORS.success : undefined;
  return <BreakdownCell label={label} value={formatAriary(amount)} color={color} emphasis={emphasis} />;
}

const ICONS: Record<StatementRow['type'], IconName> = {
  invoice: 'invoice',
  creditNote: 'credit-note',
  payment: 'cash',
};

/** Completes the class of a tag. What is not here is a way to pay. */
const TAG_LOOKS: Partial<Record<StatementTag, string>> = {
  NU: 'goods',
  Emballage: 'packaging',
  Import: 'import',
  Annulation: 'reversal',
};

function Row({ type, number, label, date, tags, balanceNu, balanceEmb, ...amounts }: StatementRow) {
  const debit = amounts.nuDebit + amounts.embDebit;
  const credit = amounts.nuCredit + amounts.embCredit;
  return (
    <div className="ledger ledger--after">
      <span className={`tile tile--small tile--${type === 'invoice' ? 'brand' : 'success'}`}>
        <Icon name={ICONS[type]} size={16} />
      </span>
      <div className="ledger__main">
        <p className="ledger__line">
          <span className="ledger__title">{number ? <Name>{number}</Name> : label}</span>
          {debit > 0 && <Num className="ledger__amount is-brand">{`+${formatAriary(debit)}`}</Num>}
          {credit > 0 && <Num className="ledger__amount is-success">{`−${formatAriary(credit)}`}</Num>}
        </p>
        <div className="meta">
          <p className="meta__row">
            {/* Its own direction would put the margin of the row's items on the wrong side. */}
            <span>
              <Num>{formatDateCourte(date)}</Num>
            </span>
            {tags.map((tag) => (
              <span key={tag} className={`tag tag--${TAG_LOOKS[tag] ?? 'method'}`}>
                {tag}
              </span>
            ))}
          </p>
        </div>
      </div>
      <p className="ledger__after statement__balances">
        <After part="NU" amount={balanceNu} />
        <After part="Emb." amount={balanceEmb} />
      </p>
    </div>
  );
}

const After = ({ part, amount }: { part: string; amount: number }) => (
  <span className={exceeds(0, amount) ? 'is-success' : undefined}>
    {part} <Num>{formatAriary(amount)}</Num>
  </span>
);
