import { expect, test } from 'vitest';
import { hasRight, ROLE_PERMISSIONS } from './rights';

test('each role holds its default rights, and nothing else', () => {
  const sizes = Object.fromEntries([...ROLE_PERMISSIONS].map(([role, rights]) => [role, rights.length]));
  expect(sizes).toEqual({
    admin: 1,
    manager: 1,
    cashier: 38,
    viewer: 24,
    magasinier_emballage: 11,
    magasinier_marchandise: 12,
    responsable_pdv: 57,
    recouvreur: 18,
  });
});

test.each<[role: string, modules: unknown, granted: string[], refused: string[]]>([
  ['admin', ['clients:view'], ['treasury:open', 'deliveries:line_pricing_category'], []],
  [' admin ', null, ['settings:database'], []],
  [
    'manager',
    null,
    ['treasury:transfer', 'settings:company'],
    ['employees:delete', 'nav:compta', 'settings:users', 'settings:database_copy', 'deliveries:line_pricing_category'],
  ],
  ['manager', [], ['treasury:transfer'], ['employees:delete']],
  ['manager', ['nav:compta'], ['nav:compta'], ['treasury:open']],
  ['cashier', ['*'], ['settings:users'], ['deliveries:line_pricing_category']],
  ['cashier', ['*', 'deliveries:line_pricing_category'], ['deliveries:line_pricing_category'], []],
  ['viewer', null, ['settlements:print'], ['settlements:payment']],
  ['viewer', '*', ['settlements:print'], ['settlements:payment']],
  ['recouvreur', null, ['nav:clients', 'settlements:refund'], ['nav:products', 'Nav:clients']],
  ['constructor', null, [], ['length', 'nav:clients']],
  ['autre', ['nav:clients'], ['nav:clients'], ['nav:products']],
  ['', ['*'], [], ['nav:clients']],
])('a user of role "%s" with the list %j', (role, modules, granted, refused) => {
  const allowed = (right: string) => hasRight({ role, modules: modules as string[] | null }, right);
  expect(granted.filter((right) => !allowed(right))).toEqual([]);
  expect(refused.filter(allowed)).toEqual([]);
});
