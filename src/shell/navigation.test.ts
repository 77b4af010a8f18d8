import { describe, expect, test } from 'vitest';
import { HistoriquePages } from './historiquePages';
import { moveTo, NAV_ITEMS, navItemDeChemin, pageParDefaut, routeAutorisee, splitNavItems } from './navigation';

const holding =
  (...rights: string[]) =>
  (right: string) =>
    rights.includes(right);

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
])('%s needs the right %s', (path, right) => {
  expect(routeAutorisee(path, holding())).toBe(right === undefined);
  if (right) expect(routeAutorisee(path, holding(right))).toBe(true);
});

test('the stock movements belong to the products', () => {
  expect(navItemDeChemin('/mouvements-stock')?.id).toBe('produits');
});

test('five items have a button each; of more, four have one', () => {
  const split = (count: number) => {
    const { buttons, others } = splitNavItems(NAV_ITEMS.slice(0, count));
    return [buttons.length, others.length];
  };
  expect([4, 5, 6, 12].map(split)).toEqual([
    [4, 0],
    [5, 0],
    [4, 2],
    [4, 8],
  ]);
});

describe('the bottom navigation keeps the home page one step behind', () => {
  const home = '/bordereaux';
  const item = (id: string) => NAV_ITEMS.find((item) => item.id === id)!;

  test.each([
    ['clients', '/clients', home, 'stay'],
    ['clients', home, null, 'open'],
    ['produits', '/clients', home, 'replace'],
    ['bordereaux', '/clients', home, 'back'],
    ['bordereaux', '/clients', null, 'replace'],
    ['clients', '/clients/7', '/clients', 'back'],
    ['clients', '/clients/7', home, 'replace'],
    ['produits', '/mouvements-stock', '/produits', 'back'],
  ])('to "%s" from %s, with %s behind: %s', (id, path, previous, move) => {
    expect(moveTo(item(id), { path, home, previous })).toBe(move);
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
