/** The instant from which slips follow the corrected split rule, as the server computer's settings hold it. */
import { pageCache } from '../kit/reads/caches';
import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { avecRelance } from '../link/avecRelance';
import { signInNumber } from '../link/session';
import { shareRunning } from '../link/shareRunning';
import { lireDateIso } from './slipBalances';

const SETTING = 'settlementSplitRuleSince';

/** `value`: milliseconds since 1970, or null when every slip follows the old rule. */
export type SplitRuleSince = { ok: true; value: number | null } | { ok: false; error: string };

const known = pageCache<{ value: number | null }>('splitRule', 'otherServer');
const shareRead = shareRunning<SplitRuleSince>();

/** What was read, or null until a read succeeds. */
export const splitRuleSinceCache = (): { value: number | null } | null => known.read() ?? null;

/** Read once for the whole run; all who ask meanwhile share one read. After a failure the next one reads again. */
export async function loadSplitRuleSince(): Promise<SplitRuleSince> {
  const answer = known.read();
  // Another sign-in may be at another server computer: it does not wait for the read of the former one.
  return answer ? { ok: true, ...answer } : shareRead(String(signInNumber()), fetchSplitRuleSince);
}

async function fetchSplitRuleSince(): Promise<SplitRuleSince> {
  try {
    const answer = avecRelance(readSetting, {
      relanceApresMs: 3_000,
      essaisSupplementaires: 2,
      pauseApresErreurMs: 800,
      attenteFinaleMs: 6_000,
    });
    return { ok: true, ...(await known.keep(answer)) };
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message.trim()) || 'erreur inconnue' };
  }
}

export const msgRegleIllisible = (error: string): string =>
  `Date de la nouvelle règle NU / Emballage illisible (${error}) : soldes NU / Emballage calculés selon l'ancienne règle (1.3.68).`;

/** The instant in the server computer's answer, or null when it holds none for this setting. */
export function dateReglageDepuis(answer: unknown): number | null {
  if (typeof answer !== 'object' || answer === null) return null;
  const { id, value, since, name } = answer as Record<string, unknown>;
  if (id && String(id) !== SETTING) return null;
  return lireDateIso(value) ?? lireDateIso(since) ?? lireDateIso(name);
}

async function readSetting(): Promise<{ value: number | null }> {
  try {
    return { value: dateReglageDepuis(await apiRequest(recordPath('settings', SETTING))) };
  } catch (error) {
    if ((error as { status?: unknown } | null)?.status === 404) return { value: null };
    throw error;
  }
}
