/* What is entered on the fiches of the stock stands there once, also when its user leaves before the answer. */
import { expect, test } from 'vitest';
import { startCollector } from '../../tests/support/collector';
import type { LigneCasse } from './breakage/casseApi';

const start = () =>
  startCollector(
    async () => ({
      ...(await import('./breakage/breakageEntry')),
      ...(await import('./breakage/casseApi')),
      ...(await import('./createFicheOnce')),
    }),
    'comptage',
  );

test('a breakage line that is still being saved is the same line for whoever enters it anew', async () => {
  const { phone, business, app, answerTo } = await start();
  const { readBreakageFiche, createBreakageEntry } = app();
  const save = async (ms: number) => {
    const entry = createBreakageEntry({ sheetId: 'FC12', onSend: () => {}, onDone: () => {} });
    entry.enter({ quantity: 17, employeeId: 'E1', article: { itemType: 'product', itemId: 'P1', itemName: 'P1' } });
    entry.save();
    entry.save();
    await phone.advance(ms);
  };
  const lines = () => business.collection('breakage_lines').count({ sheetId: 'FC12', quantity: 17 });
  business.levers.delayNext({ path: 'casse-line-save', ms: 20_000, before: true });
  await save(8_000);
  await answerTo(readBreakageFiche('FC12'));
  await save(60_000);
  await save(1_000);
  expect(lines()).toBe(1);

  // Once the fiche has shown it, the same again is another line.
  await answerTo(readBreakageFiche('FC12'));
  await save(1_000);
  expect(lines()).toBe(2);
});

test('a new line that is changed and changed back while its answers are lost stands on the fiche as it was typed last', async () => {
  const { business, phone, app } = await start();
  const entry = app().createBreakageEntry({ sheetId: 'FC14', onSend: () => {}, onDone: () => {} });
  entry.enter({ employeeId: 'E1', article: { itemType: 'bottle', itemId: 'B1', itemName: 'B1' } });
  business.levers.loseNextAnswer({ path: 'casse-line-save', times: 2 });
  for (const quantity of [2, 5, 2]) {
    entry.enter({ quantity });
    entry.save();
    await phone.advance(100_000);
  }
  const lines = business.collection('breakage_lines').query({ where: { sheetId: 'FC14' } });
  expect(lines.map(({ quantity }) => quantity)).toEqual([2]);
});

test.each(['save', 'remove'] as const)('a %s whose answer was lost is not denied without a link', async (action) => {
  const { business, phone, app } = await start();
  const line = business.records('breakage_lines')[0] as never as LigneCasse;
  const entry = app().createBreakageEntry({ sheetId: 'FC12', line, onSend: () => {}, onDone: () => {} });
  const press = async () => {
    entry[action]();
    await phone.advance(100_000);
    return entry.screen.read().error;
  };
  business.levers.loseNextAnswer({ path: 'casse-line' });
  expect(await press()).toMatch(/^La réponse s'est perdue/);
  business.levers.host = 'gone';
  expect(await press()).toMatch(/^Impossible de vérifier/);
});

test('a fiche whose answer was lost is found by the next press; another choice makes another fiche', async () => {
  const { business, app, answerTo } = await start();
  const { createFicheOnce, creerFicheCasse, listerFichesCasse } = app();
  const fiches = createFicheOnce({ create: creerFicheCasse, list: () => listerFichesCasse('3') });
  const count = () => business.collection('breakage_sheets').count({ warehouseId: '3' });
  const before = count();
  const press = (scope: 'product' | 'packaging') => answerTo(fiches.create({ warehouseId: '3', scope }));

  business.levers.loseNextAnswer({ path: 'casse-sheet-create-saisie' });
  await expect(press('product')).rejects.toThrow('peut-être');
  expect(await press('product')).toMatchObject({ scope: 'product' });
  expect(count()).toBe(before + 1);
  await press('product');
  await press('packaging');
  expect(count()).toBe(before + 3);
});
