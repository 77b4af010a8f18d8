/** Finds out whether the Wi-Fi serves: pings the server computer's addresses when something changed, and now and then. */

import { age, platform, type Stop } from '../platform';
import { onRelayConnectionChange, relay } from '../relay/relay';
import {
  etatWifi,
  lenteurToleree,
  marquerWifiOk,
  noteLostProbe,
  noteRelay,
  notifierLiaison,
  relaiAutorise,
  resetWifi,
  wifiKnowledge,
  wifiUtilisable,
} from './etatWifi';
import { lanRequest, onReseauWifi, pontLanPresent } from './pontLan';
import {
  chooseAddresses,
  classifyAnswers,
  type ProbeAnswer,
  servesPhones,
  slowAddresses,
  unknownCertificates,
  type WifiState,
} from './probe';
import { estEmpreinteEtrangere, noterEmpreinteSuspecte } from './wifiCertificates';
import {
  ecrireChemin,
  enregistrerWifiLocal,
  lireChemin,
  lireWifiLocal,
  type RouteSetting,
  type WifiLocalConfig,
} from './wifiLocal';

/** Who asks: the timer while all is well, an event, or a request that waits for the result. */
export type ProbeReason = 'verification' | 'declencheur' | 'requete';

const PROBE_EVERY_MS = 30_000;
const OK_RECENT_MS = 25_000;
const PROBE_TIMEOUT_MS = 1500;

/** Probes the Wi-Fi whenever the phone's network may have changed, and keeps the link state current. */
export function watchWifi(): Stop {
  const stops = [
    platform.on('zuvi-resume', sonderSiUtile),
    platform.on('online', sonderSiUtile),
    platform.on('offline', notifierLiaison),
    platform.onVisibility(() => {
      if (platform.visible()) sonderSiUtile();
    }),
    platform.onConnection(sonderSiUtile),
    onReseauWifi(sonderSiUtile),
    onRelayConnectionChange(noteRelay),
  ];
  sonderSiUtile();
  return () => {
    for (const stop of stops) stop();
    stopProbes?.();
    stopProbes = undefined;
  };
}

let stopProbes: Stop | undefined;
let running: { key: string; result: Promise<WifiState> } | undefined;
/** Where the next probe starts in a long list of addresses. */
let rotation = 0;
/** The confirmation of the Wi-Fi (its time) after which a check was already missed. */
let missedAfter = 0;

export const probeRunning = (): boolean => running !== undefined;

export function demarrerSondesPeriodiques(): void {
  stopProbes ??= platform.every(PROBE_EVERY_MS, () => {
    if (!platform.visible() || running || !wifiUtilisable(lireChemin())) return;
    const { etat, dernierOk } = wifiKnowledge();
    if (etat !== 'ok') void sonderAdresses('declencheur');
    else if (age(dernierOk) >= OK_RECENT_MS) void sonderAdresses('verification');
  });
}

export function sonderSiUtile(): void {
  notifierLiaison();
  if (!wifiUtilisable(lireChemin())) return;
  demarrerSondesPeriodiques();
  void sonderAdresses('declencheur');
}

export function reglerChemin(setting: RouteSetting): void {
  ecrireChemin(setting);
  sonderSiUtile();
}

/** The user asks for a new look at the Wi-Fi. */
export async function reverifierWifi(): Promise<WifiState> {
  resetWifi();
  if (!pontLanPresent() || !lireWifiLocal() || lireChemin() === 'internet') return etatWifi();
  demarrerSondesPeriodiques();
  return sonderAdresses('declencheur');
}

/** The user asks for the link, by whichever road. Fails when the Internet relay was tried and did not answer. */
export async function reconnecterMaintenant(): Promise<void> {
  const setting = lireChemin();
  const usable = wifiUtilisable(setting);
  if (usable) {
    demarrerSondesPeriodiques();
    if ((await sonderAdresses('declencheur')) === 'ok') return;
  }
  notifierLiaison();
  if (lenteurToleree(setting, usable) || setting === 'wifi' || (usable && !relaiAutorise(setting))) return;
  await relay.connect();
}

/** Asks the server computer's addresses for a sign of life. Callers at the same time share one probe and its result. */
export async function sonderAdresses(reason: ProbeReason): Promise<WifiState> {
  for (;;) {
    const config = lireWifiLocal();
    const key = cleConfigWifi(config);
    if (running?.key === key) return running.result;
    if (!running) {
      if (!config || !pontLanPresent()) return etatWifi();
      const result = probe(config, reason).finally(() => {
        running = undefined;
      });
      running = { key, result };
      return result;
    }
    // Of a configuration that was replaced: one probe at a time, and this caller wants to know about the new one.
    await running.result;
  }
}

async function probe(probed: WifiLocalConfig, reason: ProbeReason): Promise<WifiState> {
  const { adresses, turned } = chooseAddresses(probed, rotation);
  const { winner, answers } = await askAddresses(probed, adresses);
  const config = lireWifiLocal();
  // Another configuration is in place: what was learnt about the old one no longer counts.
  if (!config || cleConfigWifi(config) !== cleConfigWifi(probed)) return etatWifi();
  if (winner) {
    prefer(config, [winner]);
    marquerWifiOk();
    return 'ok';
  }

  rotation += turned;
  const isForeign = (fingerprint: string) => estEmpreinteEtrangere(config.empreinte, fingerprint);
  const conclusion = classifyAnswers(answers, isForeign);
  if (!conclusion || (reason === 'verification' && isFirstMiss())) {
    noteLostProbe();
    return conclusion?.state ?? etatWifi();
  }
  if (conclusion.code === 'DELAI') prefer(config, slowAddresses(answers));
  for (const fingerprint of unknownCertificates(answers, isForeign)) noterEmpreinteSuspecte(fingerprint);
  noteLostProbe(conclusion);
  return conclusion.state;
}

/** One lost ping does not take a working Wi-Fi away. */
function isFirstMiss(): boolean {
  const { etat, dernierOk } = wifiKnowledge();
  if (etat !== 'ok' || missedAfter === dernierOk) return false;
  missedAfter = dernierOk;
  return true;
}

/** All addresses at once: the first good answer ends the race and stops the other calls. */
function askAddresses(
  { port, empreinte }: WifiLocalConfig,
  addresses: string[],
): Promise<{ winner?: string; answers: ProbeAnswer[] }> {
  return new Promise((finish) => {
    const answers: ProbeAnswer[] = [];
    const cancellations: Stop[] = [];
    const receive = (answer: ProbeAnswer) => {
      answers.push(answer);
      if (servesPhones(answer)) {
        finish({ winner: answer.address, answers });
        for (const cancel of cancellations) cancel();
      } else if (answers.length === addresses.length) {
        finish({ answers });
      }
    };
    for (const host of addresses) {
      const request = { host, port, method: 'GET', path: '/api/_network/ping', empreinte } as const;
      const timeouts = { connectTimeoutMs: PROBE_TIMEOUT_MS, timeoutMs: PROBE_TIMEOUT_MS };
      void lanRequest({ ...request, ...timeouts }, (cancel) => cancellations.push(cancel)).then((result) =>
        receive({ address: host, result }),
      );
    }
  });
}

/** The next requests go to one of the addresses that answered, however late: to the chosen one if it did. */
function prefer(config: WifiLocalConfig, present: string[]): void {
  const adresse = present.find((one) => config.adresses.includes(one));
  if (!adresse || present.includes(config.adresse ?? '')) return;
  enregistrerWifiLocal({ ...config, adresse, majLe: platform.now() });
}

/** Changes with everything that a probe depends on. The chosen address is left out: the probe itself changes it. */
const cleConfigWifi = (config: WifiLocalConfig | null): string =>
  config ? `${config.empreinte}|${config.port}|${config.adresses.join(',')}` : '';
