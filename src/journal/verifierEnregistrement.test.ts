import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ErreurApi } from '../link/errors';
import {
  caisseFermeeDepuis,
  caisseOuverteDepuis,
  decisionTransfertAppliquee,
  documentDansBordereau,
  documentPresent,
  lireDocumentFournisseur,
  mouvementCaisseEnregistre,
  mouvementDeDocumentExiste,
  mouvementDocumentEnregistre,
  numeroBordereau,
  paiementCorrespond,
  paiementsDeSession,
  referencesCaisse,
  repereMouvementCaisse,
  repereTransfert,
  transfertEnregistre,
  verdictRapprochement,
  verifierDansBordereau,
  verifierDocument,
  verifierPaiementFournisseur,
} from './verifierEnregistrement';

/** What the server computer answers to each path; a path that is not here answers 404. */
const answers = new Map<string, unknown>();
const asked: [string, unknown][] = [];
const unreachable = new ErreurApi(0, 'Connexion relay fermée');

vi.mock('../link/apiRequest', () => ({
  async apiRequest(path: string, options?: { body?: unknown }) {
    asked.push([path, options?.body]);
    if (!answers.has(path)) throw new ErreurApi(404, 'Introuvable');
    const answer = answers.get(path);
    if (answer instanceof Error) throw answer;
    return answer;
  },
}));

beforeEach(() => {
  answers.clear();
  asked.length = 0;
});

const record = { id: 'x', deletedAt: null };

test.each([
  ['a live record', record, true],
  ['a deleted one', { id: 'x', deletedAt: '2027-01-04T08:00:00.000Z' }, false],
  ['an empty answer', null, false],
  ['something else than a record', [record], null],
  ['no answer', unreachable, null],
  ['a server failure', new ErreurApi(500, 'Erreur'), null],
])('a record counts as recorded, absent or unknown: %s', async (_, answer, result) => {
  answers.set('/payments/a%2Fb', answer);
  expect(await documentPresent('payments', 'a/b')).toBe(result);
  expect(await verifierDocument('payments', 'a/b', 'Trouvé')).toEqual(result && { message: 'Trouvé' });
  expect(await documentPresent('payments', 'none')).toBe(false);
});

test('states of a cash box and of a transfer tell what became of a decision', async () => {
  const opened = '2027-01-04T08:00:00.000Z';
  answers.set('/treasuries/open', { isOpen: 1, openedAt: opened, closedAt: null });
  answers.set('/treasuries/closed', { isOpen: 0, openedAt: opened, closedAt: opened });
  answers.set('/treasury_transfers/t', { status: 'cancelled' });
  const results = await Promise.all([
    caisseOuverteDepuis('open', null),
    caisseOuverteDepuis('open', opened),
    caisseOuverteDepuis('closed'),
    caisseOuverteDepuis('none'),
    caisseFermeeDepuis('closed'),
    caisseFermeeDepuis('closed', opened),
    caisseFermeeDepuis('open'),
    caisseFermeeDepuis('none'),
    decisionTransfertAppliquee('t', 'cancel'),
    decisionTransfertAppliquee('t', 'validate'),
    decisionTransfertAppliquee('none', 'reject'),
  ]);
  expect(results).toEqual([true, false, false, null, true, false, false, null, true, false, false]);
});

describe('counting', () => {
  test.each([
    ['3', true],
    [2, false],
    [1, null],
    [2.5, null],
    [-1, null],
    [null, null],
    ['', null],
  ])('after a snapshot of 2, a count of %j gives %j', async (count, result) => {
    answers.set('/treasury_movements/count', { count });
    const options = { description: 'Fond', repere: { n: 2 } };
    expect(await mouvementCaisseEnregistre('T1', 'in', 500, options)).toBe(result);
  });

  test('without a snapshot, or without an answer, proves nothing', async () => {
    answers.set('/treasury_movements/count', { count: 0 });
    expect(await repereMouvementCaisse('T1', 'in', 500)).toEqual({ n: 0 });
    for (const snapshot of [undefined, null, {}, { n: '2' }, { n: -1 }]) {
      expect(await mouvementDocumentEnregistre('D1', 'in', 500, snapshot)).toBeNull();
    }
    answers.set('/treasury_movements/count', unreachable);
    expect(await repereMouvementCaisse('T1', 'in', 500)).toBeNull();
  });

  test('asks for the same transfers before and after the send', async () => {
    answers.set('/treasury_transfers/count', { count: 1 });
    await repereTransfert('A', 'B', 500, ' Fond ');
    await transfertEnregistre('A', 'B', 500, { description: 'Fond', repere: { n: 1 } });
    await repereTransfert('A', 'B', 500, '  ');
    const where = { fromTreasuryId: 'A', toTreasuryId: 'B', amount: 500 };
    const withText = { where: { ...where, description: 'Fond' } };
    expect(asked.map(([, body]) => body)).toEqual([withText, withText, { where }]);
  });
});

test('a movement of a document exists when the server lists one', async () => {
  const results = [];
  for (const answer of [[{}], [], unreachable]) {
    answers.set('/treasury_movements/query', answer);
    results.push(await mouvementDeDocumentExiste('D1'));
  }
  expect(results).toEqual([true, false, null]);
});

describe('a document in a slip', () => {
  const slip = (number: string, mergedIntoId?: string, documents: unknown = []) => ({
    number,
    status: mergedIntoId ? 'merged' : 'validated',
    mergedIntoId,
    documents,
  });

  test('is found where the slip was merged to', async () => {
    answers.set('/settlement_slips/A', slip('BRD-A', 'B', [{ id: 'CN_1' }]));
    answers.set('/settlement_slips/B', slip('BRD-B', 'C'));
    answers.set('/settlement_slips/C', slip('', undefined, '[{"id":2}]'));
    expect(await documentDansBordereau('A', 'CN_1')).toEqual({ numero: '', fusionne: true });
    expect(await documentDansBordereau('C', '2')).toEqual({ numero: '', fusionne: false });
    expect(await documentDansBordereau('A', 'CN_2')).toBe(false);
    expect(await verifierDansBordereau('A', 'CN_1', 'Ce retour')).toEqual({
      message:
        'Ce retour était déjà enregistré (il est dans le bordereau fusionné du bureau) : l’envoi précédent avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté.',
    });
    answers.set('/settlement_slips/C', unreachable);
    expect(await documentDansBordereau('A', 'CN_1')).toBeNull();
    answers.delete('/settlement_slips/C');
    expect(await documentDansBordereau('A', 'CN_1')).toEqual({ numero: 'BRD-B', fusionne: true });
    expect(await documentDansBordereau('none', 'CN_1')).toBe(false);
    expect(await Promise.all(['A', 'none'].map(numeroBordereau))).toEqual(['BRD-A', 'none']);
  });

  test('is looked for in five slips at the most', async () => {
    for (let i = 1; i <= 6; i++) {
      answers.set(`/settlement_slips/${i}`, slip(`BRD-${i}`, String((i % 6) + 1), i === 6 ? [{ id: 'CN_1' }] : []));
    }
    expect(await documentDansBordereau('1', 'CN_1')).toBe(false);
    expect(asked).toHaveLength(5);
  });
});

test.each([
  [{ nuAmount: 500 }, ['product'], 'enregistree'],
  [{ nuAmount: 500, embAmount: 100 }, ['product'], 'partielle'],
  [{ nuAmount: 500, embAmount: 100 }, [], 'absente'],
  [{}, ['product'], 'absente'],
  [{ nuAmount: 500, isRounding: true, roundEmb: -3 }, ['product', 'round'], 'enregistree'],
  [{ nuAmount: 500, isRounding: true, roundNu: 0 }, ['product'], 'enregistree'],
  [{ nuAmount: 500, embAmount: 100 }, ['product', 'unreachable'], 'inconnue'],
] as const)('the reconciliation %j of which %j is there', async (amounts, there, verdict) => {
  const has = (part: string) => (there as readonly string[]).includes(part);
  if (has('product')) answers.set('/payments/S-1_product', record);
  if (has('unreachable')) answers.set('/payments/S-1_packaging', unreachable);
  answers.set('/settlement_slips/A', { documents: has('round') ? [{ id: 'S-1_round_emb' }] : [] });
  const attempt = { sessionId: 'S-1', slipId: 'A', nuAmount: 0, embAmount: 0, ...amounts };
  expect(await verdictRapprochement(attempt)).toEqual({
    verdict,
    nuEnregistre: has('product') && attempt.nuAmount > 0,
    embEnregistre: false,
    arrondiEnregistre: has('round'),
    incertain: has('unreachable'),
  });
});

test('the payments of a reconciliation are found by their ids', async () => {
  const kept = { id: 'OFP_1-a_product', amount: 500.004, settlementSlipId: 'A', treasuryId: 'T1' };
  answers.set('/payments/query', [
    kept,
    { id: 'OFP_1-b_packaging', amount: '20' },
    { ...kept, deletedAt: '2027-01-04' },
    { ...kept, amount: 0.004 },
    { ...kept, id: 'OFP_1-a_round' },
    { ...kept, id: 'OFP_10-a_product' },
  ]);
  expect(await paiementsDeSession('OFP_1')).toEqual([
    { id: kept.id, sessionId: 'OFP_1-a', part: 'product', montant: 500, slipId: 'A', treasuryId: 'T1' },
    { id: 'OFP_1-b_packaging', sessionId: 'OFP_1-b', part: 'packaging', montant: 20, slipId: '' },
  ]);
  answers.set('/payments/query', {});
  expect(await paiementsDeSession('OFP_1')).toBeNull();
});

describe('a supplier payment', () => {
  const goods = { type: 'payment', amount: 50_000, paymentType: 'product', treasuryId: 'T1' };
  const packaging = { ...goods, amount: 2_000, paymentType: 'packaging' };
  const deleted = { deletedAt: '2027-01-04T08:00:00.000Z' };
  const found = (names: string, missing = '') =>
    `Le paiement ${names} envoyé plus tôt était déjà enregistré : l’envoi avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté ni débité une 2e fois.${missing} Regardez le bordereau, puis saisissez un nouveau paiement s’il en manque un.`;

  test.each([
    [
      'both there',
      goods,
      packaging,
      { supprime: false, message: found('NU de 50\u202f000 Ar et Emballage de 2\u202f000 Ar') },
    ],
    [
      'one missing',
      goods,
      undefined,
      {
        supprime: false,
        message: found('NU de 50\u202f000 Ar', ' Le paiement Emballage de ce même envoi n’est PAS enregistré.'),
      },
    ],
    [
      'one unreadable',
      unreachable,
      packaging,
      {
        supprime: false,
        message: found(
          'Emballage de 2\u202f000 Ar',
          ' Le paiement NU n’a pas pu être vérifié : regardez le bordereau.',
        ),
      },
    ],
    ['none readable', undefined, unreachable, null],
    [
      'deleted',
      { ...goods, ...deleted },
      undefined,
      {
        supprime: true,
        message:
          'Le paiement NU de 50\u202f000 Ar envoyé plus tôt a été supprimé au bureau : il n’est plus enregistré. Saisissez-le de nouveau si besoin.',
      },
    ],
    ['never received', undefined, undefined, false],
  ])('of two parts: %s', async (_, n, e, result) => {
    if (n) answers.set('/supplier_documents/SPAY1N', n);
    if (e) answers.set('/supplier_documents/SPAY1E', e);
    expect(await verifierPaiementFournisseur('1', 'NE')).toEqual(result);
  });

  test('is the expected one only with the same amount, part and cash box', async () => {
    const expected = { amount: 50_000, type: 'product', treasuryId: 'T1' };
    const matches = (document: unknown) => paiementCorrespond(document, expected);
    expect([goods, { amount: 50_000.004 }].map(matches)).toEqual([true, true]);
    const others = [null, [goods], packaging, { ...goods, amount: 50_001 }, { ...goods, type: 'invoice' }];
    expect([...others, { ...goods, treasuryId: 'T2' }, { ...goods, amount: null }].some(matches)).toBe(false);

    answers.set('/supplier_documents/1', null);
    expect(await lireDocumentFournisseur('1')).toEqual({ etat: 'inconnu' });
    expect(await lireDocumentFournisseur('2')).toEqual({ etat: 'absent' });
  });
});

test('a cash box is unused only when the server says so in full', async () => {
  const references = { movements: false, transfers: false, receipts: true };
  const results = [];
  for (const answer of [references, { ...references, receipts: undefined }, null, unreachable]) {
    answers.set('/_operations/check-references', answer);
    results.push(await referencesCaisse('T1'));
  }
  expect(results).toEqual([references, null, null, null]);
});
