import { expect, test } from 'vitest';
import { contradictions } from '../../tests/support/books';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';
import type { Slip } from './slipBook';

async function start(username = 'admin') {
  const phone = createPhone();
  const business = businessOf(phone);
  const ask = await signIn(business, username);
  const run = (operation: string, body: object, headers?: Record<string, string>) =>
    ask('POST', `/_operations/settlement-${operation}`, body, headers);
  const slip = (id: string) => business.collection<Slip>('settlement_slips').get(id)!;
  const balances = (id: string) => [slip(id).nuBalance, slip(id).embBalance, slip(id).totalAmount];
  const stock = (name: string, id: string) => business.collection(name).get(id)?.stock;
  return { phone, business, ask, run, slip, balances, stock };
}

const pay = (slipId: string, amount: number, part = 'product', treasuryId = 'T1', fields: object = {}) => ({
  slipId,
  treasuryId,
  movementDescription: 'Paiement client',
  payment: {
    id: `PAY_new${slipId}_${part}`,
    type: 'payment',
    number: 'RG123456',
    amount,
    paymentType: part,
    ...fields,
  },
});

/** Several payments in one, as they are sent when a gap is settled with them. */
const payRounded = (slipId: string, ecart: number, amounts: Record<string, number>, fields: object = {}) => {
  const payments = Object.entries(amounts).map(([part, amount]) => pay(slipId, amount, part));
  return { slipId, treasuryId: 'T1', payments, ecart, ...fields };
};

const KEY = { 'x-zuvi-idempotency-key': 'key-of-sixteen-and-more' };

test('payments and refunds move the slip and the treasury by the same amount', async () => {
  const { business, run, balances } = await start();
  expect(await run('add-payment', pay('S01', 42_000, 'packaging'))).toMatchObject({ status: 200 });
  expect(balances('S01')).toEqual([83_000, 0, 83_000]);
  expect(
    business.collection('treasury_movements').query({ where: { documentId: 'PAY_newS01_packaging' } }),
  ).toMatchObject([
    { type: 'in', amount: 42_000, description: 'Paiement client', documentNumber: 'RG123456', balance: 150_000 },
  ]);
  // A closed mobile-money account takes and gives money too.
  await run('add-payment', pay('S10', 8_000, 'product', 'T6', { isRefund: true }));
  expect(balances('S10')).toEqual([0, 0, 0]);
  expect(business.collection('treasuries').get('T6')).toMatchObject({ balance: 632_000 });
  expect(contradictions(business)).toEqual([]);
});

test.each<[string, string, string, object, number, string]>([
  ['an unknown slip', 'admin', 'add-payment', pay('S0', 1), 404, 'Bordereau introuvable.'],
  ['an archived slip', 'admin', 'add-payment', pay('S15', 1), 409, 'Ce bordereau est archivé, fusionné ou annulé.'],
  [
    'a closed cash box',
    'admin',
    'add-payment',
    pay('S01', 1, 'product', 'T3'),
    409,
    'La caisse est fermée : rien n’a été enregistré.',
  ],
  [
    'a refund above the balance',
    'admin',
    'add-payment',
    pay('S10', 108_001, 'product', 'T1', { isRefund: true }),
    409,
    'Solde de caisse insuffisant.',
  ],
  [
    'a payment id of another slip',
    'admin',
    'add-payment',
    pay('S01', 1, 'product', 'T1', { id: 'PAY_S02_packaging' }),
    409,
    'UNIQUE constraint failed: payments.id',
  ],
  ['a viewer', 'lecteur', 'add-payment', pay('S01', 1), 403, 'Insufficient permissions'],
  [
    'a gap worked out from old balances',
    'admin',
    'pay-rounded',
    payRounded('S02', 100, { product: 59_950 }),
    409,
    'Le solde du bordereau a changé : rien n’a été enregistré.',
  ],
  [
    'a gap that is not small',
    'admin',
    'pay-rounded',
    payRounded('S02', 250, { product: 59_750 }),
    409,
    'L’arrondi n’est pas possible ici.',
  ],
  [
    'a gap in a currency with cents',
    'admin',
    'pay-rounded',
    { ...payRounded('S02', 50, { product: 59_950 }), treasuryId: 'T7' },
    409,
    'L’arrondi n’est pas possible ici.',
  ],
  [
    'a rest that is not small',
    'admin',
    'rounding-adjust',
    { slipId: 'S02', soldeReste: true, total: 60_000 },
    409,
    'L’arrondi n’est pas possible ici.',
  ],
  [
    'a removal without a motive',
    'admin',
    'remove-payment',
    { slipId: 'S22', paymentId: 'PAY_S22_product', motifCode: 'autre', motif: ' ' },
    400,
    'Motif du retrait obligatoire.',
  ],
  [
    'a removal after a closing',
    'admin',
    'remove-payment',
    { slipId: 'S09', paymentId: 'PAY_S09_product', motifCode: 'autre', motif: 'Erreur' },
    409,
    'La caisse a été clôturée depuis : retrait impossible.',
  ],
  [
    'a removal after a transfer',
    'admin',
    'remove-payment',
    { slipId: 'S01', paymentId: 'PAY_S01_product', motifCode: 'autre', motif: 'Erreur' },
    409,
    'Un transfert sortant a été effectué depuis : retrait impossible.',
  ],
  [
    'a manager on an archived slip',
    'chef',
    'remove-payment',
    { slipId: 'S15', paymentId: 'PAY_S15_product', motifCode: 'autre', motif: 'Erreur' },
    409,
    'Ce bordereau est archivé, fusionné ou annulé.',
  ],
  [
    'empties that left the stock again',
    'admin',
    'remove-credit-note',
    { slipId: 'S03', creditNoteId: 'AV_S03_3' },
    409,
    'Stock insuffisant.',
  ],
  [
    'an invoiced delivery note',
    'admin',
    'add-bl',
    { slipId: 'S01', deliveryNoteId: 'BL5' },
    409,
    'Ce BL est déjà facturé.',
  ],
  [
    'another customer’s delivery note',
    'admin',
    'add-bl',
    { slipId: 'S05', deliveryNoteId: 'BL1' },
    409,
    'Ce BL est déjà facturé.',
  ],
])('refuses %s, and records nothing', async (_, username, operation, body, status, error) => {
  const { business, run } = await start(username);
  const all = () =>
    ['settlement_slips', 'payments', 'treasury_movements', 'credit_notes', 'bottles'].map(business.records);
  const before = all();
  expect(await run(operation, body)).toEqual({ status, headers: {}, body: { error } });
  expect(all()).toEqual(before);
});

test('a payment settles its small gap: of the whole slip, or of the part that it pays', async () => {
  const { business, run, slip, balances } = await start();
  const whole = payRounded('S01', 60, { product: 82_960, packaging: 41_980 });
  const answer = { bordereau: 'BRD0001', arrondi: { nu: 40, emballage: 20 }, totalAmount: 0 };
  expect(await run('pay-rounded', whole, KEY)).toMatchObject({ body: { ...answer, idempotent: false } });
  expect(await run('pay-rounded', whole, KEY)).toMatchObject({ body: { ...answer, idempotent: true } });
  expect(slip('S01').documents.slice(-2)).toMatchObject([
    { id: 'PAY_newS01_round_nu', number: 'ARR', amount: 40, paymentType: 'product', isRounding: true },
    { id: 'PAY_newS01_round_emb', number: 'ARR', amount: 20, paymentType: 'packaging', isRounding: true },
  ]);
  expect(balances('S01')).toEqual([0, 0, 0]);

  const part = payRounded('S04', 40, { product: 279_960 }, { parPart: true });
  expect(await run('pay-rounded', part)).toMatchObject({
    body: { arrondi: { nu: 40, emballage: 0 }, totalAmount: 90_000 },
  });
  expect(balances('S04')).toEqual([0, 90_000, 90_000]);
  expect(await run('pay-rounded', payRounded('S02', -50, { product: 60_050 }))).toMatchObject({ status: 200 });
  expect(slip('S02').documents.at(-1)).toMatchObject({ number: 'ARR', amount: 50, isRefund: true });
  expect(contradictions(business)).toEqual([]);
});

test('a small rest is written off once, however often it is asked for', async () => {
  const { business, ask, run, balances, slip } = await start();
  const settle = () => run('rounding-adjust', { slipId: 'S07', soldeReste: true, total: 80.4 });
  expect(await settle()).toMatchObject({ body: { idempotent: false } });
  expect(balances('S07')).toEqual([0, 0, 0]);
  await ask('PATCH', '/settlement_slips/S07', { status: 'archived', archivedAt: '2027-01-04T08:00:00.000Z' });
  expect(await settle()).toMatchObject({ body: { idempotent: true } });

  const adjust = { slipId: 'S05', adjId: 'OFP_1_round', roundNu: 45.67, roundEmb: -10 };
  expect(await run('rounding-adjust', adjust)).toMatchObject({ body: { idempotent: false } });
  expect(await run('rounding-adjust', adjust)).toMatchObject({ body: { idempotent: true } });
  expect(balances('S05')).toEqual([12_300, 10, 12_310]);
  expect(slip('S07').documents).toHaveLength(3);
  expect(contradictions(business)).toEqual([]);
});

test.each([
  [3, ['PAY_S22_round_nu'], 100_040],
  // Older server computers leave the rounding behind.
  [1, [], 100_000],
])(
  'a removed payment leaves slip and treasury as if it had not been; its rounding too from level 2 on (%i)',
  async (level, arrondisRetires, nu) => {
    const { business, run, slip, balances } = await start();
    business.levers.abilities.soldeArrondi = level;
    const removal = { slipId: 'S22', paymentId: 'PAY_S22_product', motifCode: 'saisieDouble', motif: 'Deux fois' };
    expect(await run('remove-payment', removal)).toMatchObject({ body: { arrondisRetires } });
    expect(balances('S22')).toEqual([nu, 15_000, nu + 15_000]);
    expect(slip('S22').removedDocuments?.[0]).toMatchObject({ amount: 100_000, removedBy: 'Lova Kintana' });
    expect(business.collection('treasuries').get('T5')).toMatchObject({ balance: 3_350_000 });
    expect(business.collection('payments').get('PAY_S22_product')).toMatchObject({ deletedAt: expect.any(String) });
    expect(contradictions(business)).toEqual([]);
  },
);

test('returned goods and empties lower the slip and enter the stock, once', async () => {
  const { business, run, balances, stock } = await start();
  const bottles = { type: 'packaging', bottleId: 'B1', quantity: 5, unitPrice: 700, totalPrice: 3_500 };
  const goods = { type: 'product', productId: 'P1', quantity: 5, unitPrice: 1_000, totalPrice: 5_000, vatRate: 20 };
  const note = { id: 'CN_1_prod', type: 'creditNote', creditNoteType: 'product', number: 'CN000001' };
  const lines = [
    goods,
    { ...bottles, skipStockAdjust: true },
    { ...bottles, bottleId: undefined, crateId: 'K1', quantity: 1 },
  ];
  const body = { slipId: 'S23', creditNote: { ...note, lines }, warehouseId: '4' };

  expect(await run('add-credit-note', body)).toMatchObject({ body: { alreadyPresent: false } });
  expect(await run('add-credit-note', body)).toMatchObject({ body: { alreadyPresent: true, number: 'CN000001' } });
  expect(balances('S23')).toEqual([16_800, 6_300, 23_100]);
  expect(business.collection('products').get('P1')).toMatchObject({ actualStock: 645 });
  expect([stock('bottles', 'B1'), stock('crates', 'K1')]).toEqual([480, 36]);
  expect(business.collection('warehouse_stock').get('4-K1')).toMatchObject({ quantity: 1 });

  await run('remove-credit-note', { slipId: 'S23', creditNoteId: 'CN_1_prod' });
  expect(balances('S23')).toEqual([22_800, 13_300, 36_100]);
  expect(stock('crates', 'K1')).toBe(35);
  expect(contradictions(business)).toEqual([]);
});

test('a delivery note becomes an invoice of the slip', async () => {
  const { business, run, balances } = await start();
  expect(await run('add-bl', { slipId: 'S02', deliveryNoteId: 'BL1' })).toMatchObject({ status: 200 });
  expect(balances('S02')).toEqual([88_800, 8_000, 96_800]);
  const note = business.collection('delivery_notes').get('BL1')!;
  expect(note).toMatchObject({ status: 'invoiced' });
  expect(business.collection('invoices').get(String(note.invoiceId))).toMatchObject({ settlementSlipId: 'S02' });
});

test('who may not archive, dispute or put off a slip cannot write it either', async () => {
  const { ask } = await start('recouvre');
  const patch = (body: object) => ask('PATCH', '/settlement_slips/S01', body);
  expect(await patch({ status: 'archived', archivedAt: '2027-01-04' })).toMatchObject({ status: 403 });
  expect(await patch({ rescheduledRecoveryDate: '2027-01-09' })).toMatchObject({ status: 200 });
});

test('a small remainder enters its treasury, unless a closing has counted it', async () => {
  const { business, ask } = await start();
  const run = (name: string, body: object) => ask('POST', `/_operations/offline-rounding-remainder${name}`, body);
  const remainder = (id: string, treasuryId: string) => {
    const rapprochement = { sessions: [], le: '2027-01-03T10:00:00.000Z', caisseId: treasuryId };
    return { id, treasuryId, amount: 40, encaissementId: id, rapprochement };
  };
  const [free, counted] = [remainder('ARR-1', 'T2'), remainder('ARR-2', 'T3')];
  expect((await run('-check', { restes: [free, counted] })).body).toMatchObject({
    restes: [
      { id: 'ARR-1', etat: 'libre' },
      { id: 'ARR-2', etat: 'compte', caisse: 'Caisse PDV Tsarafandry' },
    ],
  });
  expect(await run('', free)).toMatchObject({ body: { treasuryId: 'T2' } });
  expect(await run('', free)).toMatchObject({ body: { error: 'UNIQUE constraint failed: treasury_movements.id' } });
  expect(await run('', counted)).toMatchObject({ status: 409, body: { code: 'RESTE_COMPTE_A_LA_CLOTURE' } });

  // What is in its treasury was not counted beside it, and the receipt's payments tell the time, not the phone.
  const close = { treasuryId: 'T2', actualBalance: 0 };
  await ask('POST', '/_operations/treasury-close', close);
  await ask('POST', '/_operations/settlement-add-payment', {
    ...pay('S01', 500, 'product', 'T1'),
    payment: { id: 'OFP_1-a_product', amount: 500 },
  });
  const late = { ...free, id: 'ARR-3', rapprochement: { ...free.rapprochement, sessions: ['OFP_1-a'] } };
  expect((await run('-check', { restes: [free, { ...free, id: 'ARR-4' }, late] })).body).toMatchObject({
    restes: [{ etat: 'libre' }, { etat: 'compte' }, { etat: 'libre' }],
  });
  expect(await run('-classify', counted)).toMatchObject({
    body: { caisse: 'Caisse PDV Tsarafandry', journalId: 'CLA-ARR-2' },
  });
  expect(contradictions(business)).toEqual([]);
});
