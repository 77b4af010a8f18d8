import { expect, test } from 'vitest';
import type { ProductPackaging } from '../products/productRecord';
import {
  chargerColisDeVente,
  colisPerime,
  colisSelectionnables,
  msgArticlesAjoutes,
  trouverColis,
} from './colisDeVente';

const pack = (id: string, fields: Partial<ProductPackaging> = {}) =>
  ({ id, productId: 'P1', unitsPerPackage: 12, ...fields }) as ProductPackaging;
const ids = (packagings: readonly ProductPackaging[] | undefined) => packagings?.map(({ id }) => id).join();

test('packages are grouped by product, in their order', async () => {
  const rows = [
    pack('b', { sortOrder: 2 }),
    pack('a'),
    null,
    pack('c', { sortOrder: 1 }),
    pack('d', { sortOrder: 2 }),
    pack('gone', { deletedAt: '2026-05-01' }),
    pack('damaged', { unitsPerPackage: -13 }),
    pack('priceless', { salePrice: 'abc' as never }),
    pack('', {}),
    pack('e', { productId: 'P2' }),
  ];
  const packagings = await chargerColisDeVente(async () => rows);
  expect([ids(packagings.get('P1')), ids(packagings.get('P2'))]).toEqual(['a,c,b,d', 'e']);
  await expect(chargerColisDeVente(async () => ({}))).rejects.toThrow('Réponse du serveur illisible');
});

test('a line may keep a package that is no longer sold, but not a deleted one', () => {
  const packagings = [pack('a', { notForSale: 1 }), pack('b'), pack('c', { deletedAt: '2026-05-01' })];
  expect(ids(colisSelectionnables(packagings))).toBe('b');
  expect(ids(colisSelectionnables(packagings, 'a', null, 'c'))).toBe('a,b');
  expect([trouverColis(packagings, 'a')?.id, trouverColis(packagings, 'c'), trouverColis(packagings, '')]).toEqual([
    ...['a', null, null],
  ]);
});

test('packages are read again after five minutes', () => {
  expect([undefined, 1_000, 999].map((readAt) => colisPerime(readAt, 301_000))).toEqual([true, false, true]);
});

test('the count of added articles', () => {
  expect([0, 1, 3].map(msgArticlesAjoutes)).toEqual([
    ...['✓ 0 article ajouté', '✓ 1 article ajouté', '✓ 3 articles ajoutés'],
  ]);
});
