import { useEffect, useLayoutEffect, useReducer } from 'react';
import { HashRouter } from 'react-router';
import { ConfirmProvider } from '../kit/ConfirmProvider';
import { viderCaches } from '../kit/caches';
import { BandeauHorsLigne } from '../kit/liaison';
import { apiRequest } from '../link/apiRequest';
import { refreshNetworkInfo } from '../link/infoReseau';
import { plateforme } from '../link/plateforme';
import { BandeauCodePresence } from '../presence/BandeauCodePresence';
import { AppRoutes } from './AppRoutes';
import { BottomNav } from './BottomNav';
import { logoutHooks } from './deconnexion';
import { isAdmin } from './droits';
import { ErrorBoundary } from './ErrorBoundary';
import { choisirEcran } from './ecran';
import { pageParesseuse } from './pageParesseuse';
import { ShellGestures } from './ShellGestures';
import './shell.css';

const MobileSetup = pageParesseuse(async () => (await import('../setup/MobileSetup')).MobileSetup);
const MobileLogin = pageParesseuse(async () => (await import('../setup/MobileLogin')).MobileLogin);
const WarehouseSelector = pageParesseuse(async () => (await import('../setup/WarehouseSelector')).WarehouseSelector);

/** The running interface, whatever it has to show. */
export function App() {
  return (
    <HashRouter useTransitions={false}>
      <ErrorBoundary>
        <Racine />
      </ErrorBoundary>
    </HashRouter>
  );
}

/** Chooses the screen from what the phone has stored, and holds what stands above every screen. */
function Racine() {
  const [, redecider] = useReducer((n: number) => n + 1, 0);
  const ecran = choisirEcran();
  const dansPages = ecran === 'pages';

  // In the same breath as the first drawing: a session that ends right after it must not go unseen.
  useLayoutEffect(() => {
    const arrets = ['zuvi.session.cleared', 'storage'].map((evenement) => plateforme.ecouter(evenement, redecider));
    return () => {
      for (const arreter of arrets) arreter();
    };
  }, []);
  useEffect(() => {
    if (ecran === 'pages') void refreshNetworkInfo();
    else viderCaches(ecran === 'installation' ? 'autreServeur' : 'finDeSession');
  }, [ecran]);
  useEffect(() => {
    logoutHooks.add(quitterPresence);
    return () => void logoutHooks.delete(quitterPresence);
  }, []);

  return (
    <>
      <BandeauHorsLigne actif={dansPages} />
      <BandeauCodePresence actif={dansPages} />
      <ConfirmProvider ecran={ecran}>
        {ecran === 'installation' && <MobileSetup onConfigured={redecider} />}
        {ecran === 'connexion' && <MobileLogin onLogin={redecider} />}
        {ecran === 'entrepot' && <WarehouseSelector onSelected={redecider} />}
        {ecran === 'pages' && (
          <ShellGestures>
            <div className="page">
              <AppRoutes onLogout={redecider} />
            </div>
            <BottomNav />
          </ShellGestures>
        )}
      </ConfirmProvider>
    </>
  );
}

/** The server computer stops sending presence codes to the phone of an administrator who signs out. */
const quitterPresence = () =>
  isAdmin() ? apiRequest('/presence/lecteurs/deconnexion', { method: 'POST', body: {} }) : undefined;
