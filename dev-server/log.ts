import type { Clock } from './area';
import type { ReceivedRequest } from './levers';

export interface LogEntry {
  readonly at: number;
  /** "request", "answer", "join", "ping", "close"… */
  readonly what: string;
  readonly detail: unknown;
}

const MOST_ENTRIES = 5_000;

/** All that passed between the phones and the business, the newest last. */
export function createLog(clock: Clock) {
  const entries: LogEntry[] = [];
  return {
    entries: entries as readonly LogEntry[],
    note(what: string, detail: unknown) {
      if (entries.length >= MOST_ENTRIES) entries.splice(0, MOST_ENTRIES / 5);
      entries.push({ at: clock.now(), what, detail });
    },
    /** The requests that phones sent, those lost on the way included, whose path contains `part`. */
    requests: (part = '') =>
      entries
        .filter(({ what }) => what === 'request')
        .map(({ detail }) => detail as ReceivedRequest)
        .filter(({ path }) => path.includes(part)),
  };
}

const SECRETS = /^(authorization|x-pairing-token|password|pin|token|refreshToken)$/i;

/** For the control page: secrets stay hidden, but for the end that tells two of them apart. */
export function readable(entries: readonly LogEntry[]): string {
  return JSON.stringify(entries, (name, value) =>
    SECRETS.test(name) && typeof value === 'string' ? `…${value.slice(-4)}` : value,
  );
}
