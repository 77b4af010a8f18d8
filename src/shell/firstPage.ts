import { safely } from '../link/safely';
import { pageParDefaut, routeAutorisee } from './navigation';
import { can } from './rights';
import { chooseScreen } from './rootScreen';

/**
 * Settles before the first drawing which page the application opens with, and tells it. Nothing while the user may not
 * see it, or something is still missing.
 */
export function openFirstPage(): string | undefined {
  return safely(() => {
    if (chooseScreen() !== 'pages') return;
    // Led there by the route above, the router would draw the application twice.
    const withoutPath = /^(#\/?)?$/.test(location.hash);
    if (withoutPath) history.replaceState(history.state, '', `#${pageParDefaut(can)}`);
    const path = location.hash.slice(1);
    return routeAutorisee(path, can) ? path : undefined;
  });
}
