import { expect, test } from 'vitest';
import { codesNonExpires, parsePresenceState } from './reading';

const ARRIVAL = Date.UTC(2027, 0, 4, 8, 0, 0);
const answer = (others: object) => ({ ok: true, version: 7, maintenant: '2027-01-04T07:58:30.000Z', ...others });
const code = (others: object = {}) => ({
  id: 'c1',
  objet: 'Valider le transfert',
  expiresAt: '2027-01-04T08:00:00.000Z',
  essaisRestants: 3,
  ...others,
});
const readCodes = (...codes: unknown[]) => parsePresenceState(answer({ codes }), ARRIVAL)?.codes;

test('times follow the phone’s clock, which is 90 s ahead here', () => {
  const series = { id: 's1', jusqua: '2027-01-04T09:00:00.000Z', jusquaHeure: '12:00', max: 'midi', maxHeure: '12:00' };
  const parsed = parsePresenceState(answer({ codes: [code()], series: [series] }), ARRIVAL);
  expect(parsed).toMatchObject({
    version: 7,
    codes: [{ expiresAt: '2027-01-04T08:01:30.000Z', emisAt: '', poste: { serveur: false, nom: '' } }],
    series: [{ jusqua: '2027-01-04T09:01:30.000Z', max: 'midi', maxHeure: '12:00', n: 0 }],
  });
  expect(parsed?.series[0]?.jusquaHeure).toMatch(/^\d\d:01$/);
  expect(codesNonExpires(parsed!.codes, Date.UTC(2027, 0, 4, 8, 1, 29))).toHaveLength(1);
  expect(codesNonExpires(parsed!.codes, Date.UTC(2027, 0, 4, 8, 1, 30))).toHaveLength(0);

  const withoutClock = parsePresenceState({ ok: true, codes: [code()] }, ARRIVAL);
  expect(withoutClock).toMatchObject({ version: 0, codes: [{ expiresAt: '2027-01-04T08:00:00.000Z' }], series: [] });
});

test('entries that cannot be used are left out, the others are put right', () => {
  expect(
    readCodes(
      null,
      'c1',
      code({ id: '' }),
      code({ expiresAt: 1_799_049_600_000 }),
      code({ essaisRestants: undefined }),
    ),
  ).toEqual([]);
  const poste = { serveur: 1, nom: 'Poste 2' };
  const read = readCodes(code({ essaisRestants: -2, montant: 0, poste }), code({ essaisRestants: 2.7, montant: 1.5 }));
  expect(read).toMatchObject([
    { essaisRestants: 0, poste: { serveur: false, nom: 'Poste 2' } },
    { essaisRestants: 2, montant: 1.5 },
  ]);
  expect(read?.[0]).not.toHaveProperty('montant');
  for (const other of [null, 'non', { ...answer({}), ok: 'true' }])
    expect(parsePresenceState(other, ARRIVAL)).toBeNull();
});
