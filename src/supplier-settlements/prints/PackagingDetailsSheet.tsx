import { type ReactNode, useMemo } from 'react';
import { Button } from '../../kit/Button';
import { sameAmount } from '../../kit/cents';
import { EmptyState } from '../../kit/EmptyState';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Icon, type IconName } from '../../kit/icons';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { numberOrIdRef } from '../settlementRecord';
import { type PackagingBreakdown, type PackagingItem, packagingBreakdown } from './packagingBreakdown';
import { detailsEmballagesHtml } from './packagingPrint';
import { usePrintWithCompany } from './printWithCompany';
import './PackagingDetailsSheet.css';

interface PackagingDetailsSheetProps {
  settlement: SupplierSettlement;
  /** Both without deleted ones. */
  invoices: readonly SupplierDocument[];
  creditNotes: readonly SupplierDocument[];
  packagingPayments?: number;
  onClose: () => unknown;
}

/** Of each crate and bottle of a settlement: how many came, went back, and are still owed. */
export function PackagingDetailsSheet({
  settlement,
  invoices,
  creditNotes,
  packagingPayments = 0,
  onClose,
}: PackagingDetailsSheetProps) {
  const breakdown = useMemo(() => packagingBreakdown(invoices, creditNotes), [invoices, creditNotes]);
  const { printing, failure, print } = usePrintWithCompany();
  const isEmpty = breakdown.items.length === 0 && sameAmount(breakdown.initialBalance, 0);
  const printDetails = () =>
    print('Détails des emballages', 'A5', (head) =>
      detailsEmballagesHtml({ ...head, settlement, breakdown, packagingPayments }),
    );
  return (
    <BottomSheet
      onClose={onClose}
      title="Détails emballages"
      initialHeightPct={88}
      footer={<Button onClick={onClose}>Fermer</Button>}
    >
      <div className="subject">
        <Joined first={<Name className="subject__name">{settlement.supplierName}</Name>}>
          Bordereau <Name>{numberOrIdRef(settlement)}</Name>
        </Joined>
      </div>
      {failure && <Note tone="error" text={failure} />}
      {isEmpty ? (
        <EmptyState icon="packaging" title="Aucun emballage dans ce bordereau" />
      ) : (
        <>
          <Button icon="print" busy={Boolean(printing)} onClick={printDetails}>
            {printing ? 'Impression…' : 'Imprimer A5 portrait'}
          </Button>
          <PackagingTable breakdown={breakdown} packagingPayments={packagingPayments} />
        </>
      )}
    </BottomSheet>
  );
}

/** Two texts with a middle dot between them, which goes where the second one begins a line. */
const Joined = ({ first, children }: { first: ReactNode; children: ReactNode }) => (
  <span className="meta packaging__joined">
    <span className="meta__row">
      <span>{first}</span>
      <span>
        <span className="meta__dot">·</span>
        {children}
      </span>
    </span>
  </span>
);

interface PackagingTableProps {
  breakdown: PackagingBreakdown;
  packagingPayments: number;
}

function PackagingTable({ breakdown, packagingPayments }: PackagingTableProps) {
  const { items, delivered, returned, initialBalance, totalValue } = breakdown;
  const rest = delivered - returned;
  const crates = items.filter(({ packagingType }) => packagingType === 'crate');
  const bottles = items.filter(({ packagingType }) => packagingType === 'bottle');
  return (
    <table className="packaging">
      <thead>
        <tr className="caps">
          <th>Emballage</th>
          <th>Livré</th>
          <th>Retour</th>
          <th className="packaging__value">Reste / Valeur</th>
        </tr>
      </thead>
      {crates.length > 0 && <Group icon="crate" title={`Casiers (${crates.length})`} items={crates} />}
      {bottles.length > 0 && <Group icon="packaging" title={`Bouteilles (${bottles.length})`} items={bottles} />}
      {!sameAmount(initialBalance, 0) && (
        <tbody>
          <AmountRow amount={initialBalance}>
            <Joined first="Solde initial (import)">
              <span className="is-soft">sans détail par emballage</span>
            </Joined>
          </AmountRow>
        </tbody>
      )}
      <tfoot className="packaging__sum">
        <CountRow name="Total" delivered={delivered} returned={returned}>
          <Rest count={rest} text={formatNombre(rest, 2)} />
        </CountRow>
        <UnderRow value={formatAriary(totalValue)} />
        {!sameAmount(packagingPayments, 0) && (
          <>
            <AmountRow amount={-packagingPayments}>Paiements emballage</AmountRow>
            <AmountRow amount={totalValue - packagingPayments}>Solde Emballage</AmountRow>
          </>
        )}
      </tfoot>
    </table>
  );
}

function Group({ icon, title, items }: { icon: IconName; title: string; items: readonly PackagingItem[] }) {
  return (
    <tbody>
      <tr>
        <th colSpan={4} scope="rowgroup">
          <span className="packaging__group">
            <Icon name={icon} size={16} /> {title}
          </span>
        </th>
      </tr>
      {items.map((item) => (
        <ItemRows key={item.id} {...item} />
      ))}
    </tbody>
  );
}

function ItemRows({ designation, isNamed, prices, delivered, returned, value }: PackagingItem) {
  const rest = delivered - returned;
  const amounts = prices.map(formatAriary).join(', ');
  return (
    <>
      <CountRow name={isNamed ? <Name>{designation}</Name> : designation} delivered={delivered} returned={returned}>
        {/* More went back than came. */}
        <Rest count={rest} text={rest < 0 ? `+${formatNombre(-rest, 2)}` : formatNombre(rest, 2)} />
      </CountRow>
      <UnderRow value={sameAmount(value, 0) ? '-' : formatAriary(value)}>
        {prices.length > 1 && 'plusieurs prix : '}
        <span>{prices.length > 1 ? amounts : `${amounts}/u`}</span>
      </UnderRow>
    </>
  );
}

interface CountRowProps {
  name: ReactNode;
  delivered: number;
  returned: number;
  /** The rest. */
  children: ReactNode;
}

const CountRow = ({ name, delivered, returned, children }: CountRowProps) => (
  <tr className="packaging__counts">
    <th scope="row">{name}</th>
    <td>
      <Num>{formatNombre(delivered, 2)}</Num>
    </td>
    <td>
      <Num>{returned > 0 ? `-${formatNombre(returned, 2)}` : '0'}</Num>
    </td>
    <td>{children}</td>
  </tr>
);

const Rest = ({ count, text }: { count: number; text: string }) => (
  <Num className={count < 0 ? 'packaging__rest is-brand' : 'packaging__rest'}>{text}</Num>
);

/** Below the counts: an amount is wider than their columns. */
const UnderRow = ({ value, children }: { value: string; children?: ReactNode }) => (
  <tr className="packaging__under">
    <td colSpan={2}>{children}</td>
    <td colSpan={2}>
      <Num>{value}</Num>
    </td>
  </tr>
);

const AmountRow = ({ amount, children }: { amount: number; children: ReactNode }) => (
  <tr>
    <th scope="row" colSpan={2}>
      {children}
    </th>
    <td colSpan={2}>
      <Num>{formatAriary(amount)}</Num>
    </td>
  </tr>
);
