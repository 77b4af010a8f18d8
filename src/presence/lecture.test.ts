import { expect, test } from 'vitest';
import { codesNonExpires, parsePresenceState } from './lecture';

const ARRIVEE = Date.UTC(2027, 0, 4, 8, 0, 0);
const reponse = (autres: object) => ({ ok: true, version: 7, maintenant: '2027-01-04T07:58:30.000Z', ...autres });
const code = (autres: object = {}) => ({
  id: 'c1',
  objet: 'Valider le transfert',
  expiresAt: '2027-01-04T08:00:00.000Z',
  essaisRestants: 3,
  ...autres,
});
const lireCodes = (...codes: unknown[]) => parsePresenceState(reponse({ codes }), ARRIVEE)?.codes;

test('times follow the phone’s clock, which is 90 s ahead here', () => {
  const serie = { id: 's1', jusqua: '2027-01-04T09:00:00.000Z', jusquaHeure: '12:00', max: 'midi', maxHeure: '12:00' };
  const lu = parsePresenceState(reponse({ codes: [code()], series: [serie] }), ARRIVEE);
  expect(lu).toMatchObject({
    version: 7,
    codes: [{ expiresAt: '2027-01-04T08:01:30.000Z', emisAt: '', poste: { serveur: false, nom: '' } }],
    series: [{ jusqua: '2027-01-04T09:01:30.000Z', max: 'midi', maxHeure: '12:00', n: 0 }],
  });
  expect(lu?.series[0]?.jusquaHeure).toMatch(/^\d\d:01$/);
  expect(codesNonExpires(lu!.codes, Date.UTC(2027, 0, 4, 8, 1, 29))).toHaveLength(1);
  expect(codesNonExpires(lu!.codes, Date.UTC(2027, 0, 4, 8, 1, 30))).toHaveLength(0);

  const sansHorloge = parsePresenceState({ ok: true, codes: [code()] }, ARRIVEE);
  expect(sansHorloge).toMatchObject({ version: 0, codes: [{ expiresAt: '2027-01-04T08:00:00.000Z' }], series: [] });
});

test('entries that cannot be used are left out, the others are put right', () => {
  expect(
    lireCodes(
      null,
      'c1',
      code({ id: '' }),
      code({ expiresAt: 1_799_049_600_000 }),
      code({ essaisRestants: undefined }),
    ),
  ).toEqual([]);
  const poste = { serveur: 1, nom: 'Poste 2' };
  const lus = lireCodes(code({ essaisRestants: -2, montant: 0, poste }), code({ essaisRestants: 2.7, montant: 1.5 }));
  expect(lus).toMatchObject([
    { essaisRestants: 0, poste: { serveur: false, nom: 'Poste 2' } },
    { essaisRestants: 2, montant: 1.5 },
  ]);
  expect(lus?.[0]).not.toHaveProperty('montant');
  for (const autre of [null, 'non', { ...reponse({}), ok: 'true' }])
    expect(parsePresenceState(autre, ARRIVEE)).toBeNull();
});
