/** What the sections of the dashboard are made of. */
import { type ReactElement, type ReactNode, useState } from 'react';
import { Chip } from '../kit/Chip';
import { DetailSection } from '../kit/DetailSection';
import { formatAriary } from '../kit/formats';
import { onTap } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { KpiTile, type KpiTileProps } from '../kit/KpiTile';
import { Num } from '../kit/Num';
import { fullDate } from './dashboardData';
import { LIBELLES } from './labels';

export const SectionTableau = DetailSection;

export interface TuileProps extends Omit<KpiTileProps, 'valueTone'> {
  /** Money is missing. */
  alert?: boolean;
}

export const Tuile = ({ alert, ...tile }: TuileProps) => <KpiTile {...tile} valueTone={alert ? 'brand' : undefined} />;

const FOLDED_ROWS = 5;

/** Folded to its first rows until the user asks for the others. */
export function ListeCourte({ rows, empty }: { rows: ReactElement[]; empty: string }) {
  const [unfolded, setUnfolded] = useState(false);
  const others = rows.length - FOLDED_ROWS;
  if (rows.length === 0) return <p className="dashboard__empty">{empty}</p>;
  return (
    <>
      <ul>{unfolded ? rows : rows.slice(0, FOLDED_ROWS)}</ul>
      {others > 0 && (
        <button
          type="button"
          className="button tap dashboard__more"
          aria-expanded={unfolded}
          onClick={onTap(() => setUnfolded(!unfolded))}
        >
          <span>{unfolded ? 'Réduire la liste' : `Afficher les ${others} autres`}</span>
          <Icon name={unfolded ? 'fold' : 'unfold'} />
        </button>
      )}
    </>
  );
}

interface RowProps {
  name: ReactNode;
  amount?: number;
  detail: ReactNode;
  chip?: ReactNode;
}

export function LigneMontant({ name, amount, detail, chip }: RowProps) {
  return (
    <li className="ledger">
      <div className="ledger__main">
        <div className="ledger__line">
          <span className="ledger__title clamp-2">{name}</span>
          <Num className="ledger__amount">{formatAriary(amount)}</Num>
        </div>
        <div className="ledger__line">
          <span className="meta dashboard__detail">{detail}</span>
          {chip}
        </div>
      </div>
    </li>
  );
}

const CHIP_TONES = {
  retard: 'brand',
  attente: 'warning',
  entree: 'success',
  sortie: 'danger',
  neutre: undefined,
} as const;

export const Puce = ({ tone, children }: { tone: keyof typeof CHIP_TONES; children: ReactNode }) => (
  <Chip tone={CHIP_TONES[tone]}>{children}</Chip>
);

export const DueDate = ({ date }: { date?: string | null }) => (
  <>
    {LIBELLES.debts.dueDate} : <Num>{fullDate(date)}</Num>
  </>
);

/** How late it is. */
export const DayCount = ({ count }: { count: number }) => <Num>{count}j</Num>;
