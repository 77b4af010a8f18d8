import { beforeEach, describe, expect, test, vi } from 'vitest';
import { answers, asked, forgetReads, unreachable } from '../../tests/support/reads';
import {
  caisseFermeeDepuis,
  caisseOuverteDepuis,
  decisionTransfertAppliquee,
  mouvementCaisseEnregistre,
  mouvementDeDocumentExiste,
  mouvementDocumentEnregistre,
  referencesCaisse,
  repereMouvementCaisse,
  repereTransfert,
  transfertEnregistre,
} from './earlierEntries';

vi.mock('../link/apiRequest', () => import('../../tests/support/reads'));
beforeEach(forgetReads);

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
  expect(results).toEqual([true, false, false, null, true, false, false, null, true, 'other', false]);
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

test('a cash box is unused only when the server says so in full', async () => {
  const references = { movements: false, transfers: false, receipts: true };
  const results = [];
  for (const answer of [references, { ...references, receipts: undefined }, null, unreachable]) {
    answers.set('/_operations/check-references', answer);
    results.push(await referencesCaisse('T1'));
  }
  expect(results).toEqual([references, null, null, null]);
});
