import { beforeEach, describe, expect, test, vi } from 'vitest';
import { answers, asked, forgetReads, unreachable } from '../../tests/support/reads';
import { documentDansBordereau, numeroBordereau, verifierDansBordereau } from './documentsOnSlip';

vi.mock('../link/apiRequest', () => import('../../tests/support/reads'));
beforeEach(forgetReads);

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
