import { useEffect, useLayoutEffect, useReducer } from 'react';
import { HashRouter } from 'react-router';
import { BandeauHorsLigne } from '../kit/online';
import { clearCaches, restartApplication } from '../kit/reads/caches';
import { ConfirmProvider } from '../kit/sheets/ConfirmProvider';
import { forgetDeletedWarehouse } from '../kit/warehouses';
import { refreshNetworkInfo } from '../link/networkInfo';
import { platform } from '../link/platform';
import { followsSomebodyElse } from '../link/session';
import { BandeauCodePresence } from '../presence/BandeauCodePresence';
import { AppRoutes } from './AppRoutes';
import { BottomNav } from './BottomNav';
import { ErrorBoundary } from './ErrorBoundary';
import { lazyPage } from './lazyPage';
import { chooseScreen } from './rootScreen';
import { ShellGestures } from './ShellGestures';
import './shell.css';

const MobileSetup = lazyPage(async () => (await import('../setup/MobileSetup')).MobileSetup);
const MobileLogin = lazyPage(async () => (await import('../setup/MobileLogin')).MobileLogin);
const WarehouseSelector = lazyPage(async () => (await import('../setup/WarehouseSelector')).WarehouseSelector);

/** The running interface, whatever it has to show. */
export function App() {
  return (
    <HashRouter useTransitions={false}>
      <ErrorBoundary>
        <Root />
      </ErrorBoundary>
    </HashRouter>
  );
}

/** Chooses the screen from what the phone has stored, and holds what stands above every screen. */
function Root() {
  const [, decideAgain] = useReducer((n: number) => n + 1, 0);
  const screen = chooseScreen();
  const inPages = screen === 'pages';

  // In the same breath as the first drawing: a session that ends right after it must not go unseen.
  useLayoutEffect(() => {
    const stops = ['zuvi.session.cleared', 'storage'].map((event) => platform.on(event, decideAgain));
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  useEffect(() => {
    if (screen !== 'pages') return clearCaches(screen === 'setup' ? 'otherServer' : 'sessionEnd');
    void refreshNetworkInfo();
    void forgetDeletedWarehouse().then((forgotten) => forgotten && decideAgain());
  }, [screen]);

  return (
    <>
      <BandeauHorsLigne actif={inPages} />
      <BandeauCodePresence actif={inPages} />
      <ConfirmProvider ecran={screen}>
        {screen === 'setup' && <MobileSetup onConfigured={decideAgain} />}
        {screen === 'sign-in' && (
          <MobileLogin onLogin={() => (followsSomebodyElse() ? restartApplication() : decideAgain())} />
        )}
        {screen === 'warehouse' && <WarehouseSelector onSelected={decideAgain} />}
        {screen === 'pages' && (
          <ShellGestures>
            <div className="page">
              <AppRoutes onLogout={decideAgain} />
            </div>
            <BottomNav />
          </ShellGestures>
        )}
      </ConfirmProvider>
    </>
  );
}
