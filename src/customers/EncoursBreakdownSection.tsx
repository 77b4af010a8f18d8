import { formatAriary, formatDate } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import type { EncoursBreakdownEntry } from './ceilings';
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

/** The documents of one kind that make up what a customer owes: their goods, then their packaging. */
export function EncoursBreakdownSection({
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
