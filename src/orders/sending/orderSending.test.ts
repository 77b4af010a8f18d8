import { beforeEach, expect, test } from 'vitest';
import { type Answer, startWithAnswers } from '../../../tests/support/serverAnswers';
import type { Client } from '../../client-records/clientRecord';
import { depassementsPlafonds, titreDepassement } from '../ceilingWarnings';
import type { ReferencesIllisibles } from '../orderChecks';
import type { DocumentLine } from '../orderRecord';
import type { PendingOrderStorage } from './pendingOrder';

const line = (productId: string, quantity: number, fields: Partial<DocumentLine> = {}) =>
  ({ type: 'product', productId, quantity, ...fields }) as DocumentLine;

let server: Awaited<ReturnType<typeof startWithAnswers>>;
let pending: typeof import('./pendingOrder') & typeof import('./sendOrderOnce');
let checks: typeof import('../orderChecks');
let stored: string | null;
const storage: PendingOrderStorage = {
  read: () => stored,
  write: (text) => {
    stored = text;
  },
  remove: () => {
    stored = null;
  },
};

beforeEach(async () => {
  stored = null;
  server = await startWithAnswers();
  pending = { ...(await import('./pendingOrder')), ...(await import('./sendOrderOnce')) };
  checks = await import('../orderChecks');
});

test('the fingerprint of a cart is what it orders, in whatever order it was typed', () => {
  const cart = [
    line('P2', 2, { packagingId: 'K', linePricingCategoryId: 'T2', unitPrice: 5 }),
    line('P1', 3, { linePricingCategoryId: '' }),
    line('', 9, { type: 'packaging', bottleId: 'B' }),
  ];
  expect(pending.empreinteBon('C1', cart)).toBe('C1#P1||3;P2|K|2|T:T2');
  expect(pending.empreinteBon('C1', [...cart].reverse())).toBe('C1#P1||3;P2|K|2|T:T2');
  // By code units: no language puts capitals last here.
  expect(pending.empreinteBon('C1', [line('a', 1), line('B', 1), line('É', 1)])).toBe('C1#B||1;a||1;É||1');
});

test('an id is bound to one cart; a changed cart gets another, also while the clock stands still', () => {
  const first = pending.idBonEnAttente(storage);
  expect(first).toBe(`DO${server.phone.now()}`);
  expect(pending.idBonEnAttente(storage)).toBe(first);
  expect(pending.lierEmpreinte('F1', first, storage)).toBe(first);
  expect(pending.lierEmpreinte('F1', first, storage)).toBe(first);
  const second = pending.lierEmpreinte('F2', first, storage);
  expect(second).not.toBe(first);
  expect(pending.readPendingOrder(storage)).toMatchObject({ id: second, empreinte: 'F2' });
  // The sheet holds an id that the storage no longer has.
  expect([first, second]).not.toContain(pending.lierEmpreinte('F1', first, storage));

  pending.oublierBonEnAttente(storage);
  expect(pending.lierEmpreinte('F3', 'DO5', storage)).toBe('DO5');
  pending.oublierBonEnAttente(storage);
  expect([first, second, 'DO5']).not.toContain(pending.idBonEnAttente(storage));
});

test.each([
  ['not JSON', null],
  ['{"id":""}', null],
  ['{"id":7,"empreinte":"F"}', null],
  ['null', null],
  ['{"id":"DO1","empreinte":3}', { id: 'DO1', empreinte: null }],
])('a stored pending order of %s', (text, expected) => {
  stored = text;
  expect(pending.readPendingOrder(storage)).toEqual(expected);
});

test('the refusal of an id that exists is told from other refusals', () => {
  const { estCollisionIdBon } = pending;
  expect(estCollisionIdBon({ brut: 'SQLITE: unique constraint failed:  orders.id', message: 'Refusé' })).toBe(true);
  expect(estCollisionIdBon(new Error('UNIQUE constraint failed: orders.id'))).toBe(true);
  expect(estCollisionIdBon('UNIQUE constraint failed: orders.id')).toBe(true);
  expect(estCollisionIdBon({ brut: 'UNIQUE constraint failed: clients.id' })).toBe(false);
  expect(estCollisionIdBon(null)).toBe(false);
});

test.each<[string, Answer, object, boolean]>([
  ['as it is sent now', { status: 200, body: { clientId: 'C1', total: 900 } }, { etat: 'enregistre' }, true],
  [
    'at the prices of an earlier send',
    { status: 200, body: { clientId: 'C1', total: 800 } },
    { etat: 'deja-enregistre', memeBon: false },
    false,
  ],
  ['of another customer', { status: 200, body: { clientId: 'C2' } }, { etat: 'numero-pris' }, false],
  ['that was deleted', { status: 200, body: { clientId: 'C1', deletedAt: 'x' } }, { etat: 'supprime' }, false],
  ['that cannot be read', { status: 503 }, { etat: 'doublon-non-verifie' }, true],
  ['that is gone', { status: 404, body: { error: 'Not found' } }, { etat: 'doublon-non-verifie' }, true],
])('an id that is taken by an order %s', async (_, answer, expected, keepsId) => {
  const courant = pending.idBonEnAttente(storage);
  server.answer = ({ method, path }) => {
    if (method === 'POST') return { status: 409, body: { error: 'UNIQUE constraint failed: orders.id' } };
    return {
      ...answer,
      body: answer.status === 200 ? { id: path.split('/').pop(), ...(answer.body as object) } : answer.body,
    };
  };
  const { apiRequest } = await import('../../link/apiRequest');
  const outcome = await pending.enregistrerBonIdempotent({
    empreinte: 'C1#P1||1',
    clientId: 'C1',
    total: 900,
    courant,
    verifierMemeBon: false,
    storage,
    lireBon: pending.lireBon,
    enregistrer: (id) => apiRequest('/_operations/delivery-order-save', { method: 'POST', body: { id } }),
    press: { isLatest: () => true, isOpen: () => true },
  });
  expect(outcome).toMatchObject(expected);
  expect(pending.readPendingOrder(storage)?.id === courant).toBe(keepsId);
});

const CLIENT: Client = { id: 'C1', name: 'Bar', deliveryFeeMode: 'flat', deliveryZoneId: 'Z', pricingCategoryId: 'T' };
const PLAIN: Client = { id: 'C1', name: 'Bar', deliveryZoneId: 'Z' };
const returnable = [line('P1', 1, { product: { id: 'P1', name: 'P', bottleId: 'B', saleCrateId: 'K' } })];
const tariffed = [line('P1', 1, { linePricingCategoryId: 'T' })];

test.each<[string, ReferencesIllisibles, DocumentLine[], Client, string | null]>([
  [
    'bottles and crates',
    { bottles: 'a', crates: 'b', zones: 'c' },
    returnable,
    CLIENT,
    '(liste des bouteilles illisible : a ; liste des casiers illisible : b)',
  ],
  ['lists that no article needs', { bottles: 'a', crates: 'b' }, tariffed, CLIENT, null],
  [
    'zones',
    { zones: 'c', pricing: 'd' },
    tariffed,
    CLIENT,
    "frais de livraison n'ont pas pu être calculés (liste des zones de livraison illisible : c)",
  ],
  ['zones, for who pays no delivery', { zones: 'c' }, returnable, PLAIN, null],
  ['prices of the customer', { pricing: 'd' }, tariffed, CLIENT, 'catégorie tarifaire du client'],
  ['prices of a line', { pricing: 'd' }, tariffed, PLAIN, 'tarif choisi pour une ligne'],
  ['prices that nobody needs', { pricing: 'd' }, returnable, PLAIN, null],
])('an order is refused for unreadable %s', (_, unreadable, cart, client, part) => {
  const refusal = checks.controleReferences(unreadable, cart, client);
  if (part === null) expect(refusal).toBeNull();
  else expect(refusal).toContain(part);
});

test.each<[ReferencesIllisibles, string | null]>([
  [{}, null],
  [
    { bottles: 'a', zones: 'c' },
    "Bouteilles et zones de livraison illisibles : impossible de calculer la consigne des emballages et les frais de livraison. Un bon de commande qui en a besoin sera refusé (rien d'enregistré) — touchez « Recharger ».",
  ],
  [{ crates: 'b' }, 'Casiers illisibles : impossible de calculer la consigne des emballages. Un bon'],
  [
    { bottles: 'a', crates: 'b', zones: 'c', pricing: 'd' },
    'Bouteilles, casiers, zones de livraison et prix par catégorie tarifaire illisibles : impossible de calculer la consigne des emballages, les frais de livraison et les prix des clients à catégorie tarifaire. Un bon',
  ],
])('the notice for %j', (unreadable, start) => {
  const notice = checks.avisReferencesIllisibles(unreadable);
  if (start === null) expect(notice).toBeNull();
  else expect(notice?.startsWith(start)).toBe(true);
});

/** Answers each path; a missing one fails. */
const answerWith = (answers: Record<string, unknown>) => {
  server.answer = ({ path }): Answer => {
    const found = Object.entries(answers).find(([start]) => path.startsWith(`/api${start}`));
    return found ? { status: 200, body: found[1] } : { status: 400, body: { error: 'Base occupée' } };
  };
};

test('just before the send, only what the cart needs is read again, and only that can stop it', async () => {
  const { relireAvantEnregistrement } = checks;
  answerWith({ '/clients/C%2F1': PLAIN });
  expect(await relireAvantEnregistrement({ id: 'C/1' }, tariffed)).toEqual({ client: PLAIN });
  expect(server.paths()).toEqual(['/api/clients/C%2F1', '/api/delivery_zones?includeDeleted=true']);

  answerWith({ '/clients': CLIENT, '/bottles': [{ id: 'B' }, null, {}], '/crates': {} });
  await expect(relireAvantEnregistrement(CLIENT, returnable)).rejects.toThrow(
    "vérifiés au moment d'enregistrer (liste des casiers illisible : réponse inattendue du serveur ; liste des zones de livraison illisible : Base occupée) : rien n'a été enregistré.",
  );
  answerWith({ '/clients': null, '/bottles': [], '/crates': [] });
  await expect(relireAvantEnregistrement(CLIENT, returnable)).rejects.toThrow(
    '(fiche du client illisible : réponse inattendue du serveur)',
  );
  answerWith({ '/clients': CLIENT, '/bottles': [{ id: 'B' }], '/crates': [], '/delivery_zones': [] });
  const fresh = await relireAvantEnregistrement(CLIENT, returnable);
  expect(fresh.bottles?.get('B')).toEqual({ id: 'B' });
});

test('what a customer owes is shown only from a whole answer', async () => {
  const { lireEncoursClient, libelleBordereauxEnCours } = await import('../outstanding');
  const answer = { merchandiseOutstanding: 5, packagingOutstanding: 0, slipCount: 2 };
  answerWith({ '/_operations/client-encours': answer });
  expect(await lireEncoursClient('C1')).toEqual({ ...answer, pendingBLCount: 0, freeInvoiceCount: 0 });
  expect(server.sent[0]?.body).toEqual({ clientId: 'C1' });
  for (const wrong of [{ ...answer, slipCount: '3' }, { ...answer, packagingOutstanding: null }, null]) {
    answerWith({ '/_operations/client-encours': wrong });
    await expect(lireEncoursClient('C1')).rejects.toThrow('Réponse du serveur illisible');
  }
  expect([-1, 0, 1, 2, 1_200].map((count) => libelleBordereauxEnCours(count).replace(/\s/g, ' '))).toEqual([
    ...['Aucun bordereau en cours', 'Aucun bordereau en cours', '1 bordereau en cours', '2 bordereaux en cours'],
    '1 200 bordereaux en cours',
  ]);
});

const amount = String;

test.each<[string, Partial<Client>, string[], string?]>([
  [
    'above the goods ceiling, without tax',
    { merchandiseCeiling: 100_000 },
    ['Plafond marchandise (NU) dépassé : encours 80000 + commande 21000 > plafond 100000.'],
    'Plafond dépassé',
  ],
  ['as much as the ceiling', { merchandiseCeiling: 101_000, packagingCeiling: 900, outstandingDeliveryLimit: 4 }, []],
  [
    'one slip too many',
    { outstandingDeliveryLimit: 3 },
    ['Limite de bordereaux en cours atteinte : 3 en cours, limite 3.'],
    'Limite atteinte',
  ],
  [
    'ceilings of 0',
    { merchandiseCeiling: 0, packagingCeiling: 0 },
    [expect.stringMatching(/^Plafond march/), expect.stringMatching(/^Plafond emb/)],
    '2 alertes',
  ],
])('ceilings: %s', (_, ceilings, messages, title) => {
  const outstanding = { merchandiseOutstanding: 80_000, packagingOutstanding: 0, slipCount: 3 };
  const amounts = { nu: 21_000, emballage: 900 };
  const warnings = depassementsPlafonds(outstanding, ceilings, amounts, amount);
  expect(warnings?.messages ?? []).toEqual(messages);
  expect(warnings ? titreDepassement(warnings) : undefined).toBe(title);
});
