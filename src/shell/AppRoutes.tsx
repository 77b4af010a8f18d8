import { Navigate, Route, Routes } from 'react-router';
import { sansEchec } from '../link/session';
import { can } from './droits';
import { choisirEcran } from './ecran';
import { pageParDefaut } from './navigation';
import { PAGES, type PageProps } from './pages';
import { RouteGuard } from './RouteGuard';

/** The page of the current path. Any path without a page leads to the user's default page. */
export function AppRoutes({ onLogout }: PageProps) {
  return (
    <Routes>
      {Object.entries(PAGES).map(([chemin, Page]) => (
        <Route
          key={chemin}
          path={chemin}
          caseSensitive
          element={
            <RouteGuard chemin={chemin}>
              <Page onLogout={onLogout} />
            </RouteGuard>
          }
        />
      ))}
      <Route path="*" element={<Navigate to={pageParDefaut(can)} replace />} />
    </Routes>
  );
}

/** Before the first drawing: led there by the route above, the router would draw the application twice. */
export function ouvrirPageParDefaut(): void {
  sansEchec(() => {
    const sansChemin = /^(#\/?)?$/.test(location.hash);
    if (sansChemin && choisirEcran() === 'pages') history.replaceState(history.state, '', `#${pageParDefaut(can)}`);
  });
}
