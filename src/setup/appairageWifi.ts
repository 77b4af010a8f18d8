import { marquerWifiOk } from '../link/etatWifi';
import { plateforme } from '../link/plateforme';
import { type CodePont, lanProbe, lanRequest, lireObjet } from '../link/pontLan';
import { lireCodeServeur, oublierCodeServeur } from '../link/relais';
import { getMachineId, modeleTelephone, setPairingToken } from '../link/session';
import { reglerChemin } from '../link/sondesWifi';
import { messageErreurApi } from '../link/textesServeur';
import {
  messageCertificatCourt,
  messageErreurWifi,
  msgAdresseIntrouvable,
  msgErreurTls,
  msgServeurAncien,
  msgTelephonesWifiDesactives,
} from '../link/textesWifi';
import { codeDeControle, enregistrerWifiLocal, lireChemin, lireWifiLocal, parseAdresseWifi } from '../link/wifiLocal';

/** A server computer on the Wi-Fi, recognised by its certificate. */
export interface ServeurWifi {
  /** Its private IPv4 address. */
  host: string;
  port: number;
  /** SHA-256 of its certificate: 64 lower-case hexadecimal digits. */
  empreinte: string;
}

/** `code`: the digits that the user compares with those on the server computer before typing the PIN. */
export type ResultatSondeWifi = ({ ok: true; code: string } & ServeurWifi) | { ok: false; erreur: string };

export class ErreurAppairageWifi extends Error {
  constructor(
    message: string,
    /** Why the request failed on its way; absent when the server computer answered and refused. */
    readonly code: CodePont | undefined,
    /** False only when the server computer certainly received nothing. */
    readonly envoye: boolean,
  ) {
    super(message);
    this.name = 'ErreurAppairageWifi';
  }
}

export const msgNePasApparier =
  "N'appariez pas ce téléphone : un autre appareil se fait peut-être passer pour le poste serveur. Prévenez le responsable.";
const msgPasEnModeReseau =
  'Le poste serveur n’est pas en mode réseau : activez-le dans Paramètres › Préférences › Mode réseau';

/** Looks who answers at an address, as the user typed it or already known. Stores nothing and never fails. */
export async function sonderServeurWifi(
  adresse: string | Pick<ServeurWifi, 'host' | 'port'>,
): Promise<ResultatSondeWifi> {
  const cible = typeof adresse === 'string' ? parseAdresseWifi(adresse) : ({ ok: true, ...adresse } as const);
  if (!cible.ok) return cible;
  const { host, port } = cible;
  const reponse = await lanProbe(host, port, 4000);
  if (!reponse.ok) return { ok: false, erreur: messageErreurWifi(reponse.code) };
  const refus = refusDuPing(reponse.status, lireObjet(reponse.texte));
  if (refus) return { ok: false, erreur: refus };
  try {
    const { empreinte } = reponse;
    return { ok: true, host, port, empreinte, code: await codeDeControle(empreinte) };
  } catch {
    return { ok: false, erreur: msgErreurTls };
  }
}

/** Why whoever answered is no server computer for phones, or nothing. */
function refusDuPing(status: number, ping: Record<string, unknown> | null): string | undefined {
  if (status !== 200 || !ping) {
    const autonome = status === 403 && /standalone/i.test(String(ping?.error));
    return autonome ? msgTelephonesWifiDesactives : msgAdresseIntrouvable;
  }
  if (ping.mode !== 'server') return msgPasEnModeReseau;
  if (typeof ping.lanMobileEnabled !== 'boolean') return msgServeurAncien;
  return ping.lanMobileEnabled ? undefined : msgTelephonesWifiDesactives;
}

/**
 * Makes this phone known to the server computer with exactly this certificate. `memePoste`: it is surely the one that
 * the phone already works with. Fails with an `ErreurAppairageWifi`, and has then stored nothing.
 */
export async function appairerWifi(serveur: ServeurWifi, pin: string, { memePoste = false } = {}): Promise<void> {
  const { host, port, empreinte } = serveur;
  const reponse = await lanRequest({
    host,
    port,
    method: 'POST',
    path: '/api/_network/pair',
    empreinte,
    body: JSON.stringify({ machineId: getMachineId(), pin, clientName: 'ZUVI Mobile', ...modeleTelephone() }),
    connectTimeoutMs: 4000,
    timeoutMs: 20_000,
  });
  if (!reponse.ok) {
    const { code, envoye } = reponse;
    throw new ErreurAppairageWifi(messageCertificatCourt(messageErreurWifi(code)), code, envoye);
  }
  const corps = lireObjet(reponse.texte);
  if (reponse.status !== 200 || corps?.success !== true || typeof corps.token !== 'string' || !corps.token) {
    throw new ErreurAppairageWifi(messageErreurApi(reponse.status, corps?.error), undefined, true);
  }
  setPairingToken(corps.token);
  retenirServeur(serveur, memePoste);
}

function retenirServeur({ host, port, empreinte }: ServeurWifi, memePoste: boolean): void {
  const config = lireWifiLocal();
  const connu = memePoste || (config?.source === 'serveur' && config.empreinte === empreinte);
  // The code may lead to another server computer. Once a user has signed in, this one tells its own.
  if (!connu && lireCodeServeur()) oublierCodeServeur();

  const majLe = plateforme.maintenant();
  const dejaListee =
    config?.empreinte === empreinte && config.port === port && [config.adresse, ...config.adresses].includes(host);
  enregistrerWifiLocal(
    dejaListee
      ? { ...config, adresse: host, majLe }
      : { v: 1, adresses: [host], adresse: host, port, empreinte, source: 'saisie', majLe },
  );
  if (lireChemin() === 'internet') reglerChemin('auto');
  marquerWifiOk();
}
