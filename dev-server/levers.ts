import { estEcriture } from '../src/link/classification';
import type { Route } from './area';

/** What the business does to a request besides answering it. */
export interface Faults {
  /** The request never arrives: it has no effect. */
  loseRequest?: Loss;
  /** The request waits at the server computer before it takes effect. */
  delayEffect?: number;
  refuse?: { status: number; body: Record<string, unknown> };
  change?: (answer: Answer) => Partial<Answer>;
  delayAnswer?: number;
  /** The request has taken effect, and its answer never arrives. */
  loseAnswer?: Loss;
}

/** The phone's link is cut, or nothing comes, or the relay answers 504 in the server computer's place. */
export type Loss = 'cut' | 'silence' | 'timeout';

export interface Answer {
  status: number;
  headers: Record<string, string>;
  body: unknown;
  /** Nothing of this answer may reach the phone. */
  lost?: 'cut' | 'silence';
}

/** The next calls whose path contains `path`; without it, the next calls of any kind. */
export interface Target {
  path?: string;
  method?: string;
  /** Calls that only read pass unharmed. */
  writes?: boolean;
  times?: number;
}

export interface PhoneLink {
  /** Without a code the link is cut, as by a lost network. */
  end(code?: number, reason?: string): void;
}

interface NetworkMode {
  mode: 'server' | 'standalone';
  /** Undefined: a server computer too old to know the question. */
  lanMobileEnabled: boolean | undefined;
  lanHttpsEtat: string;
}

/**
 * Everything by which a test, or the page /practice, makes the business misbehave. `…Next` functions concern the
 * next matching calls; the plain fields last until they are set back.
 */
export function createLevers() {
  const plans: { target: Target; left: number; fault: Faults }[] = [];
  const links = new Set<PhoneLink>();
  const plan = (target: Target, fault: Faults) => void plans.push({ target, left: target.times ?? 1, fault });

  return {
    loseNextAnswer({ after = true, by = 'cut', ...target }: Target & { after?: boolean; by?: Loss } = {}) {
      plan(target, after ? { loseAnswer: by } : { loseRequest: by });
    },
    /** Refuses before anything is recorded. Further fields go into the answer: `code`, `motif`, `uncertain`… */
    refuseNext({
      path,
      method,
      writes,
      times,
      status = 409,
      ...body
    }: Target & { status?: number; error?: string; [extra: string]: unknown }) {
      plan({ path, method, writes, times }, { refuse: { status, body } });
    },
    /** The answer comes late; with `before`, the effect does too. */
    delayNext({ ms, before = false, ...target }: Target & { ms: number; before?: boolean }) {
      plan(target, before ? { delayEffect: ms } : { delayAnswer: ms });
    },
    /** Gives other fields to the answer (status, headers, body) after the call took effect. */
    changeNextAnswer(change: (answer: Answer) => Partial<Answer>, target: Target = {}) {
      plan(target, { change });
    },
    /** The faults planned for this request, one of each kind. */
    take({ method, path }: { method: string; path: string }): Faults {
      const faults: Faults = {};
      for (const entry of [...plans]) {
        const { target, fault } = entry;
        const kind = Object.keys(fault)[0] as keyof Faults;
        if (kind in faults || !path.includes(target.path ?? '')) continue;
        if (target.method && target.method !== method) continue;
        if (target.writes && !estEcriture(method, path)) continue;
        Object.assign(faults, fault);
        entry.left--;
        if (entry.left <= 0) plans.splice(plans.indexOf(entry), 1);
      }
      return faults;
    },
    /** Planned faults that no call has met yet. */
    planned: () => plans.map(({ target, left, fault }) => ({ ...target, left, fault: Object.keys(fault)[0] })),
    forget: () => void plans.splice(0),

    /** The server computer as the relay sees it. */
    host: 'online' as HostState,
    /** The relay keeps its sockets open and sends nothing. */
    mute: false,
    /** The relay refuses new phones for this reason: "room_full", "rate_limited"… */
    refuseJoins: null as string | null,
    /** Phones joined to this server computer through the relay. */
    links,
    /** Ends the phones' links through the relay; without a code as a lost network does. */
    endLinks(code?: number, reason?: string) {
      for (const link of [...links]) link.end(code, reason);
    },

    gzip: 'asked' as 'asked' | 'always' | 'never' | 'spoiled',
    /** Response frames with their members in another order than usual. */
    otherOrder: false,

    network: { mode: 'server', lanMobileEnabled: true, lanHttpsEtat: 'actif' } as NetworkMode,
    /** The server computer's private addresses; a phone reaches it on these alone. */
    addresses: ['192.168.1.10'],
    /** Which of its two certificates the server computer presents. */
    certificate: 0 as 0 | 1,
    /** What the door for all requests answers by itself on the Wi-Fi, without looking into them. */
    gate: null as { status: number; body: Record<string, unknown> } | null,
    /** Every call over the Wi-Fi fails with this code of the phone's bridge. */
    wifiFailure: null as { code: string; sent: boolean } | null,

    /** What `/_health` says that this server can do: leave one out to play an older server. */
    abilities: {
      soldeArrondi: 3,
      arrondiParPart: 1,
      classeResteCompte: 1,
      regleAchat: 2,
      colisAchatParDefaut: 1,
      colisPlusVendu: 1,
    } as Record<string, unknown>,
    /** Calls that an older server does not know, by a part of their path. */
    unknownCalls: [] as string[],
  };
}

export type Levers = ReturnType<typeof createLevers>;

export type HostState = 'online' | 'left' | 'gone' | 'slow' | 'busy' | 'stopped';

export interface ReceivedRequest {
  readonly method: string;
  /** With "/api" and the query. */
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: unknown;
  readonly route: Route;
}
