import { platform, type SocketLike, type Stop } from '../platform';
import { safely } from '../safely';
import { isUnknownRoom, MESSAGES_RELAI, messageErreurRelai } from './relayTexts';

/** The failure of a request that certainly never left the phone. */
export class UnsentError extends Error {}

/** "ERP-" and two groups of 5 characters, none of which can be taken for another (no I, O, 0 or 1). */
export const FORMAT_CODE_SERVEUR = /^ERP-[A-HJ-NP-Z2-9]{5}-[A-HJ-NP-Z2-9]{5}$/;
const FORMAT_CODE_V1 = /^ERP-[A-Z0-9]{4}-[A-Z0-9]{4}$/;

const CONNECT_TIMEOUT_MS = 10_000;
/** Close code of the relay for a room that does not exist. */
const UNKNOWN_ROOM = 4004;

export const MSG_CLOSED = 'Connexion relay fermée';

/** Why no room can have this code, or nothing when it is well formed. */
export function codeRefusal(code: string): string | undefined {
  if (FORMAT_CODE_SERVEUR.test(code)) return undefined;
  if (!FORMAT_CODE_V1.test(code)) return MESSAGES_RELAI.bad_room;
  return `Le code ${code} vient d’un serveur ZUVI V1 : mettez le poste serveur à jour en ZUVI V2, puis demandez son nouveau code (format ERP-XXXXX-XXXXX, dans Paramètres › Préférences › Mode réseau du poste serveur).`;
}

/**
 * Where to open the socket. A relay without an address of its own is at the page's. Tokens travel on this link: it is
 * encrypted, unless it stays on this machine or goes where the page itself came from.
 */
export function relayAddress(relayUrl: string, page: string): string {
  const url = new URL(`${relayUrl}/v2/join`, page);
  const address = url.href.replace(/^http/, 'ws');
  const isSafe = address.startsWith('wss:') || /^(localhost|127\.[\d.]+|\[::1\])$/.test(url.hostname);
  if (!isSafe && url.host !== new URL(page).host) throw new Error('adresse de relai non chiffrée');
  return address;
}

interface JoinEnd {
  joined(): void;
  /** `unknownRoom`: there is no such room, or its server computer is off. */
  failed(message: string, unknownRoom: boolean): void;
}

/** Joins the room on a socket that is being opened. The result gives up, without a word. */
export function joinRoom(ws: SocketLike, room: string, wasConnected: () => boolean, end: JoinEnd): Stop {
  const finish = () => {
    cancelTimeout();
    ws.onopen = ws.onmessage = ws.onerror = ws.onclose = null;
  };
  const giveUp = () => {
    finish();
    safely(() => ws.close());
  };
  const fail = (message: string, unknownRoom = false) => {
    giveUp();
    end.failed(message, unknownRoom);
  };
  const cancelTimeout = platform.after(CONNECT_TIMEOUT_MS, () => fail('Délai de connexion dépassé'));

  ws.onopen = () => safely(() => ws.send(JSON.stringify({ type: 'join', protocol: 'zuvi2', room })));
  ws.onmessage = ({ data }) => {
    const frame = parseFrame(data);
    if (frame?.type === 'connected') {
      finish();
      end.joined();
    } else if (frame?.type === 'error') {
      const refusal = { code: textOrEmpty(frame.code), error: textOrEmpty(frame.error) };
      const message = messageErreurRelai(refusal, wasConnected());
      fail(message ?? (refusal.error || 'Erreur relay'), isUnknownRoom(refusal));
    }
  };
  ws.onerror = () => fail('Erreur WebSocket');
  ws.onclose = ({ code, reason }) => {
    const unknownRoom = code === UNKNOWN_ROOM;
    const refusal = { code: unknownRoom ? 'room_not_found' : '', reason };
    fail(messageErreurRelai(refusal, wasConnected()) ?? MSG_CLOSED, unknownRoom);
  };
  return giveUp;
}

export function parseFrame(data: unknown): Record<string, unknown> | undefined {
  try {
    const frame = JSON.parse(String(data));
    return typeof frame === 'object' && frame !== null ? frame : undefined;
  } catch {
    return undefined;
  }
}

export const textOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '');
