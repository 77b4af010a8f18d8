import { Navigate, Route, Routes } from 'react-router';
import { safely } from '../link/safely';
import { pageParDefaut } from './navigation';
import { PAGES, type PageProps } from './pages';
import { RouteGuard } from './RouteGuard';
import { can } from './rights';
import { chooseScreen } from './rootScreen';

/** The page of the current path. Any path without a page leads to the user's default page. */
export function AppRoutes({ onLogout }: PageProps) {
  return (
    <Routes>
      {Object.entries(PAGES).map(([path, Page]) => (
        <Route
          key={path}
          path={path}
          caseSensitive
          element={
            <RouteGuard chemin={path}>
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
export function openDefaultPage(): void {
  safely(() => {
    const withoutPath = /^(#\/?)?$/.test(location.hash);
    if (withoutPath && chooseScreen() === 'pages') history.replaceState(history.state, '', `#${pageParDefaut(can)}`);
  });
}
