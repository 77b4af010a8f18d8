import { CLES } from './cles';
import { type Annuler, plateforme } from './plateforme';

export type CodeLangue = 'fr' | 'en' | 'de' | 'zh' | 'hi' | 'ar';

export interface Langue {
  code: CodeLangue;
  /** Its own name, shown as it is in every language. */
  nom: string;
  /** Written from right to left. */
  rtl: boolean;
}

export const LANGUES: readonly Langue[] = [
  { code: 'fr', nom: 'Français', rtl: false },
  { code: 'en', nom: 'English', rtl: false },
  { code: 'de', nom: 'Deutsch', rtl: false },
  { code: 'zh', nom: '中文', rtl: false },
  { code: 'hi', nom: 'हिन्दी', rtl: false },
  { code: 'ar', nom: 'العربية', rtl: true },
];

export function langueValide(valeur: unknown): valeur is CodeLangue {
  return LANGUES.some(({ code }) => code === valeur);
}

/** The user's choice, else the phone's first language that the application speaks, else French. */
export function langueInitiale(): CodeLangue {
  const choisie = langueChoisie();
  if (langueValide(choisie)) return choisie;
  const duTelephone = plateforme.langues.map((langue) => langue.trim().toLowerCase().split(/[-_]/, 1)[0]);
  return duTelephone.find(langueValide) ?? 'fr';
}

function langueChoisie(): string | null {
  try {
    return plateforme.local.lire(CLES.langue);
  } catch {
    return null;
  }
}

let langueEnCours: CodeLangue = 'fr';
let documentOriente = false;
const abonnes = new Set<() => void>();

/** The language that the interface shows now. */
export const currentLanguage = (): CodeLangue => langueEnCours;

/** Calls `action` after each change of language, and again once a catalogue is there. */
export function onLanguageChange(action: () => void): Annuler {
  abonnes.add(action);
  return () => void abonnes.delete(action);
}

export function notifierLangue(): void {
  for (const action of [...abonnes]) {
    try {
      action();
    } catch {
      // One page that cannot redraw must not keep the others in the old language.
    }
  }
}

/** The translation loads catalogues and stands above this floor: it hands its loader in at start. */
export function brancherCatalogues(charger: (code: string) => Promise<boolean>): void {
  chargerCatalogue = charger;
}
let chargerCatalogue = (code: string): Promise<boolean> => Promise.resolve(code === 'fr');

/**
 * Switches the interface at once; its texts follow when the catalogue is there. Gives false when it cannot be loaded:
 * the texts then stay French.
 */
export function appliquerLangue(code: string): Promise<boolean> {
  const chargement = chargerCatalogue(code);
  const nouvelle = LANGUES.find((langue) => langue.code === code) ?? LANGUES[0]!;
  if (nouvelle.code !== langueEnCours) {
    langueEnCours = nouvelle.code;
    notifierLangue();
  }
  // A page that has only ever been French keeps the attributes it came with.
  if (nouvelle.code !== 'fr' || documentOriente) {
    plateforme.orienterDocument(nouvelle.code, nouvelle.rtl ? 'rtl' : 'ltr');
    documentOriente = true;
  }
  return chargement;
}

/** Applies the user's choice and keeps it for the next starts. */
export function setLanguage(code: string): Promise<boolean> {
  if (!langueValide(code)) return Promise.resolve(false);
  try {
    plateforme.local.ecrire(CLES.langue, code);
  } catch {
    // The choice then lasts as long as the page.
  }
  return appliquerLangue(code);
}
