// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { confirmerSuppression } from '../kit/controleSuppression';
import type { ConfirmOptions } from '../kit/sheets/ConfirmProvider';
import { ErreurApi, messageOf } from '../link/errors';
import { useOneAction } from './useOneAction';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const told: unknown[] = [];
vi.mock('../kit/sheets/ConfirmProvider', () => ({
  useConfirm: () => async (options: ConfirmOptions) => {
    told.push(options.message);
    return false;
  },
}));

let page: ReturnType<typeof useOneAction>;
function Page() {
  page = useOneAction();
  return null;
}

test('after a lost answer nothing denies the action on this record, and on others it does', async () => {
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Page />));

  const fail = (id: string, message: string, peutEtreEnregistre = false) =>
    page.run(id, () => Promise.reject(new ErreurApi(0, message, { peutEtreEnregistre })));
  const check = (id: string) =>
    page.run(id, () =>
      confirmerSuppression({
        controler: async () => ({ ok: false, cause: 'verification', message: 'Rien n’a été supprimé' }),
        confirmer: page.confirm,
        texteLiens: () => '',
      }),
    );
  await act(async () => {
    await fail('C1', 'Peut-être supprimé', true);
    for (const id of ['C1', 'C2']) {
      await check(id);
      await fail(id, 'Rien n’a été enregistré');
    }
    // On a page that tells failures itself.
    await page.run(
      'C1',
      () => Promise.reject(new ErreurApi(0, 'Rien n’a été enregistré')),
      (error) => told.push(messageOf(error)),
    );
  });
  await act(async () => root.unmount());
  const unknown = expect.stringMatching(/^Impossible de vérifier/);
  expect(told).toEqual([
    'Peut-être supprimé',
    ...[unknown, unknown],
    ...['Rien n’a été supprimé', 'Rien n’a été enregistré'],
    unknown,
  ]);
});
