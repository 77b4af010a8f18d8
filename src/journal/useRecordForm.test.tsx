// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { ErreurApi } from '../link/errors';
import { installPlatform } from '../link/platform';
import { useRecordForm } from './useRecordForm';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const offline = () => new ErreurApi(0, 'Rien n’a été enregistré : pas de connexion');
const lost = () => new ErreurApi(0, 'Peut-être enregistrée', { peutEtreEnregistre: true });
const failures = [offline(), lost(), offline()];

function Form() {
  const form = useRecordForm({
    opening: {},
    check: () => null,
    save: () => Promise.reject(failures.shift()),
    onSaved() {},
    onClose() {},
  });
  return (
    <button type="button" onClick={form.save}>
      {form.alert}
    </button>
  );
}

test('a save that never left says nothing of the one before it, whose answer was lost', async () => {
  const phone = createPhone();
  installPlatform(phone.platform);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Form />));
  const button = document.querySelector('button')!;
  const alerts: string[] = [];
  while (failures.length > 0) {
    await act(async () => {
      button.click();
      await phone.settle();
    });
    alerts.push(button.textContent);
  }
  await act(async () => root.unmount());
  expect(alerts).toEqual([
    'Rien n’a été enregistré : pas de connexion',
    'Peut-être enregistrée',
    expect.stringContaining('Impossible de vérifier si la saisie précédente a été enregistrée'),
  ]);
});
