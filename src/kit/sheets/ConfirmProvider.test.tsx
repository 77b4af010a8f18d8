// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { installPlatform } from '../../link/platform';
import { type Confirm, ConfirmProvider, useConfirm } from './ConfirmProvider';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let ask: Confirm;

function Page() {
  ask = useConfirm();
  return null;
}

test('whoever asks after his page has gone gets no for an answer, and nobody sees the question', async () => {
  installPlatform(createPhone().platform);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const show = (page?: React.ReactNode) =>
    act(async () =>
      root.render(
        <MemoryRouter>
          <ConfirmProvider>{page}</ConfirmProvider>
        </MemoryRouter>,
      ),
    );
  await show(<Page />);
  await show();
  const answer = ask({ title: 'Solder le petit reste ?' });
  await act(async () => {});
  expect(document.querySelector('[role=alertdialog]')).toBeNull();
  expect(await answer).toBe(false);
  await act(async () => root.unmount());
});
