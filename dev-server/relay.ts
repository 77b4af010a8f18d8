import type { Clock } from './area';
import type { Business } from './core';
import { responseFrame } from './frames';
import type { HostState, PhoneLink } from './levers';

const HELLO_LIMIT_MS = 5_000;
const MOST_PHONES = 50;

/** The relay's end of a phone's socket. */
export interface PhoneSocket {
  send(text: string): void;
  close(code: number, reason: string): void;
  /** Ends the link without a word, as a lost network does. */
  cut(): void;
}

/** What the relay answers in the server computer's place, and tells a phone that wants to join. */
const HOSTS: Record<HostState, { status: number; error: string; join?: string } | null> = {
  online: null,
  left: { status: 502, error: 'Server disconnected', join: 'host_offline' },
  gone: { status: 404, error: 'room not found', join: 'room_not_found' },
  slow: { status: 504, error: 'Gateway timeout' },
  busy: { status: 429, error: 'Too many requests' },
  stopped: { status: 500, error: 'Local server error' },
};

/** The Internet relay: joins a phone and the server computer whose code it names, and carries their frames. */
export function createRelay(businesses: readonly Business[], clock: Clock) {
  /** Takes a phone's new socket; what the phone sends goes to `receive`. */
  return function accept(socket: PhoneSocket) {
    let business: Business | undefined;
    let open = true;
    const forgetHello = clock.after(HELLO_LIMIT_MS, () => refuseJoin('hello_timeout'));

    const link: PhoneLink = {
      end(code, reason = '') {
        ended('relay', code, reason);
        if (code) socket.close(code, reason);
        else socket.cut();
      },
    };
    const ended = (by: string, code?: number, reason?: string) => {
      open = false;
      forgetHello();
      business?.levers.links.delete(link);
      business?.log.note('close', { by, code, reason });
    };
    const say = (frame: object) => {
      if (!business?.levers.mute) socket.send(JSON.stringify(frame));
    };
    const refuseJoin = (code: string) => {
      say({ type: 'error', code, error: code });
      link.end(1008, code);
    };

    const join = ({ type, protocol, room }: Frame) => {
      forgetHello();
      if (type !== 'join') return refuseJoin('hello_timeout');
      if (protocol !== 'zuvi2') return refuseJoin('protocol');
      if (!/^ERP(-[A-HJ-NP-Z2-9]{5}){2}$/.test(String(room))) return refuseJoin('bad_room');
      business = businesses.find((one) => one.room === room);
      if (!business) return link.end(4004, 'room_not_found');

      business.log.note('join', { room });
      const { host, refuseJoins, links } = business.levers;
      const absence = HOSTS[host]?.join;
      if (absence) return link.end(4004, absence);
      if (refuseJoins) return refuseJoin(refuseJoins);
      if (links.size >= MOST_PHONES) return refuseJoin('room_full');
      links.add(link);
      say({ type: 'connected' });
    };

    const carry = async ({ requestId, method, path, headers, body }: Frame, { levers, log, handle }: Business) => {
      const request = { method: String(method), path: String(path), headers: headers as Record<string, string>, body };
      const absence = HOSTS[levers.host];
      if (absence) log.note('relay answers', { ...request, ...absence });
      const answer = absence
        ? { status: absence.status, headers: {}, body: { error: absence.error }, lost: undefined }
        : await handle(request);
      if (!open || levers.mute || answer.lost === 'silence') return;
      if (answer.lost === 'cut') link.end();
      else socket.send(responseFrame(requestId, answer, request.headers, levers));
    };

    return {
      receive(text: string) {
        const frame = read(text);
        if (!open || !frame) return;
        if (!business) join(frame);
        else if (frame.type === 'request') void carry(frame, business);
        else if (frame.type === 'ping') {
          business.log.note('ping', null);
          say({ type: 'pong' });
        }
      },
      closed(code?: number, reason?: string) {
        if (open) ended('phone', code, reason);
      },
    };
  };
}

type Frame = Record<string, unknown>;

function read(text: string): Frame | undefined {
  try {
    const frame = JSON.parse(text);
    return typeof frame === 'object' && frame !== null ? frame : undefined;
  } catch {
    return undefined;
  }
}
