import { choisirChemin, type ReponseTransport } from './choisirChemin';
import { estEcriture } from './classement';
import { CLES, isValidIdempotencyKey } from './cles';
import type { Entetes } from './enveloppe';
import { ErreurApi, ErreurLiaison } from './erreurs';
import { langueInitiale } from './langue';
import { ecritureEnAttenteDeVerification } from './marques';
import { plateforme } from './plateforme';
import {
  ageJeton,
  clearSession,
  currentUser,
  getAuthToken,
  getPairingToken,
  getRefreshToken,
  msgCompteDesactive,
  noterHeureJeton,
  numeroConnexion,
  sansEchec,
  setAuthToken,
  setLogoutReason,
  setPairingToken,
  setRefreshToken,
} from './session';
import { messageErreurApi, msgSessionExpiree, refuseTelephone } from './textesServeur';
import { msgReponseIllisible } from './textesWifi';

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

const AGE_RENOUVELLEMENT_MS = 20 * 3_600_000;

const msgPeutEtreEnregistree =
  "La réponse s'est perdue en route : l'opération a peut-être été enregistrée. Vérifiez avant de recommencer.";
const msgDejaEnregistree =
  'Cette opération est déjà enregistrée sur le serveur (un envoi précédent avait abouti, seule la réponse s’est perdue). Vérifiez avant de recommencer.';
const msgAppairageRetire =
  'Ce téléphone a été retiré du serveur, ou le PIN a changé : saisissez le nouveau PIN donné par le responsable. Vos encaissements hors ligne sont gardés.';

/**
 * One request to the server computer's API ("/clients"), by the route that serves now. Gives the answer's body. Every
 * failure is an `ErreurApi` with the sentence to show; for a write it also tells whether something was recorded.
 */
export function apiRequest<T = unknown>(path: string, options: ApiRequestOptions = {}): Promise<T> {
  return demander(path, options, false) as Promise<T>;
}

async function demander(path: string, options: ApiRequestOptions, rejeu: boolean): Promise<unknown> {
  const { method = 'GET', skipAuth = false } = options;
  const chemin = path.startsWith('/api') ? path : `/api${path.startsWith('/') ? '' : '/'}${path}`;
  const ecriture = !skipAuth && estEcriture(method, chemin);
  const connexion = numeroConnexion();
  const autreConnexion = () => numeroConnexion() !== connexion;

  // The token that sent a write in doubt stays until that write is checked.
  if (!skipAuth && !rejeu && ageJeton() > AGE_RENOUVELLEMENT_MS && !ecritureEnAttenteDeVerification()) {
    await refreshAuthToken();
    if (autreConnexion()) throw sansEffet(0, msgSessionExpiree, ecriture);
  }

  const appairage = getPairingToken();
  const { status, body } = await envoyer(method, chemin, options, ecriture);
  if (status < 400) return body;

  const brut = texteErreur(body);
  const refus = brut.trim().toLowerCase();

  // The relay's own words for "the server computer is not connected", not the server's for "no such record".
  if (status === 404 && refus.includes('room not found')) throw sansEffet(502, messageErreurApi(502), ecriture, brut);

  const telephoneInconnu = refuseTelephone(brut);
  if (telephoneInconnu && appairage) {
    // A late refusal of the old pairing must not undo the one just made.
    if (getPairingToken() === appairage) {
      setPairingToken(null);
      setLogoutReason('pairingRevoked');
      clearSession();
    }
    throw new ErreurApi(status, msgAppairageRetire, { brut });
  }

  if (status === 401 && !skipAuth && !telephoneInconnu) {
    const desactive = refus === 'user not found or disabled';
    const renouvelable = !desactive && !rejeu && !autreConnexion();
    if (renouvelable && (await refreshAuthToken()) && !autreConnexion()) return demander(path, options, true);
    if (!autreConnexion()) {
      if (desactive) setLogoutReason('accountDisabled');
      clearSession();
    }
    throw new ErreurApi(401, desactive ? msgCompteDesactive : msgSessionExpiree, { brut });
  }

  throw refusDuServeur(status, body, brut, ecriture);
}

/** Sends the request and gives an answer with a real status; whatever else happens is worded here. */
async function envoyer(
  method: string,
  chemin: string,
  options: ApiRequestOptions,
  ecriture: boolean,
): Promise<ReponseTransport> {
  try {
    const reponse = await choisirChemin(method, chemin, options.body, entetes(options, ecriture), {
      ecriture,
      // Sign-in, renewal and pairing are no guarded writes, but they must not reach the server computer twice either.
      sansRenvoi: estEcriture(method, chemin),
      wifiSeulement: options.wifiSeulement === true,
    });
    if (Number.isInteger(reponse.status) && reponse.status >= 100 && reponse.status !== 304) return reponse;
    throw new ErreurLiaison(msgReponseIllisible, { envoye: true, chemin: reponse.chemin, code: 'TRAME_ILLISIBLE' });
  } catch (echec) {
    const brut = (echec instanceof Error && echec.message) || 'Connexion relay échouée';
    if (ecriture && !(echec instanceof ErreurLiaison && !echec.envoye)) throw peutEtreEnregistree(0, brut);
    throw sansEffet(0, messageErreurApi(0, brut), ecriture, brut);
  }
}

function entetes({ skipAuth, idempotencyKey }: ApiRequestOptions, ecriture: boolean): Entetes {
  const possibles = {
    'X-Pairing-Token': getPairingToken(),
    'X-Machine-Id': plateforme.local.lire(CLES.machine),
    'X-Zuvi-Langue': langueInitiale(),
    'X-Relay-Request': '1',
    Authorization: !skipAuth && getAuthToken() && `Bearer ${getAuthToken()}`,
    'x-zuvi-idempotency-key': ecriture && isValidIdempotencyKey(idempotencyKey) && idempotencyKey,
  };
  return Object.fromEntries(Object.entries(possibles).filter((entete): entete is [string, string] => !!entete[1]));
}

/** The text of an error body; empty when it has none. */
function texteErreur(body: unknown): string {
  const { error } = champs(body);
  // An object may have no text form at all: the failure must still be told as what it is.
  return error === undefined || error === null ? '' : (sansEchec(() => String(error)) ?? '');
}

const champs = (body: unknown) => (typeof body === 'object' && body !== null ? (body as Record<string, unknown>) : {});

function refusDuServeur(status: number, body: unknown, brut: string, ecriture: boolean): ErreurApi {
  const { uncertain, code, motif, plafonds, usages } = champs(body);
  if (ecriture) {
    if (status === 502 || status === 504 || uncertain === true || /peut-être/i.test(brut)) {
      return peutEtreEnregistree(status, brut);
    }
    if (/UNIQUE constraint failed: \w+\.id\b/i.test(brut)) {
      return new ErreurApi(status, msgDejaEnregistree, { dejaEnregistre: true, brut });
    }
  }
  return new ErreurApi(status, messageErreurApi(status, brut), { brut, code, motif, plafonds, usages });
}

const peutEtreEnregistree = (status: number, brut: string) =>
  new ErreurApi(status, msgPeutEtreEnregistree, { peutEtreEnregistre: true, brut });

/** A read that gave nothing, or a write that the server computer never had: pages know the latter by its status 0. */
const sansEffet = (status: number, raison: string, ecriture: boolean, brut = raison) =>
  ecriture
    ? new ErreurApi(0, `Rien n’a été enregistré : ${raison}`, { brut })
    : new ErreurApi(status, raison, { brut });

let renouvellement: { jeton: string; fin: Promise<boolean> } | undefined;

/** Obtains a new access token; false when there is none to be had. Requests that need one at the same time share it. */
export function refreshAuthToken(): Promise<boolean> {
  const jeton = getRefreshToken();
  if (!jeton || !getAuthToken()) return Promise.resolve(false);
  if (renouvellement?.jeton === jeton) return renouvellement.fin;
  const celuiCi = {
    jeton,
    fin: renouveler(jeton)
      .catch(() => false)
      .finally(() => {
        if (renouvellement === celuiCi) renouvellement = undefined;
      }),
  };
  renouvellement = celuiCi;
  return celuiCi.fin;
}

async function renouveler(jeton: string): Promise<boolean> {
  const utilisateur = currentUser()?.id;
  let reponse: { token?: string; refreshToken?: string } | null = null;
  let refuse = false;
  try {
    reponse = await apiRequest('/auth/refresh', { method: 'POST', body: { refreshToken: jeton }, skipAuth: true });
  } catch (erreur) {
    refuse = erreur instanceof ErreurApi && (erreur.status === 401 || erreur.status === 403);
  }

  // Meanwhile somebody signed out or in, or another page of this phone renewed first: its tokens stand.
  if (getRefreshToken() !== jeton) {
    return Boolean(getRefreshToken() && getAuthToken()) && currentUser()?.id === utilisateur;
  }
  if (refuse) setRefreshToken(null);
  if (!reponse?.token) return false;
  setAuthToken(reponse.token);
  if (reponse.refreshToken) setRefreshToken(reponse.refreshToken);
  noterHeureJeton();
  return true;
}
