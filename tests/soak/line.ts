import type { Clock, Route } from '../../dev-server/area';
import type { Business, Envelope } from '../../dev-server/core';
import type { Levers } from '../../dev-server/levers';

/** Requests that something can happen to: a write, a question what became of one, the renewal of a sign-in. */
export type Target = 'write' | 'check' | 'renewal';

/** "slow": the request travels for 70 s. Anything else happens where it arrives. */
export type Fault = 'slow' | ((levers: Levers, path: string) => void);

const SLOW_MS = 70_000;
const LATE_MS = 240_000;

/** The way to a business, with what the next requests meet on it. `late`: they arrive whatever has become of their link. */
export function createLine(business: Business, clock: Clock, late: boolean) {
  const next: Record<Target, Fault[]> = { write: [], check: [], renewal: [] };
  const travelling = new Set<(arrives: boolean) => void>();
  /** Entries that were sent in one user's name and came in another's. */
  const strayed: string[] = [];

  const travel = () =>
    new Promise<boolean>((end) => {
      if (!late) travelling.add(end);
      clock.after(late ? LATE_MS : SLOW_MS, () => end(true));
    });

  /** A request that outlives its user's session must not be recorded in the next one's name. */
  async function checkUser({ headers, body }: Envelope): Promise<void> {
    const { enteredBy } = (body ?? {}) as { enteredBy?: string };
    const sender = await business.handle({ method: 'GET', path: '/api/auth/me', headers });
    const { username } = sender.body as { username?: string };
    if (enteredBy && username && username !== enteredBy) strayed.push(`${enteredBy}’s entry came as ${username}’s`);
  }

  let underWay = 0;
  async function handle(envelope: Envelope, route?: Route) {
    underWay++;
    const answer = await carry(envelope, route).finally(() => underWay--);
    return answer ?? new Promise<never>(() => {});
  }

  /** Gives nothing for a request that is lost on its way. */
  async function carry(envelope: Envelope, route?: Route) {
    const target = targetOf(envelope);
    if (target === 'write') await checkUser(envelope);
    const fault = target && next[target].shift();
    if (fault === 'slow') {
      if (!(await travel())) return undefined;
    } else {
      fault?.(business.levers, envelope.path);
    }
    return business.handle(envelope, route);
  }

  return {
    business: { ...business, handle },
    next,
    strayed,
    isBusy: () => underWay > 0,
    /** Decides at once what becomes of the requests that still travel. */
    land(arrives: boolean): void {
      for (const end of travelling) end(arrives);
      travelling.clear();
    },
    calm(): void {
      for (const faults of Object.values(next)) faults.splice(0);
    },
  };
}

function targetOf({ path, headers = {} }: Envelope): Target | undefined {
  if (headers['x-zuvi-idempotency-key'] || /casse-line-save|inventory-count-lines/.test(path)) return 'write';
  if (path.endsWith('/auth/refresh')) return 'renewal';
  const isAsked = /treasur|supplier_documents|salary_advances|payments|settlement_slips|delivery_notes|casse|inventory/;
  return isAsked.test(path) ? 'check' : undefined;
}
