import { expect, test } from 'vitest';
import { hasRight } from '../../shell/rights';
import { CATALOGUE_DROITS_PROFIL, evaluateRights } from './profileRights';

const rightsOf = (role: string, modules: string[] | null = null) =>
  evaluateRights(role === 'admin', (right) => hasRight({ role, modules }, right));

test('every right of the catalogue stands in one group, under a name of its own there', () => {
  const keys = CATALOGUE_DROITS_PROFIL.flatMap(({ permissions }) => permissions.map(({ key }) => key));
  expect([keys.length, new Set(keys).size]).toEqual([159, 159]);
  for (const { permissions } of CATALOGUE_DROITS_PROFIL) {
    expect(new Set(permissions.map(({ label }) => label)).size).toBe(permissions.length);
  }
});

test.each([
  ['admin', null, 159, '17 11 10 7 10 20 10 10 15 21 2 12 3 3 8'],
  ['manager', null, 147, '16 11 10 7 9 20 10 8 14 18 2 12 3 3 4'],
  ['cashier', null, 38, '8 3 4 0 2 10 6 3 1 0 1 0 0 0 0'],
  ['viewer', null, 24, '8 3 2 0 2 2 3 2 1 0 1 0 0 0 0'],
  ['magasinier_emballage', null, 11, '3 2 0 0 2 2 0 0 0 1 1 0 0 0 0'],
  ['magasinier_marchandise', null, 12, '3 2 0 0 3 2 0 0 0 1 1 0 0 0 0'],
  ['responsable_pdv', null, 57, '8 3 2 0 5 9 7 6 14 1 1 0 0 1 0'],
  ['recouvreur', null, 18, '4 0 2 0 0 6 6 0 0 0 0 0 0 0 0'],
  ['cashier', ['*'], 158, '17 11 10 7 9 20 10 10 15 21 2 12 3 3 8'],
  ['cashier', ['autre:droit'], 0, '0 0 0 0 0 0 0 0 0 0 0 0 0 0 0'],
])('a %s with the own list %j holds %i rights', (role, modules, granted, byGroup) => {
  const rights = rightsOf(role, modules);
  expect([rights.granted, rights.total]).toEqual([granted, 159]);
  expect(rights.groups.map((group) => group.granted.length).join(' ')).toBe(byGroup);
});
