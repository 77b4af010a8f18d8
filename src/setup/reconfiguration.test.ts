// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createWifiPhone } from '../../tests/support/wifi';
import { installerPlateforme } from '../link/plateforme';
import { questionReconfigurer, reconfigurer } from './reconfiguration';

test('before the phone forgets its server computer, it says what will be asked again', () => {
  installerPlateforme(createWifiPhone().phone.plateforme);
  expect(questionReconfigurer('connexion').title).toBe('Reconfigurer l’ID du serveur ?');
  expect(questionReconfigurer('profil').title).toBe("Reconfigurer l'application ?");

  const { phone } = createWifiPhone({ code: '' });
  installerPlateforme(phone.plateforme);
  for (const page of ['connexion', 'profil'] as const) {
    expect(questionReconfigurer(page).message).toContain('l’adresse du poste serveur et le PIN');
  }

  // The next server computer may be another business: the page and all that it keeps start again.
  const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {});
  reconfigurer();
  expect(reload).toHaveBeenCalledOnce();
  expect([...phone.local.keys()]).toEqual(['zuvi.mobile.machineId']);
});
