import { asNative, createLanBridge, lanSwitches } from './lanBridge';

/** Where this browser keeps how its phone behaves: the page /practice changes it there. */
export const PHONE_SETTING = 'practice.phone';

/** How the native part of this browser's phone behaves. Absent bridges are missing from the next reload on. */
export const phoneSwitches = () => ({
  bridges: { absent: [] as string[] },
  lan: lanSwitches(),
  screen: {
    version: 1,
    /** "ask" shows a small window; else the answer itself: "passed", "silent" or a code. */
    unlock: 'ask',
    protects: true,
  },
  print: {
    /** How many arguments `print` takes: 3, 2 as in older versions, or 0 when it refuses every document. */
    takes: 3,
    /** A failure that comes after the document was accepted. */
    fails: '',
  },
  updater: { version: '2.4.1', finds: 'up_to_date' as 'available' | 'up_to_date' | 'error' | 'throws', installs: true },
});

export type PhoneSwitches = ReturnType<typeof phoneSwitches>;
type Changes = { [Part in keyof PhoneSwitches]?: Partial<PhoneSwitches[Part]> };

/** Makes this desktop browser a phone: the page finds the native objects that the application has on Android. */
export function installBridges(): void {
  const switches = phoneSwitches();
  const emit = (event: string, detail?: unknown) => window.dispatchEvent(new CustomEvent(event, { detail }));

  const adopt = (changes: Changes) => {
    const wasOnWifi = switches.lan.wifi;
    for (const [part, values] of Object.entries(changes)) Object.assign(switches[part as keyof PhoneSwitches], values);
    if (switches.lan.wifi !== wasOnWifi) emit('zuvi-lan-reseau', { wifi: switches.lan.wifi });
  };
  adopt(JSON.parse(localStorage.getItem(PHONE_SETTING) ?? '{}'));
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === PHONE_SETTING) adopt(JSON.parse(newValue ?? JSON.stringify(phoneSwitches())));
  });

  const bridges = {
    ZuviLan: createLanBridge(carry, emit, switches.lan),
    ZuviEcran: createScreenBridge(emit, switches.screen),
    ZuviPrint: createPrintBridge(emit, switches.print),
    ZuviUpdater: createUpdaterBridge(emit, switches.updater),
  };
  for (const [name, bridge] of Object.entries(bridges)) {
    if (!switches.bridges.absent.includes(name)) Object.assign(window, { [name]: bridge });
  }
  // For browser tests: changes a switch in this page at once.
  Object.assign(window, { changePhone: adopt });
}

type Emit = (event: string, detail?: unknown) => void;

async function carry(json: string, signal: AbortSignal) {
  try {
    const response = await fetch('/practice/lan', { method: 'POST', body: json, signal });
    return await response.json();
  } catch {
    return { ok: false, code: signal.aborted ? 'ANNULE' : 'COUPE', sent: true };
  }
}

const SCREEN_CODES = ['ANNULE', 'AUCUN_VERROU', 'VERROUILLE', 'ECRAN_NON_PROTEGE', 'ECHEC'];

function createScreenBridge(emit: Emit, switches: PhoneSwitches['screen']) {
  let pending: { callId: string; close(): void } | undefined;

  const answer = (callId: string, outcome: string) => {
    pending?.close();
    pending = undefined;
    if (outcome !== 'silent') emit('zuvi-ecran', { callId, ok: outcome === 'passed', code: outcome });
    hidePage(false);
    emit('zuvi-resume');
  };

  return asNative({
    version: () => switches.version,
    deverrouiller(callId: string, title: string, subtitle: string) {
      // The phone's lock screen covers the page.
      hidePage(true);
      if (switches.unlock !== 'ask') return void setTimeout(() => answer(callId, switches.unlock));
      pending = { callId, close: askOwner(title, subtitle, (outcome) => answer(callId, outcome)) };
    },
    annuler(callId: string) {
      if (pending?.callId === callId) answer(callId, 'ANNULE');
    },
    ouvrir() {
      if (!switches.protects) throw new Error('The screen cannot be protected');
      document.documentElement.style.outline = '4px solid rebeccapurple';
    },
    fermer: () => void document.documentElement.style.removeProperty('outline'),
  });
}

/** A small window in the place of the phone's lock screen; gives what closes it. */
function askOwner(title: string, subtitle: string, answer: (outcome: string) => void): () => void {
  const dialog = document.createElement('dialog');
  dialog.append(Object.assign(document.createElement('h2'), { textContent: title }), subtitle);
  for (const outcome of ['passed', ...SCREEN_CODES, 'silent']) {
    const button = Object.assign(document.createElement('button'), { textContent: outcome });
    button.style.cssText = 'display: block; width: 100%; margin-top: 8px; padding: 12px';
    button.onclick = () => answer(outcome);
    dialog.append(button);
  }
  dialog.oncancel = () => answer('ANNULE');
  document.documentElement.append(dialog);
  dialog.showModal();
  return () => dialog.remove();
}

function hidePage(hidden: boolean): void {
  const state = hidden ? 'hidden' : 'visible';
  Object.defineProperty(document, 'visibilityState', { configurable: true, get: () => state });
  Object.defineProperty(document, 'hidden', { configurable: true, get: () => hidden });
  document.dispatchEvent(new Event('visibilitychange'));
}

function createPrintBridge(emit: Emit, switches: PhoneSwitches['print']) {
  return asNative({
    print(...values: string[]) {
      if (values.length > switches.takes) throw new Error(`print takes ${switches.takes} arguments`);
      const [html, title, paper = 'A4'] = values;
      void fetch('/practice/print', { method: 'POST', body: JSON.stringify({ html, title, paper }) });
      if (switches.fails) setTimeout(() => emit('zuvi-print', { state: 'error', message: switches.fails }), 500);
    },
  });
}

function createUpdaterBridge(emit: Emit, switches: PhoneSwitches['updater']) {
  const found = {
    versionCode: 250,
    versionName: '2.5.0',
    url: 'https://updates.zuvi.invalid/zuvi-2.5.0.apk',
    notes: 'Corrections et améliorations.',
    date: '2027-01-04',
  };
  const later = (ms: number, detail: object) => setTimeout(() => emit('zuvi-update', detail), ms);

  return asNative({
    currentVersion: () => switches.version,
    check() {
      if (switches.finds === 'throws') throw new Error('The update service is missing');
      later(1_000, { state: switches.finds, ...(switches.finds === 'available' ? found : {}) });
    },
    /** Downloads nothing: it plays the states that the page shows. */
    startUpdate(json: string) {
      const given = Object.keys(JSON.parse(json)).sort().join();
      if (given !== Object.keys(found).sort().join()) throw new Error(`Not an update: ${given}`);
      later(200, { state: 'downloading' });
      later(
        2_000,
        switches.installs ? { state: 'installing' } : { state: 'error', message: 'Téléchargement interrompu' },
      );
    },
  });
}
