import { hexadecimal, randomBytes } from '../link/keys';
import { currentLanguage } from '../link/language';
import { platform } from '../link/platform';
import { safely } from '../link/safely';
import { parseObject } from '../link/wifi/pontLan';
import { traduire } from '../translation/page';

/** The native part that asks the phone's own screen lock who holds it, and keeps the screen from being captured. */
interface ScreenBridge {
  version(): unknown;
  /** Answers later, by the event `zuvi-ecran`. */
  deverrouiller(callId: string, title: string, subtitle: string): void;
  annuler(callId: string): void;
  ouvrir(): void;
  fermer(): void;
}

function pontEcran(): ScreenBridge | null {
  try {
    const bridge = platform.bridge('ZuviEcran') as ScreenBridge | undefined;
    return bridge && typeof bridge.version === 'function' && Number(bridge.version()) >= 1 ? bridge : null;
  } catch {
    return null;
  }
}

export const pontEcranPresent = (): boolean => pontEcran() !== null;

/** False when the screen stays open to captures. */
export function ouvrirEcranProtege(): boolean {
  try {
    const bridge = pontEcran();
    bridge?.ouvrir();
    return bridge !== null;
  } catch {
    return false;
  }
}

export const fermerEcranProtege = (): void => safely(() => pontEcran()?.fermer());

/** What the bridge reports. The other codes are the phone's own: there is no bridge, or it stays silent. */
const CODES_ECHEC_ECRAN = ['ECRAN_NON_PROTEGE', 'AUCUN_VERROU', 'ANNULE', 'VERROUILLE', 'ECHEC'] as const;
export type ScreenCode = (typeof CODES_ECHEC_ECRAN)[number] | 'PONT_INDISPONIBLE' | 'DELAI';

export type ResultatDeverrouillage = { ok: true } | { ok: false; code: ScreenCode };

export const msgUnprotectedScreen =
  'Ce téléphone ne peut pas protéger l’écran. Mettez à jour l’application ZUVI pour voir le code ici.';
const msgNoOutcome = 'Le déverrouillage n’a pas abouti.';

const MESSAGES: Record<ScreenCode, string> = {
  PONT_INDISPONIBLE: msgUnprotectedScreen,
  ECRAN_NON_PROTEGE: msgUnprotectedScreen,
  AUCUN_VERROU: 'Réglez d’abord un verrouillage d’écran (code, schéma ou empreinte) sur ce téléphone.',
  ANNULE: 'Déverrouillage annulé.',
  VERROUILLE: 'Trop d’essais : attendez un moment avant de réessayer.',
  DELAI: msgNoOutcome,
  ECHEC: msgNoOutcome,
};

export const messageDeverrouillage = (code: ScreenCode): string => MESSAGES[code];

/** One check of the phone's owner by its screen lock. Never fails: read the result. */
export function demanderDeverrouillage(waitMs = 120_000): Promise<ResultatDeverrouillage> {
  const bridge = pontEcran();
  if (!bridge) return Promise.resolve({ ok: false, code: 'PONT_INDISPONIBLE' });
  return new Promise((resolve) => {
    const callId = `ecr-${hexadecimal(randomBytes(8))}`;
    const finish = (result: ResultatDeverrouillage) => {
      stopTimer();
      stopListening();
      resolve(result);
    };
    const stopListening = platform.on('zuvi-ecran', (detail) => {
      const answer = parseObject(detail);
      if (answer?.callId === callId) finish(readAnswer(answer));
    });
    const stopTimer = platform.after(waitMs, () => {
      safely(() => bridge.annuler(callId));
      finish({ ok: false, code: 'DELAI' });
    });
    try {
      bridge.deverrouiller(
        callId,
        traduireTexteUi('Code de présence'),
        traduireTexteUi('Déverrouillez le téléphone pour voir ce code.'),
      );
    } catch {
      finish({ ok: false, code: 'ECHEC' });
    }
  });
}

function readAnswer({ ok, code }: Record<string, unknown>): ResultatDeverrouillage {
  return ok === true ? { ok } : { ok: false, code: CODES_ECHEC_ECRAN.find((known) => known === code) ?? 'ECHEC' };
}

/** For texts that the native part shows: the page's own translation does not reach them. */
const traduireTexteUi = (text: string): string => traduire(text, currentLanguage()) || text;
