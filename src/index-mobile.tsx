import './kit/styles/tokens.css';
import './kit/styles/kit.css';

import { createRoot } from 'react-dom/client';
import { ecouterErreursImpression } from './kit/impression';
import { ecouterHistorique } from './kit/pileModale';
import { demarrerLien } from './link/demarrage';
import { brancherCatalogues } from './link/langue';
import { App } from './shell/App';
import { ouvrirPageParDefaut } from './shell/AppRoutes';
import { demarrer } from './shell/demarrage';
import { demarrerBordereaux } from './slips/slipsStore';
import { chargerCatalogue } from './translation/catalogue';

// The running phone, built in this order. Nothing else starts by being imported.
brancherCatalogues(chargerCatalogue);
demarrerLien();
demarrerBordereaux();
ecouterHistorique();
ecouterErreursImpression();
void demarrer({
  afficher() {
    ouvrirPageParDefaut();
    // The error screen tells the user. The failure itself may hold his data and is not for the phone's log.
    const onCaughtError = import.meta.env.DEV ? undefined : () => {};
    createRoot(document.getElementById('root')!, { onCaughtError }).render(<App />);
  },
});
