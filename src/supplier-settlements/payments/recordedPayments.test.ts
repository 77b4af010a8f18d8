import { beforeEach, describe, expect, test, vi } from 'vitest';
import { answers, forgetReads, unreachable } from '../../../tests/support/reads';
import {
  lireDocumentFournisseur,
  paiementCorrespond,
  readHeldPayments,
  verifierPaiementFournisseur,
} from './recordedPayments';

vi.mock('../../link/apiRequest', () => import('../../../tests/support/reads'));
beforeEach(forgetReads);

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
      { supprime: false, message: found('NU de 50\u202f000\u00a0Ar et Emballage de 2\u202f000\u00a0Ar') },
    ],
    [
      'one missing',
      goods,
      undefined,
      {
        supprime: false,
        message: found('NU de 50\u202f000\u00a0Ar', ' Le paiement Emballage de ce même envoi n’est PAS enregistré.'),
      },
    ],
    [
      'one unreadable',
      unreachable,
      packaging,
      {
        supprime: false,
        message: found(
          'Emballage de 2\u202f000\u00a0Ar',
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
          'Le paiement NU de 50\u202f000\u00a0Ar envoyé plus tôt a été supprimé au bureau : il n’est plus enregistré. Saisissez-le de nouveau si besoin.',
      },
    ],
    ['never received', undefined, undefined, false],
  ])('of two parts: %s', async (_, n, e, result) => {
    if (n) answers.set('/supplier_documents/SPAY1N', n);
    if (e) answers.set('/supplier_documents/SPAY1E', e);
    expect(await verifierPaiementFournisseur(await readHeldPayments('1'), ['product', 'packaging'])).toEqual(result);
  });

  test('is the expected one only with the same amount, part and cash box', async () => {
    const expected = { amount: 50_000, type: 'product', treasuryId: 'T1' };
    const matches = (document: unknown) => paiementCorrespond(document, expected);
    expect([goods, { amount: 50_000.004, type: '' }].map(matches)).toEqual([true, true]);
    const others = [null, [goods], packaging, { ...goods, amount: 50_001 }, { ...goods, type: 'invoice' }];
    expect([...others, { ...goods, treasuryId: 'T2' }, { ...goods, amount: null }].some(matches)).toBe(false);

    answers.set('/supplier_documents/1', null);
    expect(await lireDocumentFournisseur('1')).toEqual({ etat: 'inconnu' });
    expect(await lireDocumentFournisseur('2')).toEqual({ etat: 'absent' });
  });
});
