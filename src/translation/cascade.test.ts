import { beforeEach, describe, expect, test } from 'vitest';
import { isolateUntranslated, plurielAnglais, traduireAvecCache, traduireRecursif } from './cascade';
import { indexerCatalogue, translationCache } from './catalogue';
import { traduireDateFr } from './frenchDates';
import { estJamaisTraduit } from './neverTranslated';

const en = (text: string) => traduireAvecCache(text, 'en');

describe('steps', () => {
  beforeEach(() =>
    indexerCatalogue('en', {
      Bordereau: 'Slip',
      Caisse: 'Cash register',
      Solde: 'Balance',
      Échéance: 'Due date',
      Emballage: 'Packaging',
      Étape: 'Step',
      'En attente': 'Pending',
      'Bonjour {0}': 'Hello {0}',
      'Puis encore {0}': 'Then {0}',
      '{0} bordereaux': '{0} slips',
      '{0} dispo': '{0} avail.',
      '{0} · par {1}': '{0} · by {1}',
      'Client {0}': 'Customer {0}',
      'Client {0} introuvable': 'Customer {0} not found',
      'Reste : —': 'Nothing left',
      'le bordereau{0} est archivé': 'the slip{0} archived',
      'Erreur :\n{0}': 'Error:\n{0}',
      '{0} de {1} {2}': '{2} of {1} {0} {7}',
      'Vider tout': 'Empty all',
      'Vider {0}': 'Empty {0}',
      'Poste éteint.': 'The station is off.',
      'Manque pour {0}. Réessayez.': 'Too little for {0}. Try again.',
      'Max {0}': 'At most {0}',
      '{0} sera archivé.': 'Will be archived: {0}.',
      '{0} illisibles : réessayez.': 'Unreadable: {0}. Try again.',
      NU: 'Net',
    }),
  );

  test.each([
    ['exact', 'Bordereau', 'Slip'],
    ['case matters', 'bordereau', 'bordereau'],
    ['value', 'Bonjour Rakoto', 'Hello Rakoto'],
    ['value that is itself known', 'Client Caisse introuvable', 'Customer Cash register not found'],
    ['heaviest entry first', 'Client 12 introuvable', 'Customer 12 not found'],
    ['French ending', 'le bordereaus est archivé', 'the slips archived'],
    ['ordinary value in the place of an ending', 'le bordereau BRD-1 est archivé', 'the slip BRD-1 archived'],
    ['moved and unknown placeholders', '2 de Solde A', 'A of Balance 2 {7}'],
    ['dollar signs in values', "Bonjour $& $1 $'", "Hello $& $1 $'"],
    ['lines', 'Bordereau\n\nRakoto\nCaisse', 'Slip\n\nRakoto\nCash register'],
    ['entry over several lines', 'Erreur :\nCaisse', 'Error:\nCash register'],
    ['unknown lines', 'Rakoto\nRabe', 'Rakoto\nRabe'],
    ['surrounding spaces', '  Caisse ', '  Cash register '],
    ['symbols', '✓ Caisse', '✓ Cash register'],
    ['emoji of several characters', '👨‍👩‍👧 ⚠️ Caisse', '👨‍👩‍👧 ⚠️ Cash register'],
    ['colon', 'Solde : ', 'Balance: '],
    ['full-width colon', 'Solde ：', 'Balance：'],
    ['segments', 'Caisse · Rakoto — Solde', 'Cash register · Rakoto — Balance'],
    ['empty value before a segment', 'Reste : — · Échéance', 'Nothing left · Due date'],
    ['trailing number', 'Étape 2/5', 'Step 2/5'],
    ['entry that spans a separator', 'Caisse · par Rakoto', 'Cash register · by Rakoto'],
    ['value that would swallow a segment', 'Caisse · 12 dispo', 'Cash register · 12 avail.'],
    ['counted segments', '3 bordereaux · 12 dispo', '3 slips · 12 avail.'],
    ['list of known items', '3 bordereaux, 12 dispo, Solde', '3 slips, 12 avail., Balance'],
    ['no list in a sentence', 'Client 3 dispo, Caisse introuvable', 'Customer 3 avail., Cash register not found'],
    ['name that begins like an entry', 'Client Bonjour Rabe introuvable', 'Customer Bonjour Rabe not found'],
    ['person at the start of a sentence', 'Max Rakoto sera archivé.', 'Will be archived: Max Rakoto.'],
    ['the same without its stop', 'Max Rakoto sera archivé', 'Will be archived: Max Rakoto'],
    ['person in an unknown sentence', 'Max Rakoto dort.', 'Max Rakoto dort.'],
    ['label before a name', 'Vider Rakoto', 'Empty Rakoto'],
    ['label before a number', 'Client Max 12 introuvable', 'Customer At most 12 not found'],
    ['word that looks like a code', 'Client NU introuvable · NU', 'Customer Net not found · Net'],
    [
      'list inside a sentence',
      'Caisse, Solde illisibles : réessayez.',
      'Unreadable: Cash register, Balance. Try again.',
    ],
    ['no list with an unknown item', 'Rabe, Caisse', 'Rabe, Caisse'],
    ['known text before an amount', 'Vider tout ', 'Empty all '],
    ['sentence that lost its stop', 'Poste éteint', 'The station is off'],
    ['the same with a value', 'Manque pour Rabe. Réessayez', 'Too little for Rabe. Try again'],
    ['sentences', 'Poste éteint. En attente', 'The station is off. Pending'],
    ['sum of amounts', 'Emballage 12 500 Ar + Solde 3,5 Ar', 'Packaging 12 500 Ar + Balance 3,5 Ar'],
  ])('%s', (_, french, english) => expect(en(french)).toBe(english));

  test.each([
    ['en', 'Till; balance, balance'],
    ['zh', 'Till；balance、balance'],
    ['ar', 'Till؛ balance، balance'],
  ])('%s has its own signs between known items', (language, expected) => {
    indexerCatalogue(language, { Caisse: 'Till', Solde: 'balance' });
    expect(traduireAvecCache('Caisse ; Solde, Solde', language)).toBe(expected);
  });

  test.each(['83\u202f000,50 Ar', '−100\u202f000', '-2,5%', '58 mm', '+261 34 00 000 00', '2027-01', '15/06/26 21:35'])(
    '%s keeps its direction inside a sentence from right to left',
    (number) => {
      indexerCatalogue('ar', { 'Reste : {0}': 'الباقي: {0}' });
      expect(traduireAvecCache(`Reste : ${number}`, 'ar')).toBe(`الباقي: \u2066${number}\u2069`);
    },
  );

  test('no number is set apart in a translation without Arabic letters', () => {
    indexerCatalogue('ar', { 'NIF: {0}': 'NIF: {0}' });
    expect(traduireAvecCache('NIF: 46301 11 2019', 'ar')).toBe('NIF: 46301 11 2019');
  });

  test('what joins French to its neighbours stays between them', () => {
    expect(isolateUntranslated(' · TVA 20% · Reste : ', 'ar')).toBe(' · \u2066TVA 20% · Reste\u2069 : ');
  });

  test('gives up below four levels', () => {
    const nested = (levels: number) => `${'Puis encore '.repeat(levels)}Caisse`;
    expect(en(nested(4))).toBe('Then Then Then Then Cash register');
    expect(en(nested(5))).toBe('Then Then Then Then Then Caisse');
    expect(traduireRecursif('Caisse', 'en', 5)).toBeUndefined();
  });
});

describe('dates', () => {
  beforeEach(() => indexerCatalogue('de', { 'Du {0} au {1}': 'Vom {0} bis {1}' }));
  const le = (day: number, month: number, year: number, options: Intl.DateTimeFormatOptions, locale = 'de-DE') =>
    new Intl.DateTimeFormat(locale, options).format(new Date(year, month - 1, day));

  test('follow the French form in the language', () => {
    const long = { month: 'long', year: 'numeric' } as const;
    expect(traduireDateFr('juillet 2026', 'de')).toBe(le(1, 7, 2026, long));
    expect(traduireDateFr('vendredi 3 juillet 2026', 'de')).toBe(
      le(3, 7, 2026, { ...long, weekday: 'long', day: 'numeric' }),
    );
    expect(traduireDateFr('Ven. 03 juil. 2026', 'de')).toBe(
      le(3, 7, 2026, { weekday: 'short', day: '2-digit', month: 'short', year: 'numeric' }),
    );
    expect(traduireDateFr('3 août 2026', 'ar')).toBe(
      le(3, 8, 2026, { ...long, day: 'numeric' }, 'ar-u-ca-gregory-nu-latn'),
    );
    expect(traduireDateFr('2 janv.', 'zh')).toBe('1月2日');
    expect(traduireDateFr('29 févr.', 'de')).toBe('29. Feb.');
    const day = (n: number) => le(n, 3, 2026, { ...long, day: 'numeric' });
    expect(traduireAvecCache('Du 3 mars 2026 au 4 mars 2026', 'de')).toBe(`Vom ${day(3)} bis ${day(4)}`);
  });

  test.each([
    ['31 avril 2026', 'no such day'],
    ['29 février 2026', 'no leap year'],
    ['lundi 3 juillet 2026', 'another weekday'],
    ['juil. 2026', 'abbreviated month alone'],
    ['mars', 'month alone'],
    ['lundi 3 juillet', 'weekday without a year'],
    ['vendredi juillet 2026', 'weekday without a day'],
    ['3  juillet 2026', 'two spaces'],
    ['le 3 juillet 2026', 'more than a date'],
  ])('%s is no date: %s', (text) => expect(traduireDateFr(text, 'de')).toBeUndefined());
});

test('never translated as a part: amounts, codes, what has no letter', () => {
  const never = ['', '—', '12:30', '12 500 Ar', '−4,5 %', '(3) kg', 'BRD-2026/014', 'v2.1', 'EMB', 'caisse.voir'];
  const sometimes = ['Ar', 'Caisse', 'a', 'Arriéré', '3 kilos', 'Caisse 3', '12 Ar dus'];
  expect(never.filter((text) => !estJamaisTraduit(text))).toEqual([]);
  expect(sometimes.filter(estJamaisTraduit)).toEqual([]);
});

test('English plural after a known noun only', () => {
  expect(plurielAnglais('en', 's', 'Two delivery Note')).toBe('s');
  expect(plurielAnglais('en', 's', 'a gridline')).toBe('');
  expect(plurielAnglais('en', 'ent', 'the slip')).toBe('');
  expect(plurielAnglais('de', 's', 'the slip')).toBe('');
});

describe('cache', () => {
  beforeEach(() =>
    indexerCatalogue('en', { Caisse: 'Solde', Solde: 'Balance', Avoir: 'Note', 'Client {0}': 'Note {0}' }),
  );

  test('keeps what was found and what was not, but no text that needs no lookup', () => {
    for (const text of ['', '—', '12:30', 'Note']) expect(en(text)).toBe(text);
    expect(traduireAvecCache('Caisse', 'hi')).toBe('Caisse');
    expect(translationCache.size).toBe(0);
    for (const text of ['Caisse', 'Rakoto']) en(text);
    expect([...translationCache.values()]).toEqual(['Solde', 'Rakoto']);
  });

  test('a translation is not translated again, unless it is a French text too', () => {
    expect(en('Client Rabe')).toBe('Note Rabe');
    expect(en('Note Rabe')).toBe('Note Rabe');
    expect(en(en('Caisse'))).toBe('Balance');
  });

  test('drops the oldest text when full', () => {
    for (let i = 0; i <= 4000; i++) en(`Rabe ${i} !`);
    expect(translationCache.size).toBe(4000);
    expect(translationCache.has('en\u0000Rabe 0 !')).toBe(false);
    expect(translationCache.has('en\u0000Rabe 1 !')).toBe(true);
  });
});
