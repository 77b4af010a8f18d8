import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { attempt, receipt } from '../../tests/support/receipts';

const LIST = 'zuvi.mobile.offlinePayments';
const NUMBER = `${LIST}.seq`;

let phone: TestPhone;
let app: Awaited<ReturnType<typeof startApplication>>;
beforeEach(async () => {
  phone = createPhone();
  app = await startApplication();
});

/** The modules anew, on the same phone, with the restore that each start begins with. */
async function startApplication() {
  vi.resetModules();
  const { installPlatform } = await import('../link/platform');
  installPlatform(phone.platform);
  const modules = {
    ...(await import('./receiptsCopy')),
    ...(await import('./keepReceipt')),
    ...(await import('./receiptChanges')),
    ...(await import('./receiptList')),
    ...(await import('./reconciliations')),
    ...(await import('./restoreReceipts')),
  };
  const restored = modules.restaurerCopieDurable();
  await phone.settle();
  return { ...modules, restored };
}

/** The phone ends the application, with the last 5 s of its local storage. */
async function restart(database: TestPhone['database']['fate'] = () => ({})) {
  phone.kill();
  phone.database.fate = database;
  app = await startApplication();
}

/** What the collector is told of a save: null when it is safe. */
async function save(id: string): Promise<string | null> {
  const outcome = Promise.resolve(app.keepReceipt(receipt(id)));
  await phone.advance(5_000);
  return outcome;
}

const slowRead = (operation: string) => (operation === 'read' ? { ms: 4_000 } : {});

const ids = () => app.readOfflinePayments().map(({ id }) => id);

describe('an application that was ended within seconds of a save', () => {
  beforeEach(async () => {
    await save('A');
    await phone.advance(10_000);
    expect(await Promise.resolve(app.keepReceipt(receipt('B')))).toBeNull();
  });

  test('keeps a receipt whose list never reached the disk', async () => {
    await restart();
    expect(await app.restored).toBe('restaure');
    expect(ids()).toEqual(['A', 'B']);
  });

  test('keeps it also when another is entered while the copy is being read', async () => {
    await restart(slowRead);
    expect(ids()).toEqual(['A']);
    expect(await save('C')).toBeNull();
    expect(await app.restored).toBe('fusionne');
    expect(ids()).toEqual(['A', 'C', 'B']);
    await restart();
    expect(ids()).toEqual(['A', 'C', 'B']);
  });

  test('never writes over a copy that it could not read', async () => {
    await restart((operation) => ({ fails: operation === 'read' }));
    expect(await app.restored).toBe('illisible');
    expect(await save('C')).toContain('refuse d’écrire');
    await restart();
    expect(ids()).toEqual(['A', 'B']);
  });

  test('takes no list for copied because the copy was newer', async () => {
    await restart((operation) => (operation === 'write' ? { fails: true } : slowRead(operation)));
    expect(await save('C')).toContain('cet encaissement n’est pas enregistré');
    expect(ids()).toEqual(['A', 'B']);
  });

  test('keeps the copy as long as local storage has no room for it', async () => {
    const { local } = phone.platform;
    let isFull = true;
    const write = (key: string, value: string) => {
      if (isFull) throw new Error('The storage is full');
      local.write(key, value);
    };
    phone.platform = { ...phone.platform, local: { ...local, write } };
    await restart();
    expect(await app.restored).toBe('illisible');
    isFull = false;
    expect(await save('C')).toBeNull();
    expect(ids()).toEqual(['A', 'C', 'B']);
  });

  test('does not lose an attempt to settle a receipt, and starts no other before it knows of it', async () => {
    await phone.advance(10_000);
    const start = (sessionId: string) => app.startReconciliation('A', attempt(sessionId));
    expect(start('A-1')).toEqual({ ok: true });
    expect(await app.attendreCopieDurable()).toBe(true);

    await restart(slowRead);
    const settling = app.waitForTakeOver();
    app.addOfflinePayment(receipt('C'));
    expect(app.getOfflinePayment('A')?.reconciliations).toEqual([]);
    await phone.advance(4_000);
    expect(await settling).toBe(true);
    expect(start('A-2')).toMatchObject({ raison: 'enCours' });
  });

  test('settles nothing while the copy cannot be read, and tries once more', async () => {
    await restart(() => ({ fails: true }));
    expect(await app.waitForTakeOver()).toBe(false);
    expect(app.copieDurableRefusee()).toBe(true);
    phone.database.fate = () => ({});
    expect(await app.waitForTakeOver()).toBe(true);
    expect(ids()).toEqual(['A', 'B']);
  });
});

test('a receipt whose failed save was undone, but not on the disk, is safe once it is saved again', async () => {
  phone.database.fate = (operation) => (operation === 'write' ? { ms: 5_500 } : {});
  expect(await save('X')).toContain('Réessayez');
  expect(ids()).toEqual([]);
  await phone.advance(6_000);
  // The disk has the list with the receipt, its copy the one without.
  phone.kill({ lostMs: 7_000 });
  phone.database.fate = () => ({ ms: 1_000 });
  app = await startApplication();
  expect(ids()).toEqual(['X']);
  expect(await save('X')).toBeNull();
  await restart();
  expect(ids()).toEqual(['X']);
});

test('a save that fails leaves no receipt, unless it was there before', async () => {
  await save('A');
  phone.database.fate = () => ({ fails: true });
  expect(await save('B')).toContain('Encaissez-le en ligne');
  expect(await save('A')).toContain('ne l’enregistrez pas une deuxième fois');
  expect(ids()).toEqual(['A']);
});

describe('local storage and its copy at the start', () => {
  const list = (...names: string[]) => JSON.stringify(names.map((name) => receipt(name)));
  test.each<{
    name: string;
    local?: [number, string];
    copy?: unknown;
    outcome: string;
    kept?: [number, string];
    copied?: [number, string];
  }>([
    { name: 'no copy', local: [4, list('L')], outcome: 'sansCopie', kept: [5, list('L')], copied: [5, list('L')] },
    { name: 'nothing at all', outcome: 'sansCopie' },
    {
      name: 'a damaged copy',
      local: [4, list('L')],
      copy: { seq: 0, json: list('C') },
      outcome: 'sansCopie',
      kept: [5, list('L')],
      copied: [5, list('L')],
    },
    {
      name: 'an older copy',
      local: [9, list('L')],
      copy: { seq: 7, json: list('C') },
      outcome: 'aJour',
      kept: [9, list('L')],
      copied: [9, list('L')],
    },
    {
      name: 'an older copy of a damaged list',
      local: [9, '{"x'],
      copy: { seq: 7, json: list('C') },
      outcome: 'aJour',
      kept: [9, '{"x'],
      copied: [7, list('C')],
    },
    {
      name: 'the copy of this very list, which is damaged',
      local: [7, '{}'],
      copy: { seq: 7, json: list('C') },
      outcome: 'restaure',
      kept: [7, list('C')],
      copied: [7, list('C')],
    },
    {
      name: 'an older copy of a list that is gone',
      local: [9, ''],
      copy: { seq: 7, json: list('C') },
      outcome: 'restaure',
      kept: [7, list('C')],
      copied: [7, list('C')],
    },
    {
      name: 'a number too big to count on',
      local: [2 ** 60, list('L')],
      copy: { seq: 2 ** 60, json: list('L') },
      outcome: 'sansCopie',
      kept: [1, list('L')],
      copied: [1, list('L')],
    },
    {
      name: 'a newer copy',
      local: [7, list('L')],
      copy: { seq: 9, json: list('C') },
      outcome: 'restaure',
      kept: [9, list('C')],
      copied: [9, list('C')],
    },
    {
      name: 'a newer copy that is no list',
      local: [7, list('L')],
      copy: { seq: 9, json: '{}' },
      outcome: 'illisible',
      kept: [7, list('L')],
      copied: [9, '{}'],
    },
  ])('$name', async ({ local, copy, outcome, kept, copied }) => {
    if (local) {
      phone.local.set(NUMBER, String(local[0]));
      phone.local.set(LIST, local[1]);
    }
    if (copy) phone.database.records.set(LIST, copy);
    app = await startApplication();
    expect(await app.restored).toBe(outcome);
    expect(await app.attendreCopieDurable()).toBe(true);
    expect(phone.local.get(LIST)).toBe(kept?.[1]);
    expect(phone.local.get(NUMBER)).toBe(kept && String(kept[0]));
    expect(phone.database.records.get(LIST)).toEqual(copied && { seq: copied[0], json: copied[1] });

    // Whatever stood there, the next list is newer than all of it.
    if (kept?.[1].startsWith('[')) expect(await save('N')).toBeNull();
    phone.local.clear();
    app = await startApplication();
    if (kept?.[1].startsWith('[')) expect(ids()).toContain('N');
  });
});

test('a receipt that is saved while the copy of a lost list is being read joins that list', async () => {
  await save('A');
  await save('B');
  phone.local.delete(LIST);
  phone.database.fate = slowRead;
  app = await startApplication();
  expect(await save('C')).toBeNull();
  expect(ids()).toEqual(['C', 'A', 'B']);
});

test('several lists in a row are copied once, and a slow copy is safe when it has come', async () => {
  phone.database.fate = () => ({ ms: 6_000 });
  for (const id of ['A', 'B', 'C', 'D', 'E']) app.addOfflinePayment(receipt(id));
  const waiting = app.attendreCopieDurable();
  await phone.advance(5_000);
  expect([await waiting, app.copieDurableRefusee()]).toEqual([false, false]);
  await phone.advance(1_000);
  expect(await app.attendreCopieDurable()).toBe(true);
  expect(phone.database.writes).toBe(1);
});

test('on a phone without a database a receipt is kept at once', async () => {
  phone.platform = { ...phone.platform, database: undefined };
  app = await startApplication();
  expect(await app.restored).toBe('sansMagasin');
  expect(app.keepReceipt(receipt('A'))).toBeNull();
  expect(phone.local.has(NUMBER)).toBe(false);
});
