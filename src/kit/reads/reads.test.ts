import { beforeEach, describe, expect, test, vi } from 'vitest';
import { consigneRechercheBons, consigneTotauxMouvements } from './consigneSuite';
import { derniereLecture } from './derniereLecture';
import { type DatedRow, lirePageParDate } from './pagesParDate';
import { type CollectionQuery, readCompany, readHealth } from './reads';

const apiRequest = vi.fn();
vi.mock('../../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));
beforeEach(() => void apiRequest.mockReset());

test('only the last read started is the latest', () => {
  const token = derniereLecture();
  expect([token.demarrer(), token.demarrer()]).toEqual([1, 2]);
  expect([token.estLaDerniere(1), token.estLaDerniere(2)]).toEqual([false, true]);
});

test('settings that were never entered are told apart from settings that cannot be read', async () => {
  apiRequest.mockResolvedValueOnce(null).mockRejectedValueOnce(new Error('Lien coupé')).mockResolvedValueOnce('<html>');
  expect([await readCompany(), await readCompany(), await readCompany()]).toEqual([{}, null, null]);
  // A server computer always has something to say of itself.
  apiRequest.mockResolvedValueOnce(null);
  expect(await readHealth()).toBeNull();
});

describe('paging by date', () => {
  const row = (id: number, date: string | null) => ({ id, date });

  /** A server that gives rows of equal date in another order at each call. */
  function serve(rows: DatedRow[]) {
    let turn = 0;
    apiRequest.mockImplementation(async (_path: string, { body }: { body: CollectionQuery }) => {
      const { $lte, $gte } = (body.where?.date ?? {}) as { $lte?: string; $gte?: string };
      const direction = turn++ % 2 ? 1 : -1;
      return rows
        .filter(({ date }) => (!$lte || (date && date <= $lte)) && (!$gte || (date && date >= $gte)))
        .sort((a, b) => (b.date ?? '').localeCompare(a.date ?? '') || direction * (Number(a.id) - Number(b.id)))
        .slice(body.offset ?? 0, (body.offset ?? 0) + body.limit!);
    });
  }

  test('shows each row once, however many share a date', async () => {
    const rows = Array.from({ length: 47 }, (_, id) => row(id, `2027-01-${10 + Math.floor(id / 9)}`));
    serve(rows);
    const deja: DatedRow[] = [];
    for (let end = false; !end; ) {
      const page = await lirePageParDate({ table: 'orders', deja, taille: 5 });
      if (!page.fin) expect(page.nouveaux.length).toBeGreaterThanOrEqual(5);
      deja.push(...page.nouveaux);
      end = page.fin;
    }
    expect(deja.map(({ id }) => Number(id)).sort((a, b) => a - b)).toEqual(rows.map(({ id }) => id));
  });

  test.each([
    ['first page', [], { status: 'invoiced' }, { where: { status: 'invoiced' }, limit: 30 }],
    [
      'the conditions of the page stay',
      [row(1, '2027-01-09'), row(2, '2027-01-08'), row(3, '2027-01-08')],
      { status: 'invoiced', date: { $gte: '2027-01-01' } },
      { where: { status: 'invoiced', date: { $gte: '2027-01-01', $lte: '2027-01-08' } }, limit: 32 },
    ],
    [
      'an earlier end stays',
      [row(1, '2027-01-09')],
      { date: { $lte: '2027-01-05' } },
      { where: { date: { $lte: '2027-01-05' } }, limit: 31 },
    ],
    ['a last row without date', [row(1, '2027-01-09'), row(2, null)], {}, { where: {}, limit: 30, offset: 2 }],
  ])('asks for the right rows: %s', async (_case, deja, where, request) => {
    apiRequest.mockResolvedValue([]);
    await lirePageParDate({ table: 'delivery_notes', where, deja, taille: 30 });
    expect(apiRequest).toHaveBeenCalledWith('/delivery_notes/query', {
      method: 'POST',
      body: { orderBy: '-date', ...request },
    });
  });

  test('an answer that is no list is a failure, not the end of the list', async () => {
    apiRequest.mockResolvedValue({ error: 'x' });
    await expect(lirePageParDate({ table: 'orders', deja: [], taille: 5 })).rejects.toThrow(
      'Réponse du serveur illisible',
    );
  });
});

test('the hints name the button that leads further back', () => {
  expect(consigneTotauxMouvements({ retenus: 45, lus: 1234, affiches: 30 })).toBe(
    'Totaux des 45 mouvements retenus, parmi les 1\u202f234 plus récents déjà lus. Pour remonter plus loin : « Afficher … de plus », puis « Charger plus ».',
  );
  expect(consigneRechercheBons({ retenus: 30, lus: 50, affiches: 30 })).toBe(
    'La recherche porte sur les 50 bons déjà lus. Pour remonter plus loin : « Charger plus ».',
  );
});
