import { vibrate } from '../kit/gestures';
import { restartApplication } from '../kit/reads/caches';
import { createScreenState } from '../kit/screenState';
import { pairPhone, pingServer } from '../link/account';
import { messageOf } from '../link/errors';
import { platform } from '../link/platform';
import { enregistrerCodeServeur, lireCodeServeur } from '../link/relay/relay';
import { clearLogoutReason, getLogoutReason } from '../link/session';
import { etatWifi, oublierWifiLocal } from '../link/wifi/etatWifi';
import { type BridgeCode, pontLanPresent } from '../link/wifi/pontLan';
import { DEFAULT_LAN_PORT, lireChemin, lireWifiLocal, wifiLocalConfigure } from '../link/wifi/wifiLocal';
import { reglerChemin } from '../link/wifi/wifiProbes';
import { msgCertificatChangeCourt } from '../link/wifi/wifiTexts';
import { appairerWifi, ErreurAppairageWifi, msgDoNotPair, sonderServeurWifi, type WifiServer } from './appairageWifi';
import { formaterCodeServeur } from './codeServeur';
import { isOtherServer, knownServer } from './otherServer';
import { type Result, SUCCESS_VISIBLE_MS } from './result';

export type Route = 'internet' | 'wifi';

/** Two steps by Internet, two by the Wi-Fi. Each asks for one text. */
export type Step = 'roomCode' | 'pin' | 'adresse' | 'code';

/** A server computer on the Wi-Fi whose control code the user is to compare. */
export interface CandidatWifi extends WifiServer {
  /** Absent until it is computed. */
  code?: string;
  /** Found at the typed address, or known from the pairing that was withdrawn. */
  source: 'probe' | 'garde';
}

export interface PairingState {
  route: Route;
  /** Each road keeps its own step and texts while the user looks at the other. */
  internetStep: 'roomCode' | 'pin';
  wifiStep: 'adresse' | 'code';
  texts: Record<Step, string>;
  candidate: CandidatWifi | null;
  busy: boolean;
  /** It belongs to its step: an answer that comes late does not show on another one. */
  result: (Result & { step: Step }) | null;
}

export const shownStep = ({ route, wifiStep, internetStep }: PairingState): Step =>
  route === 'wifi' ? wifiStep : internetStep;

export const isFirst = (step: Step): boolean => step === 'roomCode' || step === 'adresse';

/** The server computer withdrew this phone's pairing. */
const appairageRetire = (): boolean => getLogoutReason() === 'pairingRevoked';

/** With these the kept address leads nowhere: the user may type another one. */
const CODES_RETOUR_ADRESSE: (BridgeCode | undefined)[] = [
  'INJOIGNABLE',
  'PORT_FERME',
  'PAS_DE_WIFI',
  'ERREUR_TLS',
  'ADRESSE_REFUSEE',
];

export type PairingFlow = ReturnType<typeof openPairingFlow>;

/** The way of a phone to its server computer, as the setup screen shows it. */
export function openPairingFlow(onConfigured: () => void) {
  const serverBefore = knownServer();
  const kept = keptCandidate();
  const withdrawnCode = appairageRetire() ? lireCodeServeur() : '';
  const state = createScreenState<PairingState>({
    route: kept ? 'wifi' : 'internet',
    internetStep: withdrawnCode ? 'pin' : 'roomCode',
    wifiStep: kept ? 'code' : 'adresse',
    texts: {
      roomCode: formaterCodeServeur(lireCodeServeur()),
      pin: '',
      adresse: kept ? typeableAddress(kept) : '',
      code: '',
    },
    candidate: kept,
    busy: false,
    result: null,
  });
  const { read, change } = state;

  const withText = (step: Step, text: string) => ({ ...read().texts, [step]: text });
  const announce = (step: Step, ok: boolean, msg: string) => change({ result: { step, ok, msg } });
  const letSee = () => new Promise<void>((next) => void platform.after(SUCCESS_VISIBLE_MS, next));

  /** What each step does with its text. Gives true once the phone is paired; fails with the sentence to show. */
  const actions: Record<Step, (text: string) => Promise<boolean>> = {
    async roomCode(code) {
      leaveWifiOnly();
      const former = lireCodeServeur();
      enregistrerCodeServeur(code);
      const answer = await pingServer();
      if (!answer.ok) {
        // A mistyped code never takes the place of one that works.
        enregistrerCodeServeur(former);
        throw new Error(answer.error || 'Code introuvable ou serveur hors ligne');
      }
      vibrate(20);
      announce('roomCode', true, 'Serveur trouvé');
      await letSee();
      change({ internetStep: 'pin', result: null });
      return false;
    },
    async pin(pin) {
      leaveWifiOnly();
      await pairPhone(pin);
      // It belonged to the earlier pairing. After the sign-in the server computer tells its own.
      if (wifiLocalConfigure()) oublierWifiLocal();
      return true;
    },
    async adresse(address) {
      const probe = await sonderServeurWifi(address);
      if (!probe.ok) throw new Error(probe.erreur);
      vibrate(20);
      compare(probe);
      return false;
    },
    async code(pin) {
      const { candidate } = read();
      if (!candidate) return false;
      await appairerWifi(candidate, pin);
      return true;
    },
  };

  /** Sends what was typed on the step that shows. */
  async function submit(): Promise<void> {
    const { busy, texts } = read();
    const step = shownStep(read());
    if (busy || !texts[step].trim()) return;
    change({ busy: true, result: null });
    let paired = false;
    try {
      paired = await actions[step](texts[step]);
    } catch (error) {
      vibrate(isFirst(step) ? 50 : 60);
      await explain(step, error);
    }
    if (paired) await finish(step);
    else change({ busy: false });
  }

  /** The screen stays busy until it goes: a second press would pair the phone twice. */
  async function finish(step: Step): Promise<void> {
    vibrate(40);
    clearLogoutReason();
    announce(step, true, 'Téléphone appairé');
    await letSee();
    if (isOtherServer(serverBefore)) restartApplication();
    else onConfigured();
  }

  async function explain(step: Step, error: unknown): Promise<void> {
    const message = messageOf(error) || 'PIN incorrect';
    const { candidate } = read();
    if (candidate && error instanceof ErreurAppairageWifi) {
      if (error.code === 'EMPREINTE_DIFFERENTE' && (await reverifierCandidat(candidate))) return;
      if (candidate.source === 'garde' && CODES_RETOUR_ADRESSE.includes(error.code)) return returnToAddress(message);
    }
    announce(step, false, message);
  }

  /** "Le code est différent": whoever answers there is not trusted, unless the certificate was only renewed. */
  async function refuseCode(): Promise<void> {
    const { candidate, busy } = read();
    if (!candidate || busy) return;
    vibrate(50);
    if (candidate.source === 'garde') {
      change({ busy: true, result: null });
      const handled = await reverifierCandidat(candidate);
      change({ busy: false });
      if (handled) return;
    }
    returnToAddress(msgDoNotPair);
  }

  /** Looks at the address again. False when the same certificate still answers: nothing new to tell the user. */
  async function reverifierCandidat({ host, port, empreinte }: CandidatWifi): Promise<boolean> {
    const probe = await sonderServeurWifi({ host, port });
    // The user went back meanwhile.
    if (!read().candidate) return true;
    if (probe.ok && probe.empreinte === empreinte) return false;
    if (probe.ok) {
      compare(probe);
      announce('code', false, msgCertificatChangeCourt);
    } else {
      returnToAddress(probe.erreur);
    }
    return true;
  }

  function compare({ host, port, empreinte, code }: WifiServer & { code: string }): void {
    change({
      candidate: { host, port, empreinte, code, source: 'probe' },
      texts: withText('code', ''),
      wifiStep: 'code',
    });
  }

  function returnToAddress(message?: string): void {
    change({
      candidate: null,
      texts: withText('code', ''),
      wifiStep: 'adresse',
      result: message ? { step: 'adresse', ok: false, msg: message } : null,
    });
  }

  return {
    state,
    /** The steps that tell the user why the phone asks for a PIN again. */
    withdrawalNotice: { roomCode: false, pin: withdrawnCode !== '', adresse: false, code: kept !== null },
    submit,
    refuseCode,
    type: (step: Step, text: string) => change({ texts: withText(step, text) }),
    chooseRoute(route: Route) {
      if (route === read().route) return;
      vibrate(8);
      change({ route, result: null });
    },
    /** From a second step to the first one of its road. */
    goBack() {
      if (read().route === 'wifi') returnToAddress();
      else change({ internetStep: 'roomCode', texts: withText('pin', ''), result: null });
    },
  };
}

/** Setting a phone up by Internet means that it may use it. */
function leaveWifiOnly(): void {
  if (lireChemin() === 'wifi') reglerChemin('auto');
}

/** The server computer of the withdrawn pairing, when the Wi-Fi is the way to reach it. */
function keptCandidate(): CandidatWifi | null {
  const config = pontLanPresent() && appairageRetire() ? lireWifiLocal() : null;
  if (!config) return null;
  if (lireCodeServeur() && lireChemin() !== 'wifi' && etatWifi() !== 'ok') return null;
  const { adresse, adresses, port, empreinte } = config;
  return { host: adresse ?? adresses[0]!, port, empreinte, source: 'garde' };
}

const typeableAddress = ({ host, port }: WifiServer) => (port === DEFAULT_LAN_PORT ? host : `${host}:${port}`);
