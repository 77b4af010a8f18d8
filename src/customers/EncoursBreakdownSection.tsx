import { formatAriary, formatDate } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import type { EncoursBreakdown, EncoursBreakdownEntry } from './ceilings';
import './EncoursBreakdownSection.css';

/** The hue of one gauge or list; the classes `accent--…` give its colours. */
export type Accent = 'blue' | 'amber' | 'purple' | 'orange';

interface EncoursBreakdownSectionProps {
  title: string;
  count: number;
  merchTotal: number;
  pkgTotal: number;
  accent: Accent;
  entries: readonly EncoursBreakdownEntry[];
}

const PARTS = [
  { part: 'slips', title: 'Bordereaux validés', accent: 'blue' },
  { part: 'pendingBls', title: 'BL en attente non facturés', accent: 'orange' },
  { part: 'freeInvoices', title: 'Factures libres hors bordereau', accent: 'purple' },
] as const;

/** All that makes up what a customer owes, by kind. */
export const EncoursBreakdownSections = ({ breakdown }: { breakdown: EncoursBreakdown }) =>
  PARTS.map(({ part, title, accent }) => (
    <EncoursBreakdownSection
      key={part}
      title={title}
      accent={accent}
      entries={breakdown[part]}
      count={breakdown[part].length}
      merchTotal={breakdown.totals[`${part}Merch`]}
      pkgTotal={breakdown.totals[`${part}Pkg`]}
    />
  ));

/** The documents of one kind that make up what a customer owes: their goods, then their packaging. */
function EncoursBreakdownSection({
  title,
  count,
  merchTotal,
  pkgTotal,
  accent,
  entries,
}: EncoursBreakdownSectionProps) {
  return (
    <section className={`breakdown accent--${accent}`}>
      <h4 className="breakdown__head">
        <span className="caps breakdown__title">
          {title} <Num>({count})</Num>
        </span>
        <span className="breakdown__totals">
          NU <Num>{formatAriary(merchTotal)}</Num> · EMB <Num>{formatAriary(pkgTotal)}</Num>
        </span>
      </h4>
      {entries.length === 0 && <p className="breakdown__none">Aucun</p>}
      {entries.map(({ label, date, merch, pkg }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the entries have no identity, and never move
        <div key={index} className="breakdown__entry">
          <span className="breakdown__label">
            <Name>{label}</Name>
            {date && <Num> ({formatDate(date)})</Num>}
          </span>
          <Num className="breakdown__amount is-info">{merch === 0 ? '—' : formatAriary(merch)}</Num>
          <Num className="breakdown__amount is-warning">{pkg === 0 ? '—' : formatAriary(pkg)}</Num>
        </div>
      ))}
    </section>
  );
}
