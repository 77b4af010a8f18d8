import './kit/styles/tokens.css';
import './kit/styles/kit.css';

import { createRoot } from 'react-dom/client';
import { watchHistory } from './kit/modalStack';
import { watchPrintErrors } from './kit/printing';
import { setCatalogueLoader } from './link/language';
import { startLink } from './link/startLink';
import { App } from './shell/App';
import { openDefaultPage } from './shell/AppRoutes';
import { startApp } from './shell/startUp';
import { startSlips } from './slips/slipsStore';
import { chargerCatalogue } from './translation/catalogue';

// The running phone, built in this order. Nothing else starts by being imported.
setCatalogueLoader(chargerCatalogue);
startLink();
startSlips();
watchHistory();
watchPrintErrors();
void startApp({
  show() {
    openDefaultPage();
    // The error screen tells the user. The failure itself may hold his data and is not for the phone's log.
    const onCaughtError = import.meta.env.DEV ? undefined : () => {};
    createRoot(document.getElementById('root')!, { onCaughtError }).render(<App />);
  },
});
