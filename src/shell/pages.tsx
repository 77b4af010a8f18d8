import type { ComponentType } from 'react';
import { AgendaSkeleton, BordereauxPage } from '../slips/BordereauxPage';
import { lazyPage } from './lazyPage';
import type { PagePath } from './navigation';

/** Handed to every page; most use nothing of it. */
export interface PageProps {
  /** The session has ended, or the warehouse must be chosen again: the root decides anew what to show. */
  onLogout: () => void;
}

/** The second view of the slip list, which takes no code of the pages above it. */
const BordereauxAgenda = lazyPage(
  async () => (await import('../agenda/BordereauxAgenda')).BordereauxAgenda,
  AgendaSkeleton,
);

/**
 * Every page by its path. The right that it needs stands in navigation.ts: a path without one does not compile.
 *
 * The default page comes with the application; every other one is loaded on first use, from its own file.
 */
export const PAGES = {
  '/tableau-de-bord': lazyPage(async () => (await import('../dashboard/TableauDeBord')).TableauDeBord),
  '/bordereaux': () => <BordereauxPage Agenda={BordereauxAgenda} />,
  '/bordereaux/:id': lazyPage(async () => (await import('../collection/BordereauxDetail')).BordereauxDetail),
  '/produits': lazyPage(async () => (await import('../products/ProductsList')).ProductsList),
  '/produits/:id': lazyPage(async () => (await import('../products/ProductDetail')).ProductDetail),
  '/clients': lazyPage(async () => (await import('../customers/ClientsList')).ClientsList),
  '/clients/:id': lazyPage(async () => (await import('../customers/ClientDetail')).ClientDetail),
  '/tresorerie': lazyPage(async () => (await import('../treasury/TreasuriesList')).TreasuriesList),
  '/tresorerie/:id': lazyPage(async () => (await import('../treasury/TreasuryDetail')).TreasuryDetail),
  '/livraisons': lazyPage(async () => (await import('../deliveries/DeliveriesList')).DeliveriesList),
  '/livraisons/:id': lazyPage(async () => (await import('../deliveries/DeliveryDetail')).DeliveryDetail),
  '/employes': lazyPage(async () => (await import('../staff/EmployeesList')).EmployeesList),
  '/employes/:id': lazyPage(async () => (await import('../staff/EmployeeDetail')).EmployeeDetail),
  '/fournisseurs': lazyPage(async () => (await import('../purchasing/SuppliersList')).SuppliersList),
  '/fournisseurs/:id': lazyPage(async () => (await import('../purchasing/SupplierDetail')).SupplierDetail),
  '/fournisseurs/:id/bordereaux/:settlementId': lazyPage(
    async () => (await import('../supplier-settlements/SupplierSettlementDetail')).SupplierSettlementDetail,
  ),
  '/mouvements-stock': lazyPage(async () => (await import('../stock/movements/StockMovementsList')).StockMovementsList),
  '/encaissements': lazyPage(async () => (await import('../receipts/EncaissementsList')).EncaissementsList),
  '/inventaire': lazyPage(async () => (await import('../stock/counts/InventaireListe')).InventaireListe),
  '/inventaire/:id': lazyPage(async () => (await import('../stock/counts/InventaireFiche')).InventaireFiche),
  '/casse': lazyPage(async () => (await import('../stock/breakage/CasseListe')).CasseListe),
  '/casse/:id': lazyPage(async () => (await import('../stock/breakage/CasseFiche')).CasseFiche),
  '/profil': lazyPage(async () => (await import('../setup/profile/Profile')).Profile),
  '/profil/code-presence': lazyPage(async () => (await import('../presence/CodePresence')).CodePresence),
} satisfies { [path in PagePath]?: ComponentType<PageProps> };
