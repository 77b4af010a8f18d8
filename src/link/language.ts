import { STORAGE_KEYS } from './keys';
import { platform, type Stop } from './platform';
import { safely } from './safely';

export type LanguageCode = 'fr' | 'en' | 'de' | 'zh' | 'hi' | 'ar';

export interface Langue {
  code: LanguageCode;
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

export function langueValide(value: unknown): value is LanguageCode {
  return LANGUES.some(({ code }) => code === value);
}

/** The user's choice, else the phone's first language that the application speaks, else French. */
export function langueInitiale(): LanguageCode {
  const chosen = safely(() => platform.local.read(STORAGE_KEYS.language));
  if (langueValide(chosen)) return chosen;
  const phoneLanguages = platform.languages.map((language) => language.trim().toLowerCase().split(/[-_]/, 1)[0]);
  return phoneLanguages.find(langueValide) ?? 'fr';
}

let shownLanguage: LanguageCode = 'fr';
let documentOriented = false;
const subscribers = new Set<() => void>();

/** The language that the interface shows now. */
export const currentLanguage = (): LanguageCode => shownLanguage;

/** Calls `action` after each change of language, and again once a catalogue is there. */
export function onLanguageChange(action: () => void): Stop {
  subscribers.add(action);
  return () => void subscribers.delete(action);
}

/** One page that cannot redraw does not keep the others in the old language. */
export function notifyLanguage(): void {
  for (const action of [...subscribers]) safely(action);
}

/** The translation loads catalogues and stands above this floor: it hands its loader in at start. */
export function setCatalogueLoader(load: (code: string) => Promise<boolean>): void {
  chargerCatalogue = load;
}
let chargerCatalogue = (code: string): Promise<boolean> => Promise.resolve(code === 'fr');

/**
 * Switches the interface at once; its texts follow when the catalogue is there. Gives false when it cannot be loaded:
 * the texts then stay French.
 */
export function appliquerLangue(code: string): Promise<boolean> {
  const loading = chargerCatalogue(code);
  const next = LANGUES.find((language) => language.code === code) ?? LANGUES[0]!;
  if (next.code !== shownLanguage) {
    shownLanguage = next.code;
    notifyLanguage();
  }
  // A page that has only ever been French keeps the attributes it came with.
  if (next.code !== 'fr' || documentOriented) {
    platform.orientDocument(next.code, next.rtl ? 'rtl' : 'ltr');
    documentOriented = true;
  }
  return loading;
}

/** Applies the user's choice and keeps it for the next starts. */
export function setLanguage(code: string): Promise<boolean> {
  if (!langueValide(code)) return Promise.resolve(false);
  // Where it cannot be kept, the choice lasts as long as the page.
  safely(() => platform.local.write(STORAGE_KEYS.language, code));
  return appliquerLangue(code);
}
