import { Fragment, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { BACK } from '../kit/homonyms';
import { pageParDefaut, routeAutorisee } from './navigation';
import { can } from './rights';

/**
 * Stands around every page: one that the user may not open is neither shown nor loaded. `chemin` is the route's own path:
 * the address may write it in other signs ("/%62ordereaux").
 */
export function RouteGuard({ chemin, children }: { chemin: string; children: ReactNode }) {
  const { pathname } = useLocation();
  const go = useGo();
  // The page of another record starts anew: what was typed for one must not be saved on the other.
  if (routeAutorisee(chemin, can)) return <Fragment key={pathname}>{children}</Fragment>;

  const goBack = () => {
    if (historyIndex() > 0) go(-1);
    else go(pageParDefaut(can), { replace: true });
  };
  return (
    <EmptyState
      variant="error"
      icon="lock"
      title="Vous n’avez pas accès à cette page"
      message="Votre compte n’a pas ce droit. Demandez à l’administrateur de vous le donner, ou revenez à la page précédente."
      action={{ label: BACK, onClick: goBack }}
    />
  );
}

/** The router numbers its entries in their state; the first one has nothing of the application behind it. */
function historyIndex(): number {
  return Number(history.state?.idx) || 0;
}
