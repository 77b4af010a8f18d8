import type { LanResult } from '../bridges';

/** How the phone's own bridge behaves; read at each call. */
export interface LanSwitches {
  /** What `version` gives; a text makes it throw. */
  version: number | string;
  wifi: boolean;
  /** Answers stay in the phone: only `etat` gives them. */
  losesEvents: boolean;
  /** Event details and states as JSON text or as objects. */
  texts: boolean;
  chunk: number;
  /** Added to the length that is announced for an answer. */
  wrongLength: number;
}

export const lanSwitches = (): LanSwitches => ({
  version: 1,
  wifi: true,
  losesEvents: false,
  texts: false,
  chunk: 65_536,
  wrongLength: 0,
});

type Carry = (json: string, signal: AbortSignal) => Promise<LanResult>;

/**
 * The phone's `ZuviLan`, as its page sees it. Like the objects of a web view's native part, it takes texts and
 * numbers only, and its functions work only when they are called on it.
 */
export function createLanBridge(
  carry: Carry,
  emit: (event: string, detail: unknown) => void,
  switches: LanSwitches = lanSwitches(),
) {
  const calls = new Map<string, { stop: AbortController; text: string; answer?: object }>();
  const worded = (value: object) => (switches.texts ? JSON.stringify(value) : value);

  const start = async (callId: string, json: string) => {
    const call = { stop: new AbortController(), text: '', answer: undefined as object | undefined };
    calls.set(callId, call);
    const finish = (answer: object) => {
      call.answer = { callId, ...answer };
      if (!switches.losesEvents) emit('zuvi-lan', worded(call.answer));
    };
    // This one answer comes while the page's call still runs.
    if (!switches.wifi) return finish({ ok: false, code: 'PAS_DE_WIFI', sent: false });

    const result = await carry(json, call.stop.signal);
    if (!result.ok) return finish(result);
    call.text = result.text;
    finish({
      ok: true,
      status: result.status,
      parts: Math.ceil(call.text.length / switches.chunk),
      length: call.text.length + switches.wrongLength,
      empreinte: result.empreinte,
    });
  };

  const bridge = {
    version() {
      if (typeof switches.version === 'string') throw new Error(switches.version);
      return switches.version;
    },
    request: (callId: string, json: string) => void start(callId, json),
    probe(callId: string, host: string, port: number, timeoutMs: number) {
      const limits = { connectTimeoutMs: timeoutMs, timeoutMs };
      void start(callId, JSON.stringify({ host, port, method: 'GET', path: '/api/_network/ping', ...limits }));
    },
    take(callId: string, index: number) {
      return calls.get(callId)?.text.slice(index * switches.chunk, (index + 1) * switches.chunk);
    },
    release: (callId: string) => void calls.delete(callId),
    cancel: (callId: string) => calls.get(callId)?.stop.abort(),
    etat(callId: string) {
      const call = calls.get(callId);
      return call && worded(call.answer ?? { enCours: true });
    },
    wifi: () => JSON.stringify({ wifi: switches.wifi }),
  };
  return asNative(bridge);
}

/** Gives plain functions the manners of a web view's native object. */
export function asNative<T extends object>(functions: T): T {
  const native = {} as Record<string, unknown>;
  for (const [name, run] of Object.entries(functions)) {
    native[name] = function (this: unknown, ...values: unknown[]) {
      if (this !== native) throw new TypeError(`${name} was called apart from its bridge`);
      if (values.some((value) => typeof value === 'object' || typeof value === 'function')) {
        throw new TypeError(`${name} takes texts and numbers only`);
      }
      return run(...values);
    };
  }
  return native as T;
}
