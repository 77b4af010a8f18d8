import { Fragment, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import { useAller } from '../kit/aller';
import { EmptyState } from '../kit/EmptyState';
import { can } from './droits';
import { pageParDefaut, routeAutorisee } from './navigation';

/**
 * Stands around every page: one that the user may not open is neither shown nor loaded. `chemin` is the route's own path:
 * the address may write it in other signs ("/%62ordereaux").
 */
export function RouteGuard({ chemin, children }: { chemin: string; children: ReactNode }) {
  const { pathname } = useLocation();
  const aller = useAller();
  // The page of another record starts anew: what was typed for one must not be saved on the other.
  if (routeAutorisee(chemin, can)) return <Fragment key={pathname}>{children}</Fragment>;

  const revenir = () => {
    if (rangDansHistorique() > 0) aller(-1);
    else aller(pageParDefaut(can), { replace: true });
  };
  return (
    <EmptyState
      variant="error"
      icon="cadenas"
      title="Vous n’avez pas accès à cette page"
      message="Votre compte n’a pas ce droit. Demandez à l’administrateur de vous le donner, ou revenez à la page précédente."
      action={{ label: 'Retour', onClick: revenir }}
    />
  );
}

/** The router numbers its entries in their state; the first one has nothing of the application behind it. */
function rangDansHistorique(): number {
  return Number(history.state?.idx) || 0;
}
