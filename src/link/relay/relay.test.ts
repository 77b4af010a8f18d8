import { expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';

/** The application starts on this phone. */
async function start(phone: TestPhone) {
  vi.resetModules();
  const { installPlatform } = await import('../platform');
  installPlatform(phone.platform);
  return import('./relay');
}

test('the server code outlives the application, until it is forgotten', async () => {
  const phone = createPhone();
  const first = await start(phone);
  expect(first.lireCodeServeur()).toBe('');
  first.enregistrerCodeServeur('  erp-abcde-23456 ');
  expect(first.lireCodeServeur()).toBe('ERP-ABCDE-23456');

  const read = vi.spyOn(phone.platform.local, 'read');
  const { relay, lireCodeServeur, oublierCodeServeur } = await start(phone);
  expect(read).not.toHaveBeenCalled();
  expect(relay.getRoomCode()).toBe('ERP-ABCDE-23456');
  expect(phone.sockets).toHaveLength(0);

  const attempt = relay.connect();
  oublierCodeServeur();
  await expect(attempt).rejects.toThrow('Connexion interrompue');
  expect([lireCodeServeur(), relay.getRoomCode()]).toEqual(['', '']);
});
