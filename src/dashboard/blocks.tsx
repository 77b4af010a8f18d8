import { type ReactElement, type ReactNode, useState } from 'react';
import { Chip } from '../kit/Chip';
import { DetailSection } from '../kit/DetailSection';
import { formatAriary } from '../kit/formats';
import { tapFeedback } from '../kit/gestures';
import { Icon, type IconName } from '../kit/icons';
import { KpiTile } from '../kit/KpiTile';
import { Num } from '../kit/Num';
import { fullDate } from './dashboardData';
import { LIBELLES } from './labels';

/** What the sections of the dashboard are made of. */

interface SectionProps {
  titre: string;
  icone?: IconName;
  children: ReactNode;
}

export const SectionTableau = ({ titre, icone, children }: SectionProps) => (
  <DetailSection title={titre} icon={icone}>
    {children}
  </DetailSection>
);

export interface TuileProps {
  label: string;
  icone: IconName;
  ton: 'brand' | 'success' | 'warning' | 'info';
  /** Absent when the server computer did not send it. */
  value?: ReactNode;
  /** Money is missing. */
  alerte?: boolean;
  subline?: ReactNode;
  /** The figure that leads the page. */
  large?: boolean;
}

export const Tuile = ({ icone, ton, alerte, subline, ...tile }: TuileProps) => (
  <KpiTile icon={icone} tone={ton} valueTone={alerte ? 'brand' : undefined} text={subline} {...tile} />
);

const FOLDED_ROWS = 5;

/** Folded to its first rows until the user asks for the others. */
export function ListeCourte({ lignes, empty }: { lignes: ReactElement[]; empty: string }) {
  const [unfolded, setUnfolded] = useState(false);
  const others = lignes.length - FOLDED_ROWS;
  if (lignes.length === 0) return <p className="dashboard__empty">{empty}</p>;
  return (
    <>
      <ul>{unfolded ? lignes : lignes.slice(0, FOLDED_ROWS)}</ul>
      {others > 0 && (
        <button
          type="button"
          className="button tap dashboard__more"
          aria-expanded={unfolded}
          onClick={(e) => {
            tapFeedback(e);
            setUnfolded(!unfolded);
          }}
        >
          <span>{unfolded ? 'Réduire la liste' : `Afficher les ${others} autres`}</span>
          <Icon name={unfolded ? 'fold' : 'unfold'} />
        </button>
      )}
    </>
  );
}

interface RowProps {
  nom: ReactNode;
  montant?: number;
  detail: ReactNode;
  chip?: ReactNode;
}

export function LigneMontant({ nom, montant, detail, chip }: RowProps) {
  return (
    <li className="ledger">
      <div className="ledger__main">
        <div className="ledger__line">
          <span className="ledger__title clamp-2">{nom}</span>
          <Num className="ledger__amount">{formatAriary(montant)}</Num>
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

export const Puce = ({ ton, children }: { ton: keyof typeof CHIP_TONES; children: ReactNode }) => (
  <Chip tone={CHIP_TONES[ton]}>{children}</Chip>
);

export const DueDate = ({ date }: { date?: string | null }) => (
  <>
    {LIBELLES.debts.dueDate} : <Num>{fullDate(date)}</Num>
  </>
);

/** How late it is. */
export const DayCount = ({ count }: { count: number }) => <Num>{count}j</Num>;
