/** French dates, which no catalogue holds: the platform writes them in each language. */

const DAYS = ['dimanche', 'lundi', 'mardi', 'mercredi', 'jeudi', 'vendredi', 'samedi'];
const SHORT_DAYS = ['dim.', 'lun.', 'mar.', 'mer.', 'jeu.', 'ven.', 'sam.'];
export const MONTHS = 'janvier février mars avril mai juin juillet août septembre octobre novembre décembre'.split(' ');
export const SHORT_MONTHS = 'janv. févr. mars avr. mai juin juil. août sept. oct. nov. déc.'.split(' ');
const DATE_FR = new RegExp(
  `^(?:(${anyOf(DAYS, SHORT_DAYS)}) )?(?:(\\d{1,2}) )?(${anyOf(MONTHS, SHORT_MONTHS)})(?: (\\d{4}))?$`,
  'i',
);
const DATE_LOCALES: Record<string, string> = {
  en: 'en-GB',
  de: 'de-DE',
  zh: 'zh-CN',
  hi: 'hi-IN',
  ar: 'ar-u-ca-gregory-nu-latn',
};
const formatters = new Map<string, Intl.DateTimeFormat>();

/** "vendredi 3 juillet 2026", "juillet 2026" or "3 juil." as the language writes it; nothing for a date that does not exist. */
export function traduireDateFr(text: string, language: string): string | undefined {
  if (text.length > 40) return undefined;
  const match = DATE_FR.exec(text);
  if (!match) return undefined;
  const [, weekday = '', day = '', monthName = '', year = ''] = match.map((part) => part?.toLowerCase());
  const fullMonth = MONTHS.includes(monthName);
  if (!day && (weekday || !fullMonth)) return undefined;
  if (!year && (weekday || !day)) return undefined;

  const month = (fullMonth ? MONTHS : SHORT_MONTHS).indexOf(monthName);
  const date = new Date(0);
  date.setUTCFullYear(Number(year || 2000), month, Number(day || 1));
  if (date.getUTCMonth() !== month) return undefined;
  const shortDay = weekday.endsWith('.');
  if (weekday && (shortDay ? SHORT_DAYS : DAYS)[date.getUTCDay()] !== weekday) return undefined;

  const translated = formatDateIn(date, language, {
    weekday: weekday ? (shortDay ? 'short' : 'long') : undefined,
    day: day ? (day.length === 2 ? '2-digit' : 'numeric') : undefined,
    month: shortDay || !fullMonth ? 'short' : 'long',
    year: year ? 'numeric' : undefined,
  });
  return translated && /^\p{Lu}/u.test(text) ? translated.charAt(0).toUpperCase() + translated.slice(1) : translated;
}

function formatDateIn(date: Date, language: string, options: Intl.DateTimeFormatOptions): string | undefined {
  const key = language + JSON.stringify(options);
  try {
    let formatter = formatters.get(key);
    if (!formatter) {
      formatter = new Intl.DateTimeFormat(DATE_LOCALES[language], { ...options, timeZone: 'UTC' });
      formatters.set(key, formatter);
    }
    return formatter.format(date);
  } catch {
    return undefined;
  }
}

function anyOf(...lists: string[][]): string {
  return lists.flat().join('|').replace(/\./g, '\\.');
}
