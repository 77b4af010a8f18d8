import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform } from './platform';
import {
  clearSession,
  currentUser,
  getMachineId,
  modeleTelephone,
  openSession,
  setWarehouseId,
  tokenAge,
} from './session';

let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
});

const user = (id: string, warehouseIds: string[] = []) => ({
  id,
  username: id,
  fullName: id,
  role: 'cashier',
  warehouseIds,
  modules: null,
});
const activeWarehouse = () => phone.local.get('zuvi.mobile.warehouseId');

test('the last warehouse comes back at the same user’s next sign-in, if he may still work there', () => {
  const signInAgain = (next: ReturnType<typeof user>) => {
    openSession(user('awa'), 'access', 'refresh');
    setWarehouseId('W1');
    clearSession();
    openSession(next, 'access');
    return activeWarehouse();
  };
  expect(signInAgain(user('awa'))).toBe('W1');
  expect(signInAgain(user('awa', ['W2', 'W1']))).toBe('W1');
  expect(signInAgain(user('awa', ['W2']))).toBeUndefined();
  expect(phone.local.has('zuvi.mobile.refreshToken')).toBe(false);

  // Another user's sign-in uses the memory up.
  expect(signInAgain(user('moussa'))).toBeUndefined();
  clearSession();
  openSession(user('awa'), 'access');
  expect(activeWarehouse()).toBeUndefined();

  phone.local.set('zuvi.mobile.lastWarehouse', '{unreadable');
  openSession(user('awa'), 'access');
  expect(phone.local.has('zuvi.mobile.lastWarehouse')).toBe(false);
});

test('a session ends with one notice, and leaves the pairing and the machine id', () => {
  const cleared = vi.fn();
  phone.platform.on('zuvi.session.cleared', cleared);
  phone.local.set('zuvi.mobile.pairingToken', 'pairing');
  const machineId = getMachineId();
  expect(machineId).toMatch(/^[0-9a-f]{32}$/);
  openSession(user('awa'), 'access', 'refresh');
  clearSession();
  expect(cleared).toHaveBeenCalledOnce();
  expect(Object.fromEntries(phone.local)).toEqual({
    'zuvi.mobile.pairingToken': 'pairing',
    'zuvi.mobile.machineId': machineId,
  });
});

test('no clock that was set back makes a token old', () => {
  openSession(user('awa'), 'access');
  phone.jump(60_000);
  expect(tokenAge()).toBe(60_000);
  phone.jump(-86_400_000);
  expect(tokenAge()).toBe(0);
});

test('a damaged machine id counts as none', () => {
  phone.local.set('zuvi.mobile.machineId', 'é\n');
  const machineId = getMachineId();
  expect(machineId).toMatch(/^[0-9a-f]{32}$/);
  expect(getMachineId()).toBe(machineId);
});

test('a user’s texts are texts, whatever was stored', () => {
  phone.local.set('zuvi.mobile.user', JSON.stringify({ id: 'awa', username: 'awa', fullName: 7, role: {} }));
  expect(currentUser()).toEqual({ id: 'awa', username: 'awa', fullName: 'awa', role: '' });
});

test.each(['{unreadable', '"awa"', '[]', 'null'])('a stored user that reads %s is nobody', (stored) => {
  phone.local.set('zuvi.mobile.user', stored);
  expect(currentUser()).toBeNull();
});

test.each([
  ['Mozilla/5.0 (Linux; Android 11; SM-A107F Build/RP1A.200720; wv) Chrome/89', 'SM-A107F'],
  ['Mozilla/5.0 (Linux; Android 10;   Infinix  X650<b>é)', 'Infinix X650b'],
  [`Mozilla/5.0 (Linux; Android 10; ${'M'.repeat(40)})`, 'M'.repeat(30)],
  ['Mozilla/5.0 (Linux; Android 10; wv)', undefined],
  ['Mozilla/5.0 (Linux; Android 10; K)', undefined],
  ['Mozilla/5.0 (X11; Linux x86_64)', undefined],
])('%s', (agent, modele) => {
  installPlatform({ ...phone.platform, agent });
  expect(modeleTelephone()).toEqual(modele ? { modele } : {});
});
