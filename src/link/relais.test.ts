import { expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';

/** The application starts on this phone. */
async function start(phone: TestPhone) {
  vi.resetModules();
  const { installerPlateforme } = await import('./plateforme');
  installerPlateforme(phone.plateforme);
  return import('./relais');
}

test('the server code outlives the application, until it is forgotten', async () => {
  const phone = createPhone();
  const first = await start(phone);
  expect(first.lireCodeServeur()).toBe('');
  first.enregistrerCodeServeur('  erp-abcde-23456 ');
  expect(first.lireCodeServeur()).toBe('ERP-ABCDE-23456');

  const { relais, lireCodeServeur, oublierCodeServeur } = await start(phone);
  expect(relais.getRoomCode()).toBe('ERP-ABCDE-23456');
  expect(phone.sockets).toHaveLength(0);

  const attempt = relais.connect();
  oublierCodeServeur();
  await expect(attempt).rejects.toThrow('Connexion interrompue');
  expect([lireCodeServeur(), relais.getRoomCode()]).toEqual(['', '']);
});
