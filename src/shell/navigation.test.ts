import { describe, expect, test } from 'vitest';
import { HistoriquePages } from './historiquePages';
import { mouvementVers, NAV_ITEMS, navItemDeChemin, pageParDefaut, repartirItems, routeAutorisee } from './navigation';

const holding =
  (...droits: string[]) =>
  (droit: string) =>
    droits.includes(droit);

test('a user starts on the slips, else on his first page', () => {
  expect(pageParDefaut(holding('nav:dashboard', 'nav:settlements'))).toBe('/bordereaux');
  expect(pageParDefaut(holding('nav:dashboard', 'nav:clients'))).toBe('/tableau-de-bord');
  expect(pageParDefaut(holding('nav:clients'))).toBe('/clients');
  expect(pageParDefaut(holding())).toBe('/profil');
});

test.each([
  ['/mouvements-stock', 'movements:view'],
  ['/produits/7', 'nav:products'],
  ['/fournisseurs/7/bordereaux/12', 'nav:suppliers'],
  ['/profil/code-presence', undefined],
  ['/clientsX', undefined],
])('%s needs the right %s', (chemin, droit) => {
  expect(routeAutorisee(chemin, holding())).toBe(droit === undefined);
  if (droit) expect(routeAutorisee(chemin, holding(droit))).toBe(true);
});

test('the stock movements belong to the products', () => {
  expect(navItemDeChemin('/mouvements-stock')?.id).toBe('produits');
});

test('five items have a button each; of more, four have one', () => {
  const split = (count: number) => {
    const { boutons, autres } = repartirItems(NAV_ITEMS.slice(0, count));
    return [boutons.length, autres.length];
  };
  expect([4, 5, 6, 12].map(split)).toEqual([
    [4, 0],
    [5, 0],
    [4, 2],
    [4, 8],
  ]);
});

describe('the bottom navigation keeps the home page one step behind', () => {
  const accueil = '/bordereaux';
  const item = (id: string) => NAV_ITEMS.find((item) => item.id === id)!;

  test.each([
    ['clients', '/clients', accueil, 'rester'],
    ['clients', accueil, null, 'ouvrir'],
    ['produits', '/clients', accueil, 'remplacer'],
    ['bordereaux', '/clients', accueil, 'reculer'],
    ['bordereaux', '/clients', null, 'remplacer'],
    ['clients', '/clients/7', '/clients', 'reculer'],
    ['clients', '/clients/7', accueil, 'remplacer'],
    ['produits', '/mouvements-stock', '/produits', 'reculer'],
  ])('to "%s" from %s, with %s behind: %s', (id, chemin, precedente, mouvement) => {
    expect(mouvementVers(item(id), { chemin, accueil, precedente })).toBe(mouvement);
  });
});

test('the page behind the current one is known after every kind of move', () => {
  const pages = new HistoriquePages();
  expect(pages.precedente()).toBeNull();
  pages.observer('POP', 'default', '/');
  pages.observer('REPLACE', 'a', '/bordereaux');
  expect(pages.precedente()).toBeNull();
  pages.observer('PUSH', 'b', '/clients');
  pages.observer('PUSH', 'c', '/clients/7');
  expect(pages.precedente()).toBe('/clients');
  pages.observer('REPLACE', 'd', '/produits');
  expect(pages.precedente()).toBe('/clients');
  pages.observer('POP', 'b', '/clients');
  expect(pages.precedente()).toBe('/bordereaux');
  pages.observer('POP', 'd', '/produits');
  expect(pages.precedente()).toBe('/clients');
  pages.observer('POP', 'a', '/bordereaux');
  pages.observer('PUSH', 'e', '/tresorerie');
  expect(pages.precedente()).toBe('/bordereaux');
  // An entry from before a reload.
  pages.observer('POP', 'x', '/livraisons');
  expect(pages.precedente()).toBeNull();
});
