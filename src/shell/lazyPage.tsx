import { type ComponentType, useEffect, useState } from 'react';
import { IndicateurChargement } from './IndicateurChargement';

type LoadResult<P> = { Page: ComponentType<P> } | { failure: unknown };

/**
 * A screen or page whose code loads when it is first drawn, and stays for the life of the application. A failed load
 * goes to the error screen; drawn again after it, the page loads anew.
 *
 * React's own `lazy` keeps a failure for good, and shows its waiting screen for at least 300 ms.
 */
export function lazyPage<P extends object>(
  importer: () => Promise<ComponentType<P>>,
  Waiting: ComponentType<P> = IndicateurChargement,
): ComponentType<P> {
  let loaded: LoadResult<P> | undefined;
  const load = (): Promise<LoadResult<P>> =>
    importer().then(
      (Page) => {
        loaded = { Page };
        return loaded;
      },
      (failure) => ({ failure }),
    );

  return function LazyPage(props: P) {
    const [result, setResult] = useState(loaded);
    const [loading] = useState(() => (result ? undefined : load()));
    useEffect(() => void loading?.then(setResult), [loading]);

    if (!result) return <Waiting {...props} />;
    if ('failure' in result) throw result.failure;
    return <result.Page {...props} />;
  };
}
