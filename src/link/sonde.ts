import { lireObjet, type ResultatAppelLan } from './pontLan';
import { MAX_ADRESSES_WIFI, type WifiLocalConfig } from './wifiLocal';

/** What a probe of the server computer's addresses asks and concludes. Nothing here sends, waits or remembers. */

export type EtatWifi =
  /** Not known yet, or to be found out anew. */
  | 'inconnu'
  | 'ok'
  | 'injoignable'
  | 'pas_de_wifi'
  /** An address answers with another certificate, and no other device is known to use it. */
  | 'empreinte'
  /** The server computer refuses phones on the Wi-Fi, or is too old to serve them. */
  | 'desactive';

/** Another attempt would change nothing: somebody has to act first. */
export const wifiBloque = (etat: EtatWifi): boolean => ['empreinte', 'desactive', 'pas_de_wifi'].includes(etat);

/** One probed address and its answer, in order of arrival. */
export interface IssueSonde {
  adresse: string;
  resultat: ResultatAppelLan;
}

const ADRESSES_PAR_SONDE = 6;

/**
 * The addresses of the next probe. A longer list is tried in turns, always with the address that answered last;
 * `tournees` says how far the turn moves when nobody answers.
 */
export function choisirAdresses(
  { adresse, adresses }: Pick<WifiLocalConfig, 'adresse' | 'adresses'>,
  rotation: number,
): { adresses: string[]; tournees: number } {
  const toutes = [...new Set(adresse ? [adresse, ...adresses] : adresses)].slice(0, MAX_ADRESSES_WIFI);
  if (toutes.length <= ADRESSES_PAR_SONDE) return { adresses: toutes, tournees: 0 };
  const fixes = adresse ? [adresse] : [];
  const reste = toutes.slice(fixes.length);
  const tournees = ADRESSES_PAR_SONDE - fixes.length;
  const debut = rotation % reste.length;
  const tour = [...reste.slice(debut), ...reste.slice(0, debut)].slice(0, tournees);
  return { adresses: [...fixes, ...tour], tournees };
}

/** The server computer answered and serves phones on the Wi-Fi. */
export function repondPresent({ resultat }: IssueSonde): boolean {
  const ping = lirePing(resultat);
  return ping?.ok === true && ping.mode === 'server' && ping.lanMobileEnabled === true;
}

/** Why no address answered as it should, or null when the probe itself failed and says nothing about the network. */
export function classerIssues(
  issues: IssueSonde[],
  estEtrangere: (empreinte: string) => boolean,
): { etat: EtatWifi; code: string } | null {
  if (certificatsInconnus(issues, estEtrangere).length > 0) {
    return { etat: 'empreinte', code: 'EMPREINTE_DIFFERENTE' };
  }
  const refus = issues.filter(refuseLesTelephones);
  if (refus.length > 0) {
    return { etat: 'desactive', code: refus.every(ignoreLeReglage) ? 'SERVEUR_ANCIEN' : 'DESACTIVE' };
  }
  const echecs = issues.flatMap(({ resultat }) => (resultat.ok ? [] : [resultat]));
  if (echecs.some(({ code, envoye }) => !envoye && (code === 'ERREUR_INTERNE' || code === 'ANNULE'))) return null;
  if (issues.length > 0 && issues.every(({ resultat }) => !resultat.ok && resultat.code === 'PAS_DE_WIFI')) {
    return { etat: 'pas_de_wifi', code: 'PAS_DE_WIFI' };
  }
  const codes = new Set<string>(echecs.map(({ code }) => code));
  const code =
    (adressesLentes(issues).length > 0 && 'DELAI') ||
    (certificatsPresentes(issues).some(estEtrangere) && 'AUTRE_APPAREIL') ||
    ['PORT_FERME', 'ERREUR_TLS'].find((connu) => codes.has(connu)) ||
    'INJOIGNABLE';
  return { etat: 'injoignable', code };
}

/** Other certificates than the server computer's, not known to belong to another device. */
export const certificatsInconnus = (issues: IssueSonde[], estEtrangere: (empreinte: string) => boolean): string[] =>
  certificatsPresentes(issues).filter((empreinte) => !estEtrangere(empreinte));

const certificatsPresentes = (issues: IssueSonde[]): string[] =>
  issues.flatMap(({ resultat }) =>
    !resultat.ok && resultat.code === 'EMPREINTE_DIFFERENTE' && resultat.empreinte ? [resultat.empreinte] : [],
  );

/** The addresses that took the question and did not answer in time: somebody is there. */
export const adressesLentes = (issues: IssueSonde[]): string[] =>
  issues
    .filter(({ resultat }) => !resultat.ok && resultat.code === 'DELAI' && resultat.envoye)
    .map(({ adresse }) => adresse);

const ETAT_SELON_CODE = new Map<string, EtatWifi>([
  ['DELAI', 'injoignable'],
  ['COUPE', 'injoignable'],
  ['INJOIGNABLE', 'injoignable'],
  ['PORT_FERME', 'injoignable'],
  ['ERREUR_TLS', 'injoignable'],
  ['AUTRE_APPAREIL', 'injoignable'],
  ['PAS_DE_WIFI', 'pas_de_wifi'],
  ['EMPREINTE_DIFFERENTE', 'empreinte'],
  ['LAN_TELEPHONES_DESACTIVES', 'desactive'],
  ['LAN_HTTPS_SEUL', 'desactive'],
  ['MODE_AUTONOME', 'desactive'],
]);

/** What the failure of a real request says about the Wi-Fi; undefined when it only concerns that request. */
export const etatSelonCode = (code: string): EtatWifi | undefined => ETAT_SELON_CODE.get(code);

function refuseLesTelephones({ resultat }: IssueSonde): boolean {
  const ping = lirePing(resultat);
  if (ping) return ping.lanMobileEnabled !== true || ping.mode !== 'server';
  return resultat.ok && resultat.status === 403 && /standalone/i.test(String(lireObjet(resultat.texte)?.error ?? ''));
}

/** The server computer is older than the setting that lets phones in. */
function ignoreLeReglage({ resultat }: IssueSonde): boolean {
  const ping = lirePing(resultat);
  return ping?.ok === true && ping.mode === 'server' && typeof ping.lanMobileEnabled !== 'boolean';
}

const lirePing = (resultat: ResultatAppelLan) =>
  resultat.ok && resultat.status === 200 ? lireObjet(resultat.texte) : null;
