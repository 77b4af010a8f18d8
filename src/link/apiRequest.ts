import { choisirChemin } from './choisirChemin';
import { estEcriture } from './classification';
import type { HeaderMap, ReponseTransport } from './envelope';
import { ErreurApi, ErreurLiaison, messageOf } from './errors';
import { isValidIdempotencyKey } from './keys';
import { langueInitiale } from './language';
import { hasWriteInDoubt, markersAreSafe } from './markerStorage';
import { noteOwnChange } from './ownChanges';
import { safely } from './safely';
import { messageErreurApi, msgSessionExpired, refusesPhone } from './serverTexts';
import {
  clearSession,
  currentUser,
  getAuthToken,
  getPairingToken,
  getRefreshToken,
  msgCompteDesactive,
  noterHeureJeton,
  setAuthToken,
  setLogoutReason,
  setPairingToken,
  setRefreshToken,
  signInNumber,
  storedMachineId,
  tokenAge,
} from './session';
import { shareRunning } from './shareRunning';
import { msgReponseIllisible } from './wifi/wifiTexts';

export interface ApiRequestOptions {
  /** "GET" when absent. */
  method?: string;
  body?: unknown;
  /** Sent without the sign-in: for sign-in, renewal, pairing and ping. */
  skipAuth?: boolean;
  /** Lets the server computer recognise a write that it already holds. */
  idempotencyKey?: string;
  /** Never through the Internet relay. */
  wifiSeulement?: boolean;
}

const RENEW_AFTER_MS = 20 * 3_600_000;

const msgMaybeRecorded =
  "La réponse s'est perdue en route : l'opération a peut-être été enregistrée. Vérifiez avant de recommencer.";
const msgAlreadyRecorded =
  'Cette opération est déjà enregistrée sur le serveur (un envoi précédent avait abouti, seule la réponse s’est perdue). Vérifiez avant de recommencer.';
const msgPairingWithdrawn =
  'Ce téléphone a été retiré du serveur, ou le PIN a changé : saisissez le nouveau PIN donné par le responsable. Vos encaissements hors ligne sont gardés.';

/**
 * One request to the server computer's API ("/clients"), by the route that serves now. Gives the answer's body. Every
 * failure is an `ErreurApi` with the sentence to show; for a write it also tells whether something was recorded.
 */
export function apiRequest<T = unknown>(path: string, options: ApiRequestOptions = {}): Promise<T> {
  noteOwnChange(path, options);
  return ask(path, options, false) as Promise<T>;
}

async function ask(path: string, options: ApiRequestOptions, retried: boolean): Promise<unknown> {
  const { method = 'GET', skipAuth = false } = options;
  const fullPath = path.startsWith('/api') ? path : `/api${path.startsWith('/') ? '' : '/'}${path}`;
  const isWrite = !skipAuth && estEcriture(method, fullPath);
  const signIn = signInNumber();
  const otherSignIn = () => signInNumber() !== signIn;

  // The token that sent a write in doubt stays until that write is checked.
  if (!skipAuth && !retried && tokenAge() > RENEW_AFTER_MS && !hasWriteInDoubt()) await refreshAuthToken();
  const safe = isWrite && markersAreSafe();
  if (safe instanceof Promise) await safe;
  if (otherSignIn()) throw withoutEffect(0, msgSessionExpired, isWrite);

  const pairing = getPairingToken();
  const { status, body } = await send(method, fullPath, options, isWrite);
  if (status < 400) return body;

  const brut = errorText(body);
  const refusal = brut.trim().toLowerCase();

  // The relay's own words for "the server computer is not connected", not the server's for "no such record".
  if (status === 404 && refusal.includes('room not found'))
    throw withoutEffect(502, messageErreurApi(502), isWrite, brut);

  const unknownPhone = refusesPhone(brut);
  if (unknownPhone && pairing) {
    // A late refusal of the old pairing must not undo the one just made.
    if (getPairingToken() === pairing) {
      setPairingToken(null);
      setLogoutReason('pairingRevoked');
      clearSession();
    }
    throw new ErreurApi(status, msgPairingWithdrawn, { brut });
  }

  if (status === 401 && !skipAuth && !unknownPhone) {
    const disabled = refusal === 'user not found or disabled';
    const renewable = !disabled && !retried && !otherSignIn();
    if (renewable && (await refreshAuthToken()) && !otherSignIn()) return ask(path, options, true);
    if (!otherSignIn()) {
      if (disabled) setLogoutReason('accountDisabled');
      clearSession();
    }
    throw new ErreurApi(401, disabled ? msgCompteDesactive : msgSessionExpired, { brut });
  }

  throw serverRefusal(status, body, brut, isWrite);
}

/** Sends the request and gives an answer with a real status; whatever else happens is worded here. */
async function send(
  method: string,
  fullPath: string,
  options: ApiRequestOptions,
  ecriture: boolean,
): Promise<ReponseTransport> {
  try {
    const answer = await choisirChemin(method, fullPath, options.body, headersFor(options, ecriture), {
      ecriture,
      // Sign-in, renewal and pairing are no guarded writes, but they must not reach the server computer twice either.
      sansRenvoi: estEcriture(method, fullPath),
      wifiSeulement: options.wifiSeulement === true,
    });
    if (Number.isInteger(answer.status) && answer.status >= 100 && answer.status !== 304) return answer;
    throw new ErreurLiaison(msgReponseIllisible, { envoye: true, chemin: answer.chemin, code: 'TRAME_ILLISIBLE' });
  } catch (failure) {
    const raw = messageOf(failure) || 'Connexion relay échouée';
    if (ecriture && !(failure instanceof ErreurLiaison && !failure.envoye)) throw maybeRecorded(0, raw);
    throw withoutEffect(0, messageErreurApi(0, raw), ecriture, raw);
  }
}

function headersFor({ skipAuth, idempotencyKey }: ApiRequestOptions, isWrite: boolean): HeaderMap {
  const candidates = {
    'X-Pairing-Token': getPairingToken(),
    'X-Machine-Id': storedMachineId(),
    'X-Zuvi-Langue': langueInitiale(),
    'X-Relay-Request': '1',
    Authorization: !skipAuth && getAuthToken() && `Bearer ${getAuthToken()}`,
    'x-zuvi-idempotency-key': isWrite && isValidIdempotencyKey(idempotencyKey) && idempotencyKey,
  };
  return Object.fromEntries(Object.entries(candidates).filter((entry): entry is [string, string] => !!entry[1]));
}

/** The text of an error body; empty when it has none. */
function errorText(body: unknown): string {
  const { error } = fieldsOf(body);
  // An object may have no text form at all: the failure must still be told as what it is.
  return error === undefined || error === null ? '' : (safely(() => String(error)) ?? '');
}

const fieldsOf = (body: unknown) =>
  typeof body === 'object' && body !== null ? (body as Record<string, unknown>) : {};

function serverRefusal(status: number, body: unknown, brut: string, isWrite: boolean): ErreurApi {
  const { uncertain, code, motif, plafonds, usages } = fieldsOf(body);
  if (isWrite) {
    if (status === 502 || status === 504 || uncertain === true || /peut-être/i.test(brut)) {
      return maybeRecorded(status, brut);
    }
    if (/UNIQUE constraint failed: \w+\.id\b/i.test(brut)) {
      return new ErreurApi(status, msgAlreadyRecorded, { dejaEnregistre: true, brut });
    }
  }
  return new ErreurApi(status, messageErreurApi(status, brut), { brut, code, motif, plafonds, usages });
}

const maybeRecorded = (status: number, brut: string) =>
  new ErreurApi(status, msgMaybeRecorded, { peutEtreEnregistre: true, brut });

/** A read that gave nothing, or a write that the server computer never had: pages know the latter by its status 0. */
const withoutEffect = (status: number, reason: string, isWrite: boolean, brut = reason) =>
  isWrite ? new ErreurApi(0, `Rien n’a été enregistré : ${reason}`, { brut }) : new ErreurApi(status, reason, { brut });

const shareRenewal = shareRunning<boolean>();

/** Obtains a new access token; false when there is none to be had. Requests that need one at the same time share it. */
export function refreshAuthToken(): Promise<boolean> {
  const token = getRefreshToken();
  if (!token || !getAuthToken()) return Promise.resolve(false);
  return shareRenewal(token, () => renew(token).catch(() => false));
}

async function renew(token: string): Promise<boolean> {
  const user = currentUser()?.id;
  let answer: { token?: string; refreshToken?: string } | null = null;
  let refused = false;
  try {
    answer = await apiRequest('/auth/refresh', { method: 'POST', body: { refreshToken: token }, skipAuth: true });
  } catch (error) {
    refused = error instanceof ErreurApi && (error.status === 401 || error.status === 403);
  }

  // Meanwhile somebody signed out or in, or another page of this phone renewed first: its tokens stand.
  if (getRefreshToken() !== token) {
    return Boolean(getRefreshToken() && getAuthToken()) && currentUser()?.id === user;
  }
  if (refused) setRefreshToken(null);
  if (!answer?.token) return false;
  setAuthToken(answer.token);
  if (answer.refreshToken) setRefreshToken(answer.refreshToken);
  noterHeureJeton();
  return true;
}
