import fc from 'fast-check';
import { beforeEach, describe, expect, test, vi } from 'vitest';

let langue: typeof import('../link/langue');
let catalogue: typeof import('./catalogue');
let cascade: typeof import('./cascade');

beforeEach(async () => {
  vi.resetModules();
  langue = await import('../link/langue');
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
    const lectures = vi
      .fn()
      .mockRejectedValueOnce(new Error('offline'))
      .mockResolvedValue({ default: { Caisse: 'Kasse' } });
    vi.doMock('./catalogues/de.json', lectures);
    const charger = () => Promise.all([catalogue.chargerCatalogue('de'), catalogue.chargerCatalogue('de')]);

    expect(await charger()).toEqual([false, false]);
    expect(lectures).toHaveBeenCalledTimes(1);
    expect(cascade.traduireAvecCache('Caisse', 'de')).toBe('Caisse');

    expect(await charger()).toEqual([true, true]);
    expect(lectures).toHaveBeenCalledTimes(2);
    expect(cascade.traduireAvecCache('Caisse', 'de')).toBe('Kasse');
    vi.doUnmock('./catalogues/de.json');
  });

  test.each(['en', 'de', 'zh', 'hi', 'ar'])('the catalogue %s loads, and keeps values and lines', async (code) => {
    expect(await catalogue.chargerCatalogue(code)).toBe(true);
    const { default: entrees } = await import(`./catalogues/${code}.json`);
    const ossature = (texte: string) => (texte.match(/\{\d+\}|\n/g) ?? []).sort().join();
    const fautes = Object.entries<string>(entrees).filter(
      ([source, cible]) => !cible || ossature(source) !== ossature(cible),
    );
    expect(fautes).toEqual([]);
  });
});

describe('index', () => {
  test('a new catalogue replaces the earlier one, forgets what was found and tells the page once', () => {
    catalogue.indexerCatalogue('en', { Caisse: 'Till' });
    expect(cascade.traduireAvecCache('Caisse', 'en')).toBe('Till');
    const prevenu = vi.fn();
    langue.onLanguageChange(prevenu);
    catalogue.indexerCatalogue('en', { Caisse: 'Cash register' });
    expect(prevenu).toHaveBeenCalledTimes(1);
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
    const index = catalogue.indexDe('en')!;
    const sources = (motifs: { source: string }[] | undefined) => motifs?.map(({ source }) => source);
    expect(sources(index.parDebut.get('Client'))).toEqual(['Client {0} introuvable', 'Client {0}']);
    expect(sources(index.parDebut.get('BL '))).toEqual(['BL {0}']);
    expect(sources(index.parFin.get('ereaux'))).toEqual(['{0} bordereaux']);
    expect(sources(index.parMilieu)).toEqual(['{0} par {1}']);
    expect(index.exacts.size).toBe(0);
  });

  test.each([[undefined], [null], ['text'], [[]]])('%j is an empty catalogue', (contenu) => {
    catalogue.indexerCatalogue('en', contenu);
    expect(cascade.traduireAvecCache('Caisse', 'en')).toBe('Caisse');
  });
});

describe('matching', () => {
  const valeurs = (source: string, texte: string) =>
    catalogue.compilerMotif({ source, cible: '', poids: 0, milieu: '', ordre: [], suffixe: [] })(texte);

  test('finds the values that a lazy regular expression finds', () => {
    const morceau = fc.string({ unit: fc.constantFrom('a', 'b', ' ', '\n'), maxLength: 3 });
    fc.assert(
      fc.property(
        fc.array(morceau, { minLength: 2, maxLength: 5 }),
        fc.string({ unit: fc.constantFrom('a', 'b', ' ', '\n'), maxLength: 14 }),
        (morceaux, texte) => {
          const source = morceaux.reduce((debut, suite, i) => `${debut}{${i - 1}}${suite}`);
          const attendu = new RegExp(`^${morceaux.join('([^]*?)')}$`).exec(texte);
          expect(valeurs(source, texte)).toEqual(attendu ? attendu.slice(1) : undefined);
        },
      ),
      { numRuns: 5000 },
    );
  });

  test('a long text that does not match costs nothing', () => {
    const debut = performance.now();
    expect(valeurs('{0} a {1} a {2} a {3} a {4} a {5} fin', ' a '.repeat(20_000))).toBeUndefined();
    expect(performance.now() - debut).toBeLessThan(1000);
  });
});
