import { type ComponentType, useEffect, useState } from 'react';
import { IndicateurChargement } from './IndicateurChargement';

type Resultat<P> = { Page: ComponentType<P> } | { echec: unknown };

/**
 * A screen or page whose code loads when it is first drawn, and stays for the life of the application. A failed load
 * goes to the error screen; drawn again after it, the page loads anew.
 *
 * React's own `lazy` keeps a failure for good, and shows its waiting screen for at least 300 ms.
 */
export function pageParesseuse<P extends object>(importer: () => Promise<ComponentType<P>>): ComponentType<P> {
  let chargee: Resultat<P> | undefined;
  const charger = (): Promise<Resultat<P>> =>
    importer().then(
      (Page) => {
        chargee = { Page };
        return chargee;
      },
      (echec) => ({ echec }),
    );

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, where its file is named
  return function PageParesseuse(props: P) {
    const [resultat, setResultat] = useState(chargee);
    const [chargement] = useState(() => (resultat ? undefined : charger()));
    useEffect(() => void chargement?.then(setResultat), [chargement]);

    if (!resultat) return <IndicateurChargement />;
    if ('echec' in resultat) throw resultat.echec;
    return <resultat.Page {...props} />;
  };
}
