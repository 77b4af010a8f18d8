/* Where a slip stands: above 0 the customer owes the amount, below 0 it is owed to him. */
import type { ReactNode } from 'react';
import type { Tone } from '../kit/colors';
import { formatAriary, formatDate } from '../kit/formats';
import { ripple } from '../kit/gestures';
import { Icon, type IconName } from '../kit/icons';
import { Name, Num } from '../kit/Num';
import { isTrue } from '../kit/reads/recordValues';
import { nomEntrepot } from '../kit/warehouses';
import type { LedgerEntry, PaymentsSummary } from '../slips/slipCalculations';
import { type RoundedBreakdown, type SettlementSlip, slipStatusChip } from '../slips/slipRecord';

/** A balance as it is shown: in whole Ariary, which also decide on its sign. */
function wordBalance(balance: number): { shown: number; word: string; look: string } {
  const shown = Math.round(balance);
  if (shown > 0) return { shown, word: 'Reste à payer', look: 'is-brand' };
  return shown < 0 ? { shown, word: 'À rembourser', look: 'is-success' } : { shown, word: 'Soldé', look: 'is-soft' };
}

export function SlipHero({ slip, breakdown }: { slip: SettlementSlip; breakdown: RoundedBreakdown }) {
  const { shown, word, look } = wordBalance(breakdown.totalBalance);
  return (
    <HeroCard slip={slip}>
      <span className="caps">{word}</span>
      {/* Its side follows the page's direction, not that of the number. */}
      <span className={`hero__amount ${look}`}>
        <Num>{formatAriary(Math.abs(shown))}</Num>
      </span>
    </HeroCard>
  );
}

/** Without a balance: `busy` while it is still to come. */
export function SlipHeroPlaceholder({ slip, busy }: { slip: SettlementSlip; busy: boolean }) {
  return (
    <HeroCard slip={slip} busy={busy}>
      {busy && (
        <>
          <span className="is-soft">Calcul du solde…</span>
          <Icon name="waiting" className="is-muted" />
        </>
      )}
    </HeroCard>
  );
}

function HeroCard({ slip, busy, children }: { slip: SettlementSlip; busy?: boolean; children: ReactNode }) {
  const { label, tone } = slipStatusChip(slip.status);
  return (
    <section className="card hero" aria-busy={busy}>
      <div className="hero__top">
        <p className="caps">{slip.number ? <Name>{slip.number}</Name> : 'Bordereau'}</p>
        <span className={tone ? `chip chip--${tone}` : 'chip'}>{label}</span>
      </div>
      <h2 className="hero__name clamp-2">{slip.clientName ? <Name>{slip.clientName}</Name> : 'Sans client'}</h2>
      {children && <div className="hero__balance">{children}</div>}
    </section>
  );
}

interface BalanceBlockProps {
  label: string;
  description: string;
  amount: number;
  color: Tone;
  icon: IconName;
}

/** What one part of the slip owes. */
export function BalanceBlock({ label, description, amount, color, icon }: BalanceBlockProps) {
  const shown = Math.round(amount);
  return (
    <section className="card part">
      <div className="part__head">
        <span className={`tile tile--small tile--${color}`}>
          <Icon name={icon} size={16} />
        </span>
        <div>
          <p className="caps">{label}</p>
          <span className="part__desc">{description}</span>
        </div>
      </div>
      <p className={`part__amount ${shown > 0 ? `is-${color}` : 'is-off'}`}>
        <Num>{formatAriary(Math.abs(shown))}</Num>
      </p>
      {shown < 0 && <p className="slip__credit is-success">Crédit client</p>}
    </section>
  );
}

/** The sum that leads to the balance. */
export function BalanceExplainer({
  breakdown,
  paiements,
}: {
  breakdown: RoundedBreakdown;
  paiements: PaymentsSummary;
}) {
  const { invoiceProductTotal, invoicePackagingTotal, cnProductTotal, cnPackagingTotal, totalBalance } = breakdown;
  const { received, refunded, arrondiGain = 0, arrondiPerte = 0 } = paiements;
  const { shown, word, look } = wordBalance(totalBalance);
  return (
    <section className="card card--pad">
      <div className="card__head">
        <h3 className="card__title">Comment ce solde est calculé</h3>
      </div>
      <dl className="facts">
        <Term label="Total facturé" amount={invoiceProductTotal + invoicePackagingTotal} />
        <Term sign="−" label="Avoirs reçus" amount={cnProductTotal + cnPackagingTotal} look="is-success" />
        <Term sign="−" label="Paiements reçus" amount={received} look="is-success" />
        <Term
          sign="+"
          label="Remboursé au client"
          amount={refunded}
          look={Math.round(refunded) > 0 ? 'is-warning' : 'is-soft'}
        />
        {arrondiGain > 0 && <Term sign="+" label="Arrondi (gain)" amount={arrondiGain} look="is-muted" />}
        {arrondiPerte > 0 && <Term sign="−" label="Arrondi (perte)" amount={arrondiPerte} look="is-muted" />}
        <div className={`facts__sum ${look}`}>
          <dt>
            <span className="facts__sign">=</span>
            {word}
          </dt>
          <dd>
            <Num>
              {shown < 0 && '−'}
              {formatAriary(Math.abs(shown))}
            </Num>
          </dd>
        </div>
      </dl>
    </section>
  );
}

function Term({ sign, label, amount, look }: { sign?: '+' | '−'; label: string; amount: number; look?: string }) {
  return (
    <div>
      <dt>
        <span className="facts__sign">{sign}</span>
        {label}
      </dt>
      <dd className={look}>
        <Num>{formatAriary(amount)}</Num>
      </dd>
    </div>
  );
}

interface LedgerLook {
  title: string;
  icon: IconName;
  /** Raises what the customer owes. */
  debit?: true;
}

const LEDGER_LOOKS: Record<Exclude<LedgerEntry['type'], 'arrondi'> | 'gain' | 'perte', LedgerLook> = {
  invoice: { title: 'Facture', icon: 'invoice', debit: true },
  creditNote: { title: 'Avoir', icon: 'credit-note' },
  payment: { title: 'Paiement reçu', icon: 'cash' },
  refund: { title: 'Remboursement', icon: 'money-out', debit: true },
  gain: { title: 'Arrondi (gain)', icon: 'rounding', debit: true },
  perte: { title: 'Arrondi (perte)', icon: 'rounding' },
};

const ENTER_AFTER_MS = 30;
const LAST_ENTERS_AFTER_MS = 400;

/** One document in the slip's history. */
export function LedgerRow({ entry, idx, onClick }: { entry: LedgerEntry; idx: number; onClick?: () => void }) {
  const { type, doc, number, date, tags, balanceNu, balanceEmb } = entry;
  const look = type === 'arrondi' ? (isTrue(doc.isRefund) ? 'gain' : 'perte') : type;
  // The server computer may know kinds of documents that this version does not.
  const { title, icon, debit } = LEDGER_LOOKS[look] ?? LEDGER_LOOKS.payment;
  const amount = Math.max(entry.nuDebit + entry.embDebit, entry.nuCredit + entry.embCredit);
  const tone = debit ? 'brand' : 'success';
  const hasBalance = balanceNu !== 0 || balanceEmb !== 0;
  const frame = {
    className: `ledger slip__entry${hasBalance ? ' ledger--after' : ''}${onClick ? ' tap' : ''}`,
    style: { animationDelay: `${Math.min(idx * ENTER_AFTER_MS, LAST_ENTERS_AFTER_MS)}ms` },
  };
  const content = (
    <>
      <span className={`tile tile--small tile--${tone}`}>
        <Icon name={icon} size={16} />
      </span>
      <span className="ledger__main">
        <span className="ledger__line">
          <span className="ledger__title">{title}</span>
          <Num className={`ledger__amount ${amount === 0 ? 'is-soft' : `is-${tone}`}`}>
            {amount !== 0 && (debit ? '+ ' : '− ')}
            {formatAriary(amount)}
          </Num>
        </span>
        <span className="meta">
          <span className="meta__row">
            {/* Its own direction would put the margin of the row's items on the wrong side. */}
            <span>
              <Num>#{number}</Num>
            </span>
            <span>
              <span className="meta__dot">·</span>
              <Num>{formatDate(date)}</Num>
            </span>
            {tags.length > 0 && (
              <span className="slip__tags">
                {tags.map(({ label, look }) => (
                  <span key={label} className={`tag tag--${look}`}>
                    {label}
                  </span>
                ))}
              </span>
            )}
            {doc.warehouseId && (
              <span>
                <span className="meta__dot">·</span>
                <Name>{nomEntrepot(doc.warehouseId)}</Name>
              </span>
            )}
          </span>
        </span>
      </span>
      {hasBalance && <BalanceAfter nu={balanceNu} emb={balanceEmb} />}
    </>
  );
  if (!onClick) return <div {...frame}>{content}</div>;
  const open = (event: React.MouseEvent) => {
    ripple(event);
    onClick();
  };
  return (
    <button type="button" {...frame} onClick={open}>
      {content}
    </button>
  );
}

function BalanceAfter({ nu, emb }: { nu: number; emb: number }) {
  const parts = [
    { label: 'NU', amount: nu, look: 'is-danger' },
    { label: 'Emb', amount: emb, look: 'is-warning' },
  ].filter(({ amount }) => amount !== 0);
  return (
    <span className="ledger__after">
      <span className="meta">
        <span className="meta__row">
          {parts.map(({ label, amount, look }, idx) => (
            <span key={label}>
              {idx === 0 ? 'Solde après :' : <span className="meta__dot">·</span>}{' '}
              <b className={look}>
                {label} <Num>{formatAriary(amount)}</Num>
              </b>
            </span>
          ))}
        </span>
      </span>
    </span>
  );
}
