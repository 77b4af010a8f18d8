import { platform } from '../link/platform';
import { safely } from '../link/safely';

const KEY = 'zuvi.mobile.recentUsernames';
const MAX_NAMES = 3;

/** The last users who signed in on this phone, the most recent first. */
export function lireNomsRecents(): string[] {
  const names: unknown = safely(() => JSON.parse(platform.local.read(KEY) ?? '[]'));
  return Array.isArray(names) ? names.filter((name) => typeof name === 'string').slice(0, MAX_NAMES) : [];
}

export function retenirNomRecent(name: string): void {
  const names = [name, ...lireNomsRecents().filter((other) => other !== name)].slice(0, MAX_NAMES);
  safely(() => platform.local.write(KEY, JSON.stringify(names)));
}
