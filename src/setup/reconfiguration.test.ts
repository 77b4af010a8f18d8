// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createWifiPhone } from '../../tests/support/wifi';
import { installPlatform } from '../link/platform';
import { reconfigure, reconfigureQuestion } from './reconfiguration';

test('before the phone forgets its server computer, it says what will be asked again', () => {
  installPlatform(createWifiPhone().phone.platform);
  expect(reconfigureQuestion('sign-in').title).toBe('Reconfigurer l’ID du serveur ?');
  expect(reconfigureQuestion('profile').title).toBe("Reconfigurer l'application ?");

  const { phone } = createWifiPhone({ code: '' });
  installPlatform(phone.platform);
  for (const page of ['sign-in', 'profile'] as const) {
    expect(reconfigureQuestion(page).message).toContain('l’adresse du poste serveur et le PIN');
  }

  // The next server computer may be another business: the page and all that it keeps start again.
  const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {});
  reconfigure();
  expect(reload).toHaveBeenCalledOnce();
  expect([...phone.local.keys()]).toEqual(['zuvi.mobile.machineId']);
});
