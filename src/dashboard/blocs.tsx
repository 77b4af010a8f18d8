import { type ReactElement, type ReactNode, useId, useState } from 'react';
import { formatAriary } from '../kit/formats';
import { toucher } from '../kit/gestes';
import { Icone, type RoleIcone } from '../kit/icones';
import { Num } from '../kit/Num';
import { dateLongue } from './donnees';
import { LIBELLES } from './libelles';

/** What the sections of the dashboard are made of. */

interface SectionProps {
  titre: string;
  icone?: RoleIcone;
  children: ReactNode;
}

export function SectionTableau({ titre, icone, children }: SectionProps) {
  const id = useId();
  return (
    <section className="card card--rows" aria-labelledby={id}>
      <div className="card__head">
        <h2 id={id} className="card__title card__title--bar">
          {titre}
        </h2>
        {icone && <Icone role={icone} />}
      </div>
      {children}
    </section>
  );
}

export interface TuileProps {
  label: string;
  icone: RoleIcone;
  ton: 'brand' | 'success' | 'warning' | 'info';
  /** Absent when the server computer did not send it. */
  valeur?: ReactNode;
  /** Money is missing. */
  alerte?: boolean;
  sousLigne?: ReactNode;
  /** The figure that leads the page. */
  large?: boolean;
}

export function Tuile({ label, icone, ton, valeur, alerte, sousLigne, large }: TuileProps) {
  return (
    <section className={large ? 'card kpi kpi--wide' : 'card kpi'}>
      <div className="kpi__head">
        <h2 className="kpi__label">{label}</h2>
        <span className={`tile tile--small tile--${ton}`}>
          <Icone role={icone} taille={16} />
        </span>
      </div>
      <p className={alerte ? 'kpi__value is-brand' : 'kpi__value'}>
        <Num>{valeur ?? '—'}</Num>
      </p>
      {sousLigne && <p className="kpi__sub">{sousLigne}</p>}
    </section>
  );
}

const LIGNES_REPLIEES = 5;

/** Folded to its first rows until the user asks for the others. */
export function ListeCourte({ lignes, vide }: { lignes: ReactElement[]; vide: string }) {
  const [depliee, setDepliee] = useState(false);
  const autres = lignes.length - LIGNES_REPLIEES;
  if (lignes.length === 0) return <p className="tableau__vide">{vide}</p>;
  return (
    <>
      <ul>{depliee ? lignes : lignes.slice(0, LIGNES_REPLIEES)}</ul>
      {autres > 0 && (
        <button
          type="button"
          className="button tap tableau__plus"
          aria-expanded={depliee}
          onClick={(e) => {
            toucher(e);
            setDepliee(!depliee);
          }}
        >
          <span>{depliee ? 'Réduire la liste' : `Afficher les ${autres} autres`}</span>
          <Icone role={depliee ? 'replier' : 'deplier'} />
        </button>
      )}
    </>
  );
}

interface LigneProps {
  nom: ReactNode;
  montant?: number;
  detail: ReactNode;
  puce?: ReactNode;
}

export function LigneMontant({ nom, montant, detail, puce }: LigneProps) {
  return (
    <li className="ledger">
      <div className="ledger__main">
        <div className="ledger__line">
          <span className="ledger__title clamp-2">{nom}</span>
          <Num className="ledger__amount">{formatAriary(montant)}</Num>
        </div>
        <div className="ledger__line">
          <span className="meta tableau__detail">{detail}</span>
          {puce}
        </div>
      </div>
    </li>
  );
}

const CLASSES_PUCE = {
  retard: 'chip chip--brand',
  attente: 'chip chip--warning',
  entree: 'chip chip--success',
  sortie: 'chip chip--danger',
  neutre: 'chip',
};

export function Puce({ ton, children }: { ton: keyof typeof CLASSES_PUCE; children: ReactNode }) {
  return <span className={CLASSES_PUCE[ton]}>{children}</span>;
}

export const Echeance = ({ date }: { date?: string | null }) => (
  <>
    {LIBELLES.debts.dueDate} : <Num>{dateLongue(date)}</Num>
  </>
);

/** How late it is. */
export const Jours = ({ nombre }: { nombre: number }) => <Num>{nombre}j</Num>;
