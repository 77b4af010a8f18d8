import { restartApplication } from '../kit/reads/caches';
import { derniereLecture } from '../kit/reads/derniereLecture';
import { createScreenState } from '../kit/screenState';
import { apiRequest } from '../link/apiRequest';
import { messageOf } from '../link/errors';
import { verifierEmpreinte } from '../link/networkInfo';
import { platform } from '../link/platform';
import { setWarehouseId } from '../link/session';
import { waitAtMost } from '../link/waitAtMost';
import { oublierWifiLocal } from '../link/wifi/etatWifi';
import { parseObject } from '../link/wifi/pontLan';
import { enregistrerWifiLocal, lireWifiLocal, MAX_ADRESSES_WIFI } from '../link/wifi/wifiLocal';
import { reverifierWifi } from '../link/wifi/wifiProbes';
import { msgAutreAppareil } from '../link/wifi/wifiTexts';
import { appairerWifi, msgDoNotPair, sonderServeurWifi, type WifiServer } from './appairageWifi';
import { isOtherServer, knownServer } from './otherServer';
import { type Result, SUCCESS_VISIBLE_MS } from './result';

/** A server computer that answered and whose control code the user is to compare. */
interface SectionCandidate extends WifiServer {
  code: string;
  /** The server computer that the phone works with told that this certificate is its own. */
  confirmed: boolean;
}

export interface SectionState {
  /** The field for an address is open. */
  formOpen: boolean;
  address: string;
  pin: string;
  candidate: SectionCandidate | null;
  busy: boolean;
  result: Result | null;
}

/** Nothing is being typed or compared. */
const IDLE = { formOpen: false, address: '', pin: '', candidate: null };

const SET_UP: Result = { ok: true, msg: 'Configuré' };

/** The server computer is asked about a certificate no longer than this. */
const INFO_TIMEOUT_MS = 15_000;

interface CommandOptions {
  /** Nobody is signed in: the server computer cannot be asked whether a new certificate is its own. */
  sansSession: boolean;
  /** The Wi-Fi set-up has changed: whoever shows the link reads it again. */
  apresChangement: () => void;
}

export type WifiCommands = ReturnType<typeof createWifiCommands>;

/** Sets up the Wi-Fi of a phone that is already paired: another address, a renewed certificate, a new pairing. */
export function createWifiCommands({ sansSession, apresChangement }: CommandOptions) {
  const state = createScreenState<SectionState>({ ...IDLE, busy: false, result: null });
  const { read, change } = state;
  const searches = derniereLecture();

  /** "Continuer" under the address field. */
  async function search(): Promise<void> {
    const { address, busy } = read();
    if (busy || !address.trim()) return;
    await examine(address);
  }

  /** "Vérifier le nouveau code": who answers at the known address now? */
  async function checkNewCode(): Promise<void> {
    const config = lireWifiLocal();
    if (!config || read().busy) return;
    await examine({ host: config.adresse ?? config.adresses[0]!, port: config.port });
  }

  async function examine(target: Parameters<typeof sonderServeurWifi>[0]): Promise<void> {
    change({ busy: true, result: null });
    const search = searches.demarrer();
    const probe = await sonderServeurWifi(target);
    if (!searches.estLaDerniere(search)) return;
    if (!probe.ok) return change({ busy: false, result: { ok: false, msg: probe.erreur } });
    const known = probe.empreinte === lireWifiLocal()?.empreinte;
    const same = known || sansSession ? null : await memeServeur(probe.empreinte);
    if (!searches.estLaDerniere(search)) return;
    change({ busy: false });
    if (known && typeof target === 'string') return remember(probe);
    if (same === false) {
      change({ candidate: null, pin: '', result: { ok: false, msg: msgAutreAppareil } });
      apresChangement();
    } else {
      change({ candidate: { ...probe, confirmed: same === true }, pin: '' });
    }
  }

  /** "Le code est le même — Apparier". */
  async function accept(): Promise<void> {
    const { candidate, pin, busy } = read();
    if (candidate && !needsPin(candidate)) return remember(candidate);
    if (!candidate || busy || !pin.trim()) return;
    change({ busy: true, result: null });
    const serverBefore = knownServer();
    try {
      await appairerWifi(candidate, pin, { memePoste: candidate.confirmed });
    } catch (error) {
      const msg = messageOf(error) || 'PIN incorrect';
      return change({ busy: false, result: { ok: false, msg } });
    }
    const isOther = isOtherServer(serverBefore);
    // The same id may name another warehouse there.
    if (isOther) setWarehouseId(null);
    change({ ...IDLE, busy: isOther, result: SET_UP });
    apresChangement();
    if (isOther) platform.after(SUCCESS_VISIBLE_MS, restartApplication);
  }

  function remember(server: WifiServer): void {
    if (!memoriserAdresse(server)) return;
    change({ ...IDLE, result: SET_UP });
    apresChangement();
    reverifierWifi().then(apresChangement, apresChangement);
  }

  /** Back to the buttons. The answer of a search that still runs changes nothing any more. */
  function close(): void {
    searches.demarrer();
    change({ ...IDLE, busy: false, result: null });
  }

  return {
    state,
    search,
    checkNewCode,
    accept,
    /** "Le code est différent". */
    refuse: () => change({ candidate: null, pin: '', result: { ok: false, msg: msgDoNotPair } }),
    open: () => change({ formOpen: true, result: null }),
    cancel: close,
    forget() {
      oublierWifiLocal({ parLaPersonne: true });
      close();
      apresChangement();
    },
  };
}

/** A server computer with the certificate that the phone knows is only reached at another address. */
export const needsPin = ({ empreinte }: WifiServer): boolean => empreinte !== lireWifiLocal()?.empreinte;

/**
 * Whether the server computer that the phone works with says that this certificate is its own; null when it cannot be
 * asked.
 */
async function memeServeur(fingerprint: string): Promise<boolean | null> {
  const info = await waitAtMost(INFO_TIMEOUT_MS, apiRequest('/_network/info'));
  return parseObject(info) && verifierEmpreinte(info, fingerprint);
}

/** The known server computer also answers at this address, the first to be tried from now on. False for any other. */
function memoriserAdresse({ host, port, empreinte }: WifiServer): boolean {
  const config = lireWifiLocal();
  if (config?.empreinte !== empreinte) return false;
  const adresses = [host, ...config.adresses.filter((address) => address !== host)].slice(0, MAX_ADRESSES_WIFI);
  enregistrerWifiLocal({ ...config, adresses, adresse: host, port, source: 'saisie', majLe: platform.now() });
  return true;
}
