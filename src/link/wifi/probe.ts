/** What a probe of the server computer's addresses asks and concludes. Nothing here sends, waits or remembers. */
import { parseObject, type ResultatAppelLan } from './pontLan';
import { MAX_ADRESSES_WIFI, type WifiLocalConfig } from './wifiLocal';

export type WifiState =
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
export const wifiBloque = (state: WifiState): boolean => ['empreinte', 'desactive', 'pas_de_wifi'].includes(state);

/** One probed address and its answer, in order of arrival. */
export interface ProbeAnswer {
  address: string;
  result: ResultatAppelLan;
}

const ADDRESSES_PER_PROBE = 6;

/**
 * The addresses of the next probe. A longer list is tried in turns, always with the address that answered last;
 * `turned` says how far the turn moves when nobody answers.
 */
export function chooseAddresses(
  { adresse, adresses }: Pick<WifiLocalConfig, 'adresse' | 'adresses'>,
  rotation: number,
): { adresses: string[]; turned: number } {
  const all = [...new Set(adresse ? [adresse, ...adresses] : adresses)].slice(0, MAX_ADRESSES_WIFI);
  if (all.length <= ADDRESSES_PER_PROBE) return { adresses: all, turned: 0 };
  const fixed = adresse ? [adresse] : [];
  const rest = all.slice(fixed.length);
  const turned = ADDRESSES_PER_PROBE - fixed.length;
  const start = rotation % rest.length;
  const turn = [...rest.slice(start), ...rest.slice(0, start)].slice(0, turned);
  return { adresses: [...fixed, ...turn], turned };
}

/** The server computer answered and serves phones on the Wi-Fi. */
export function servesPhones({ result }: ProbeAnswer): boolean {
  const ping = readPing(result);
  return ping?.ok === true && ping.mode === 'server' && ping.lanMobileEnabled === true;
}

/** Why no address answered as it should, or null when the probe itself failed and says nothing about the network. */
export function classifyAnswers(
  answers: ProbeAnswer[],
  isForeign: (fingerprint: string) => boolean,
): { state: WifiState; code: string } | null {
  if (unknownCertificates(answers, isForeign).length > 0) {
    return { state: 'empreinte', code: 'EMPREINTE_DIFFERENTE' };
  }
  const refusals = answers.filter(refusesPhones);
  if (refusals.length > 0) {
    return { state: 'desactive', code: refusals.every(ignoresSetting) ? 'SERVEUR_ANCIEN' : 'DESACTIVE' };
  }
  const failures = answers.flatMap(({ result }) => (result.ok ? [] : [result]));
  if (failures.some(({ code, envoye }) => !envoye && (code === 'ERREUR_INTERNE' || code === 'ANNULE'))) return null;
  if (answers.length > 0 && answers.every(({ result }) => !result.ok && result.code === 'PAS_DE_WIFI')) {
    return { state: 'pas_de_wifi', code: 'PAS_DE_WIFI' };
  }
  const codes = new Set<string>(failures.map(({ code }) => code));
  const code =
    (slowAddresses(answers).length > 0 && 'DELAI') ||
    (shownCertificates(answers).some(isForeign) && 'AUTRE_APPAREIL') ||
    ['PORT_FERME', 'ERREUR_TLS'].find((known) => codes.has(known)) ||
    'INJOIGNABLE';
  return { state: 'injoignable', code };
}

/** Other certificates than the server computer's, not known to belong to another device. */
export const unknownCertificates = (answers: ProbeAnswer[], isForeign: (fingerprint: string) => boolean): string[] =>
  shownCertificates(answers).filter((fingerprint) => !isForeign(fingerprint));

const shownCertificates = (answers: ProbeAnswer[]): string[] =>
  answers.flatMap(({ result }) =>
    !result.ok && result.code === 'EMPREINTE_DIFFERENTE' && result.empreinte ? [result.empreinte] : [],
  );

/** The addresses that took the question and did not answer in time: somebody is there. */
export const slowAddresses = (answers: ProbeAnswer[]): string[] =>
  answers.filter(({ result }) => !result.ok && result.code === 'DELAI' && result.envoye).map(({ address }) => address);

const STATE_FROM_CODE = new Map<string, WifiState>([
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
export const stateFromCode = (code: string): WifiState | undefined => STATE_FROM_CODE.get(code);

function refusesPhones({ result }: ProbeAnswer): boolean {
  const ping = readPing(result);
  if (ping) return ping.lanMobileEnabled !== true || ping.mode !== 'server';
  return result.ok && result.status === 403 && /standalone/i.test(String(parseObject(result.texte)?.error ?? ''));
}

/** The server computer is older than the setting that lets phones in. */
function ignoresSetting({ result }: ProbeAnswer): boolean {
  const ping = readPing(result);
  return ping?.ok === true && ping.mode === 'server' && typeof ping.lanMobileEnabled !== 'boolean';
}

const readPing = (result: ResultatAppelLan) => (result.ok && result.status === 200 ? parseObject(result.texte) : null);
