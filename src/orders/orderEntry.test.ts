import { beforeEach, expect, test } from 'vitest';
import { WAITING_PRESS } from '../../tests/support/press';
import { type Answer, late, startWithAnswers } from '../../tests/support/serverAnswers';
import type { Client } from '../client-records/clientRecord';
import { clientsOfWarehouse, searchClients } from './clientChoice';

let server: Awaited<ReturnType<typeof startWithAnswers>>;
let answers: Record<string, unknown>;
let said: (string | undefined)[];
let createOrderEntry: typeof import('./orderEntry').createOrderEntry;

const ENCOURS = { merchandiseOutstanding: 5, packagingOutstanding: 0, slipCount: 1 };
const ALL = {
  '/clients': [{ id: 'C1', name: 'Bar', pricingCategoryId: 'K' }],
  '/products': [
    { id: 'P1', name: 'Limonade', salePrice: 1_000 },
    { id: 'P2', name: 'Vin', isArchived: 1 },
    { id: 'P3', name: 'Sans prix lisible', salePrice: 'abc' },
  ],
  '/product_packagings': [{ id: 'PP1', productId: 'P1', label: 'Casier', unitsPerPackage: 12, salePrice: 9_000 }],
  '/product_category_prices': [{ productId: 'P1', categoryId: 'K', salePrice: 900, discount: 0 }],
  '/packaging_category_prices': [],
  '/bottles': [],
  '/crates': [],
  '/delivery_zones': [],
  '/warehouse_stock': [{ itemType: 'product', itemId: 'P1', warehouseId: '3', quantity: 4 }],
  '/_operations/client-encours': ENCOURS,
};

beforeEach(async () => {
  server = await startWithAnswers();
  answers = { ...ALL };
  said = [];
  server.answer = async ({ path }): Promise<Answer> => {
    const found = answers[path.replace(/^\/api|\?.*/g, '')];
    return found === undefined ? { status: 400, body: { error: 'Base occupée' } } : { status: 200, body: await found };
  };
  ({ createOrderEntry } = await import('./orderEntry'));
});

async function open(initialClientId?: string) {
  const entry = createOrderEntry({ warehouseId: '3', initialClientId, say: (text) => void said.push(text) });
  entry.open();
  await server.phone.settle();
  return entry;
}

test('an order can be entered while lists are missing, and a reload prices it anew', async () => {
  const { '/bottles': _, '/product_category_prices': prices, '/warehouse_stock': __, ...rest } = ALL;
  answers = { ...rest };
  const entry = await open('C1');
  const { catalogue } = entry;
  expect(catalogue.read()).toMatchObject({
    loading: false,
    error: null,
    stockError: 'Base occupée',
    colis: { etat: 'ok' },
    unreadable: { bottles: 'Base occupée', pricing: 'Base occupée' },
    products: [{ id: 'P1' }],
  });
  entry.add(catalogue.read().products[0]!, 2, null);
  expect(entry.read().cart).toMatchObject([{ unitPrice: 1_000, totalPrice: 2_000 }]);

  answers = { ...ALL, '/product_category_prices': prices };
  entry.reload();
  await server.phone.settle();
  expect(catalogue.read().unreadable).toEqual({});
  expect(entry.read().cart).toMatchObject([{ unitPrice: 900, totalPrice: 1_800 }]);

  answers = { '/product_packagings': [] };
  entry.reload();
  await server.phone.settle();
  expect(catalogue.read()).toMatchObject({
    error: 'Catalogue illisible : Base occupée. Vérifiez le réseau, puis appuyez sur « Recharger ».',
    products: [{ id: 'P1' }],
    packagings: new Map(),
  });
});

test.each([
  ['nothing, 4 minutes after the packages', 240_000, false, []],
  ['packages and prices after 6 minutes', 360_000, false, ['packaging_category_prices', 'product_packagings']],
  // The age decides: refused prices wait for the next time.
  ['the same when prices were refused too', 360_000, true, ['packaging_category_prices', 'product_packagings']],
  [
    'the articles as well after refused prices',
    0,
    true,
    ['packaging_category_prices', 'product_packagings', 'products'],
  ],
])('the search reads again: %s', async (_, ms, refused, expected) => {
  const entry = await open();
  await server.phone.advance(ms);
  if (refused) entry.catalogue.distrustPrices();
  server.sent.length = 0;
  entry.refreshForSearch();
  await server.phone.settle();
  const read = server.paths().map((path) => path.replace('/api/', ''));
  expect(read.filter((path) => path !== 'product_category_prices').sort()).toEqual(expected);
  expect(entry.catalogue.read().pricesStale).toBe(false);
});

test('packages that cannot be read again stay in use, and so do prices', async () => {
  const entry = await open('C1');
  const { packagings, prices } = entry.catalogue.read();
  answers['/packaging_category_prices'] = undefined;
  answers['/product_packagings'] = [];
  await entry.catalogue.relireColisEtPrix(false);
  expect(entry.catalogue.read()).toMatchObject({
    colis: { etat: 'ok', erreurRelecture: 'liste des prix par catégorie illisible : Base occupée' },
  });
  expect(entry.catalogue.read().packagings).toBe(packagings);
  expect(entry.catalogue.read().prices).toBe(prices);
  answers['/product_packagings'] = {};
  await entry.catalogue.relireColisEtPrix(false);
  expect(entry.catalogue.read().colis).toMatchObject({ erreurRelecture: 'Réponse du serveur illisible' });
});

test('what the former customer owes never shows under the name of the next one', async () => {
  const first = late<unknown>();
  answers['/_operations/client-encours'] = first.answer;
  const entry = await open('C1');
  answers['/_operations/client-encours'] = { ...ENCOURS, slipCount: 7 };
  entry.choisirClient({ id: 'C2', name: 'Kiosque' });
  await server.phone.settle();
  first.arrive(ENCOURS);
  await server.phone.settle();
  expect(entry.read()).toMatchObject({ client: { id: 'C2' }, encours: { etat: 'ok', data: { slipCount: 7 } } });
});

test('the record that a send has read replaces no customer who was chosen meanwhile', async () => {
  const entry = await open('C1');
  entry.take({ client: { id: 'C1', name: 'Bar neuf' } });
  expect(entry.read().client?.name).toBe('Bar neuf');
  entry.choisirClient({ id: 'C2', name: 'Kiosque' });
  entry.take({ client: { id: 'C1', name: 'Bar' } });
  expect(entry.read().client?.name).toBe('Kiosque');
});

test('a customer who is not in the list is read by his id', async () => {
  answers['/clients/C9'] = { id: 'C9', name: 'Snack' };
  expect((await open('C9')).read().client).toEqual({ id: 'C9', name: 'Snack' });
  expect((await open('C8')).read().client).toBeNull();
  expect(said).toEqual(['Client illisible : Base occupée. Choisissez-le dans la liste.']);
});

test('the customers of a warehouse, by name or telephone', () => {
  const clients = [
    { id: 'a', name: 'Élan', warehouseIds: '3, 4' },
    { id: 'b', name: 'Bar', warehouseIds: ['4'], phone: '034 12' },
    { id: 'c', name: 'Chez', warehouseIds: [], warehouseId: '3' },
    { id: 'd', name: 'Duo' },
  ] as Client[];
  const ids = (found: readonly Client[]) => found.map(({ id }) => id).join('');
  expect(['3', '4', '5', null].map((warehouse) => ids(clientsOfWarehouse(clients, warehouse)))).toEqual([
    ...['acd', 'abd', 'd', 'abcd'],
  ]);
  expect(['', ' BA ', '34 1', 'elan'].map((text) => ids(searchClients(clients, text)))).toEqual(['abcd', 'b', 'b', '']);
});

test.each<[string, (id: string) => Answer, string]>([
  ['it cannot be read', () => ({ status: 503 }), 'son état n’a pas pu être vérifié'],
  [
    'it has not arrived',
    () => ({ status: 404 }),
    "rien n'a été enregistré. Vérifiez la connexion, touchez « Recharger »",
  ],
  ['it is recorded', (id) => ({ status: 200, body: { id, total: 1_800 } }), 'votre envoi précédent est bien arrivé'],
])('what stops an order whose send is in doubt is told by what became of that: %s', async (_, sent, told) => {
  const { createOrderSave } = await import('./sending/orderSave');
  const { MSG_REPONSE_PERDUE } = await import('./sending/orderSaveTexts');
  const entry = await open('C1');
  entry.add(entry.catalogue.read().products[0]!, 2, null);
  const saving = createOrderSave(entry, { say: () => {}, onSuccess: () => {} });
  saving.open();
  const { answer } = server;
  let status = 504;
  server.answer = (request) => {
    if (request.path.endsWith('delivery-order-save')) return { status };
    const [, id] = request.path.match(/orders\/(\w+)/) ?? [];
    return id ? sent(id) : answer(request);
  };
  answers['/clients/C1'] = ALL['/clients'][0];
  await expect(saving.save(WAITING_PRESS)).rejects.toThrow(MSG_REPONSE_PERDUE);
  // Turned away unread: that settles nothing.
  status = 429;
  await expect(saving.save(WAITING_PRESS)).rejects.toThrow();
  answers['/product_category_prices'] = undefined;
  entry.reload();
  await server.phone.settle();
  await expect(saving.save(WAITING_PRESS)).rejects.toThrow(told);
});
