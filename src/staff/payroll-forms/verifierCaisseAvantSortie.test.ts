import { expect, test } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { installPlatform } from '../../link/platform';
import type { Treasury } from '../../treasury/treasuryRecord';
import { verifierCaisseAvantSortie } from './verifierCaisseAvantSortie';

const phone = createPhone();
installPlatform(phone.platform);

const user = { id: 'U1', role: 'cashier' };
const box = (fields: Partial<Treasury> = {}) => ({
  status: 'found' as const,
  doc: { id: 'T1', name: 'Comptoir', balance: 10_000, isOpen: 1, ...fields },
});
const look = (read: () => Promise<ReturnType<typeof box>>, amount = 10_000, by?: typeof user) =>
  verifierCaisseAvantSortie(read, amount, (name, balance) => `${name}: ${balance}`, by);

const NOT_ASSIGNED = "Accès refusé : vous n'êtes pas affecté à cette caisse";
const others = { assignedUserIds: ['U2'] };

test.each<[string, string | null, Partial<Treasury>, number?, Partial<typeof user>?]>([
  ['enough', null, {}],
  ['too little', 'Comptoir: 10000', {}, 10_000.01],
  ['no balance', 'Comptoir: 0', { balance: undefined }, 1],
  ['closed, and too little', 'Caisse fermée', { isOpen: false }, 20_000],
  ['for nobody in particular', null, {}, 1, {}],
  ['for others, and closed', NOT_ASSIGNED, { ...others, isOpen: false }, 1, {}],
  ['for nobody', NOT_ASSIGNED, { assignedUserIds: null }, 1, {}],
  ['for him, as text', null, { assignedUserIds: '["U1"]' }, 1, {}],
  ['for others, to an administrator', null, others, 1, { role: 'admin' }],
  ['for others, when nobody asks', null, others],
])('a cash box: %s', async (_, refusal, fields, amount, by) => {
  expect(await look(async () => box(fields), amount, by && { ...user, ...by })).toBe(refusal);
});

test('one that cannot be read holds a payment up for 8 seconds at the most; one that is gone refuses it', async () => {
  const unread = () => {
    throw new Error('Nothing is to be read');
  };
  expect(await look(unread, 0)).toBeNull();
  expect(await look(() => Promise.reject(new Error()))).toBeNull();
  const gone = async () => ({ status: 'notFound' }) as never;
  expect(await look(gone)).toBe('Caisse introuvable');
  let answer: string | null | undefined;
  void look(() => new Promise(() => {})).then((given) => {
    answer = given;
  });
  await phone.advance(7_999);
  expect(answer).toBeUndefined();
  await phone.advance(1);
  expect(answer).toBeNull();
});
