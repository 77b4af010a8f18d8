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
/** What becomes of each press. */
let ends: { isPartStored?: true; failure: Error }[];

function Form() {
  const form = useRecordForm({
    opening: {},
    check: () => null,
    async save(_, goOn) {
      const { isPartStored, failure } = ends.shift()!;
      if (isPartStored) goOn();
      throw failure;
    },
    onSaved() {},
    onClose() {},
  });
  return (
    <button type="button" onClick={form.save}>
      {form.alert}
    </button>
  );
}

test.each<[string, typeof ends]>([
  ['an earlier one whose answer was lost', [{ failure: lost() }, { failure: offline() }]],
  ['what it has stored itself', [{ isPartStored: true, failure: offline() }]],
])('a save that could not leave does not deny %s', async (_, later) => {
  ends = [{ failure: offline() }, ...later];
  const phone = createPhone();
  installPlatform(phone.platform);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Form />));
  const button = document.querySelector('button')!;
  const alerts: string[] = [];
  while (ends.length > 0) {
    await act(async () => {
      button.click();
      await phone.settle();
    });
    alerts.push(button.textContent);
  }
  await act(async () => root.unmount());
  expect(alerts[0]).toBe('Rien n’a été enregistré : pas de connexion');
  expect(alerts.at(-1)).toMatch(/^Impossible de vérifier si la saisie précédente a été enregistrée/);
});
