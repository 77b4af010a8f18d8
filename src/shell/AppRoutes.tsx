import { Navigate, Route, Routes } from 'react-router';
import { pageParDefaut } from './navigation';
import { PAGES, type PageProps } from './pages';
import { RouteGuard } from './RouteGuard';
import { can } from './rights';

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
