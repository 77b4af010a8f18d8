import type { ReactNode } from 'react';
import type { Ton } from '../kit/couleurs';
import { Icone, type RoleIcone } from '../kit/icones';

interface LigneLiaisonProps {
  icone: RoleIcone;
  ton?: Ton;
  titre: string;
  children?: ReactNode;
}

/** One fact about the link to the server computer. */
export const LigneLiaison = ({ icone, ton, titre, children }: LigneLiaisonProps) => (
  <div className="action">
    <span className={ton ? `tile tile--${ton}` : 'tile'}>
      <Icone role={icone} />
    </span>
    <span className="action__text">
      <span className="action__label">{titre}</span>
      {children && <span className="action__sub">{children}</span>}
    </span>
  </div>
);
