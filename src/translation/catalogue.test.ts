import fc from 'fast-check';
import { beforeEach, describe, expect, test, vi } from 'vitest';

let language: typeof import('../link/language');
let catalogue: typeof import('./catalogue');
let cascade: typeof import('./cascade');

beforeEach(async () => {
  vi.resetModules();
  language = await import('../link/language');
  catalogue = await import('./catalogue');
  cascade = await import('./cascade');
});

describe('loading', () => {
  test('French needs no catalogue, an unknown language has none', async () => {
    expect(await catalogue.chargerCatalogue('fr')).toBe(true);
    expect(await catalogue.chargerCatalogue('pt')).toBe(false);
    catalogue.indexerCatalogue('fr', { Caisse: 'Caisse !' });
    catalogue.indexerCatalogue('pt', { Caisse: 'Caixa' });
    expect(cascade.traduireAvecCache('Caisse', 'fr')).toBe('Caisse');
    expect(cascade.traduireAvecCache('Caisse', 'pt')).toBe('Caisse');
  });

  test('a catalogue is fetched once for all who ask at once, and again after a failure', async () => {
    const readings = vi
      .fn()
      .mockRejectedValueOnce(new Error('offline'))
      .mockResolvedValue({ default: { Caisse: 'Kasse' } });
    vi.doMock('./catalogues/de.json', readings);
    const load = () => Promise.all([catalogue.chargerCatalogue('de'), catalogue.chargerCatalogue('de')]);

    expect(await load()).toEqual([false, false]);
    expect(readings).toHaveBeenCalledTimes(1);
    expect(cascade.traduireAvecCache('Caisse', 'de')).toBe('Caisse');

    expect(await load()).toEqual([true, true]);
    expect(readings).toHaveBeenCalledTimes(2);
    expect(cascade.traduireAvecCache('Caisse', 'de')).toBe('Kasse');
    vi.doUnmock('./catalogues/de.json');
  });

  test.each(['en', 'de', 'zh', 'hi', 'ar'])('the catalogue %s loads, and keeps values and lines', async (code) => {
    expect(await catalogue.chargerCatalogue(code)).toBe(true);
    const { default: entries } = await import(`./catalogues/${code}.json`);
    const skeleton = (text: string) => (text.match(/\{\d+\}|\n/g) ?? []).sort().join();
    const faults = Object.entries<string>(entries).filter(
      ([source, target]) => !target || skeleton(source) !== skeleton(target),
    );
    expect(faults).toEqual([]);
  });
});

describe('index', () => {
  test('a new catalogue replaces the earlier one, forgets what was found and tells the page once', () => {
    catalogue.indexerCatalogue('en', { Caisse: 'Till' });
    expect(cascade.traduireAvecCache('Caisse', 'en')).toBe('Till');
    const told = vi.fn();
    language.onLanguageChange(told);
    catalogue.indexerCatalogue('en', { Caisse: 'Cash register' });
    expect(told).toHaveBeenCalledTimes(1);
    expect(cascade.traduireAvecCache('Caisse', 'en')).toBe('Cash register');
  });

  test('entries are filed by what a text begins or ends with, the longest first', () => {
    catalogue.indexerCatalogue('en', {
      'Client {0}': 'a',
      'Client {0} introuvable': 'b',
      'BL {0}': 'c',
      '{0} bordereaux': 'd',
      '{0} par {1}': 'e',
      '{0} · {1}': 'matches nearly everything',
      'Sans valeur': '',
      Nombre: 12,
    });
    const index = catalogue.indexOf('en')!;
    const sources = (patterns: { source: string }[] | undefined) => patterns?.map(({ source }) => source);
    expect(sources(index.parDebut.get('Client'))).toEqual(['Client {0} introuvable', 'Client {0}']);
    expect(sources(index.parDebut.get('BL '))).toEqual(['BL {0}']);
    expect(sources(index.parFin.get('ereaux'))).toEqual(['{0} bordereaux']);
    expect(sources(index.parMilieu)).toEqual(['{0} par {1}']);
    expect(index.exacts.size).toBe(0);
  });

  test.each([[undefined], [null], ['text'], [[]]])('%j is an empty catalogue', (content) => {
    catalogue.indexerCatalogue('en', content);
    expect(cascade.traduireAvecCache('Caisse', 'en')).toBe('Caisse');
  });
});

describe('matching', () => {
  const values = (source: string, text: string) =>
    catalogue.compilerMotif({ source, cible: '', poids: 0, milieu: '', ordre: [], suffixe: [] })(text);

  test('finds the values that a lazy regular expression finds', () => {
    const piece = fc.string({ unit: fc.constantFrom('a', 'b', ' ', '\n'), maxLength: 3 });
    fc.assert(
      fc.property(
        fc.array(piece, { minLength: 2, maxLength: 5 }),
        fc.string({ unit: fc.constantFrom('a', 'b', ' ', '\n'), maxLength: 14 }),
        (pieces, text) => {
          const source = pieces.reduce((start, next, i) => `${start}{${i - 1}}${next}`);
          const expected = new RegExp(`^${pieces.join('([^]*?)')}$`).exec(text);
          expect(values(source, text)).toEqual(expected ? expected.slice(1) : undefined);
        },
      ),
      { numRuns: 5000 },
    );
  });

  test('a long text that does not match costs nothing', () => {
    const start = performance.now();
    expect(values('{0} a {1} a {2} a {3} a {4} a {5} fin', ' a '.repeat(20_000))).toBeUndefined();
    expect(performance.now() - start).toBeLessThan(1000);
  });
});
