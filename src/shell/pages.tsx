import type { ComponentType } from 'react';
import { EmptyState } from '../kit/EmptyState';
import { BordereauxPage } from '../slips/BordereauxPage';
import { pageParesseuse } from './pageParesseuse';

/** Handed to every page; most use nothing of it. */
export interface PageProps {
  /** The session has ended, or the warehouse must be chosen again: the root decides anew what to show. */
  onLogout: () => void;
}

/**
 * Every page by its path. The right that it needs stands in navigation.ts.
 *
 * The default page comes with the application; every other one is loaded on first use, from its own file.
 */
export const PAGES: Record<string, ComponentType<PageProps>> = {
  '/tableau-de-bord': pageParesseuse(async () => (await import('../dashboard/TableauDeBord')).TableauDeBord),
  '/bordereaux': BordereauxPage,
  '/bordereaux/:id': pageParesseuse(async () => (await import('../collection/BordereauxDetail')).BordereauxDetail),
  '/produits': Bientot,
  '/produits/:id': Bientot,
  '/clients': Bientot,
  '/clients/:id': Bientot,
  '/tresorerie': Bientot,
  '/tresorerie/:id': Bientot,
  '/livraisons': Bientot,
  '/livraisons/:id': Bientot,
  '/employes': Bientot,
  '/employes/:id': Bientot,
  '/fournisseurs': Bientot,
  '/fournisseurs/:id': Bientot,
  '/fournisseurs/:id/bordereaux/:settlementId': Bientot,
  '/mouvements-stock': Bientot,
  '/encaissements': Bientot,
  '/inventaire': Bientot,
  '/inventaire/:id': Bientot,
  '/casse': Bientot,
  '/casse/:id': Bientot,
  '/profil': pageParesseuse(async () => (await import('../setup/Profile')).Profile),
  '/profil/code-presence': pageParesseuse(async () => (await import('../presence/CodePresence')).CodePresence),
};

/** Holds the place of a page that is still to be written. */
function Bientot() {
  return <EmptyState icon="horloge" title="Bientôt disponible" />;
}
