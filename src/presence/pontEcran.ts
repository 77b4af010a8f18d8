import { hexadecimal, octetsAuHasard } from '../link/cles';
import { currentLanguage } from '../link/langue';
import { plateforme } from '../link/plateforme';
import { lireObjet } from '../link/pontLan';
import { sansEchec } from '../link/session';
import { traduire } from '../translation/page';

/** The native part that asks the phone's own screen lock who holds it, and keeps the screen from being captured. */
interface PontEcran {
  version(): unknown;
  /** Answers later, by the event `zuvi-ecran`. */
  deverrouiller(callId: string, titre: string, sousTitre: string): void;
  annuler(callId: string): void;
  ouvrir(): void;
  fermer(): void;
}

export function pontEcran(): PontEcran | null {
  try {
    const pont = plateforme.pont('ZuviEcran') as PontEcran | undefined;
    return pont && typeof pont.version === 'function' && Number(pont.version()) >= 1 ? pont : null;
  } catch {
    return null;
  }
}

export const pontEcranPresent = (): boolean => pontEcran() !== null;

/** False when the screen stays open to captures. */
export function ouvrirEcranProtege(): boolean {
  try {
    const pont = pontEcran();
    pont?.ouvrir();
    return pont !== null;
  } catch {
    return false;
  }
}

export const fermerEcranProtege = (): void => sansEchec(() => pontEcran()?.fermer());

/** What the bridge reports. The other codes are the phone's own: there is no bridge, or it stays silent. */
const CODES_ECHEC_ECRAN = ['ECRAN_NON_PROTEGE', 'AUCUN_VERROU', 'ANNULE', 'VERROUILLE', 'ECHEC'] as const;
export type CodeEcran = (typeof CODES_ECHEC_ECRAN)[number] | 'PONT_INDISPONIBLE' | 'DELAI';

export type ResultatDeverrouillage = { ok: true } | { ok: false; code: CodeEcran };

export const msgEcranNonProtege =
  'Ce téléphone ne peut pas protéger l’écran. Mettez à jour l’application ZUVI pour voir le code ici.';
const msgSansSuite = 'Le déverrouillage n’a pas abouti.';

const MESSAGES: Record<CodeEcran, string> = {
  PONT_INDISPONIBLE: msgEcranNonProtege,
  ECRAN_NON_PROTEGE: msgEcranNonProtege,
  AUCUN_VERROU: 'Réglez d’abord un verrouillage d’écran (code, schéma ou empreinte) sur ce téléphone.',
  ANNULE: 'Déverrouillage annulé.',
  VERROUILLE: 'Trop d’essais : attendez un moment avant de réessayer.',
  DELAI: msgSansSuite,
  ECHEC: msgSansSuite,
};

export const messageDeverrouillage = (code: CodeEcran): string => MESSAGES[code];

/** One check of the phone's owner by its screen lock. Never fails: read the result. */
export function demanderDeverrouillage(attenteMs = 120_000): Promise<ResultatDeverrouillage> {
  const pont = pontEcran();
  if (!pont) return Promise.resolve({ ok: false, code: 'PONT_INDISPONIBLE' });
  return new Promise((resoudre) => {
    const callId = `ecr-${hexadecimal(octetsAuHasard(8))}`;
    const finir = (resultat: ResultatDeverrouillage) => {
      arreterMinuterie();
      arreterEcoute();
      resoudre(resultat);
    };
    const arreterEcoute = plateforme.ecouter('zuvi-ecran', (detail) => {
      const reponse = lireObjet(detail);
      if (reponse?.callId === callId) finir(lireReponse(reponse));
    });
    const arreterMinuterie = plateforme.apres(attenteMs, () => {
      sansEchec(() => pont.annuler(callId));
      finir({ ok: false, code: 'DELAI' });
    });
    try {
      pont.deverrouiller(
        callId,
        traduireTexteUi('Code de présence'),
        traduireTexteUi('Déverrouillez le téléphone pour voir ce code.'),
      );
    } catch {
      finir({ ok: false, code: 'ECHEC' });
    }
  });
}

function lireReponse({ ok, code }: Record<string, unknown>): ResultatDeverrouillage {
  return ok === true ? { ok } : { ok: false, code: CODES_ECHEC_ECRAN.find((connu) => connu === code) ?? 'ECHEC' };
}

/** For texts that the native part shows: the page's own translation does not reach them. */
const traduireTexteUi = (texte: string): string => traduire(texte, currentLanguage()) || texte;
