import { expect, test } from 'vitest';
import { familyNames } from '../families';
import type { Product } from '../productRecord';
import { headingAt, searchArticles } from './searchArticles';

test('articles are found by name, search code or family, and stand under their families', () => {
  const products = [
    { id: 'a', name: 'Voasary', category: 'Syrup' },
    { id: 'b', name: 'Glace', category: 'Ice', searchCode: 'GL1' },
    { id: 'c', name: 'Ranomamy', category: 'Lemonade' },
    { id: 'd', name: 'Jus' },
    { id: 'e', name: 'Citron', category: 'Syrup' },
  ] as Product[];
  const found = (text: string) =>
    searchArticles(products, text, familyNames(null)).map((row) =>
      'family' in row ? `${row.family} ${row.count}` : row.product.id,
    );
  expect(found('')).toEqual(['Autres 1', 'd', 'Ice 1', 'b', 'Limonade 1', 'c', 'Sirop 2', 'a', 'e']);
  expect(found(' gl1 ')).toEqual(['Ice 1', 'b']);
  expect(found('SIROP')).toEqual(['Sirop 2', 'a', 'e']);
  expect(found('xyz')).toEqual([]);

  const rows = searchArticles(products, '', familyNames(null));
  expect([0, 1, 7, 8, 99].map((row) => headingAt(rows, row)?.family)).toEqual([
    ...['Autres', 'Autres', 'Sirop', 'Sirop', 'Sirop'],
  ]);
  expect(headingAt([], 0)).toBeUndefined();
});
