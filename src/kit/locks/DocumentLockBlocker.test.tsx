// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { installPlatform } from '../../link/platform';
import { BottomSheet } from '../sheets/BottomSheet';
import { DocumentLockBlocker, type DocumentLockBlockerProps } from './DocumentLockBlocker';

const apiRequest = vi.fn();
vi.mock('../../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const onBlocked = vi.fn();
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
const taken = (lockedBy: object) => ({ acquired: false, lockedBy });
const name = () => document.querySelector('input');

async function open(props: Partial<DocumentLockBlockerProps> = {}) {
  await act(async () =>
    root.render(
      <DocumentLockBlocker docType="client" docId="C1" onBlocked={onBlocked} {...props}>
        <BottomSheet onClose={() => {}} title="Modifier le client">
          <input />
        </BottomSheet>
      </DocumentLockBlocker>,
    ),
  );
}

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  apiRequest.mockReset();
  onBlocked.mockReset();
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

test.each([
  [
    { userName: 'Lova', stationName: 'Poste 2', lockedAt: '2027-01-04T14:05:00' },
    {},
    'Ce document est ouvert par Lova sur Poste 2 depuis 14:05.',
  ],
  [{ stationName: 'Poste 2' }, {}, 'Ce document est ouvert par Poste 2.'],
  [{}, {}, 'Ce document est ouvert par un autre poste.'],
  [
    { userName: 'Lova', stationName: 'Poste 2' },
    { ouvertPar: 'Ce document est actuellement ouvert par', sur: 'sur le poste' },
    'Ce document est actuellement ouvert par Lova sur le poste Poste 2.',
  ],
])('a busy record names its holder in place of the editor: %o', async (lockedBy, phrases, phrase) => {
  apiRequest.mockResolvedValue(taken(lockedBy));
  await open({ phrases });
  expect(name()).toBeNull();
  expect(document.querySelector('[role=dialog]')?.textContent).toContain(phrase);
  await act(async () => document.querySelector<HTMLElement>('[aria-label=Fermer]')!.click());
  expect(onBlocked).toHaveBeenCalledOnce();
});

test('what was typed before the first answer comes back with the lock', async () => {
  let respond = (_answer: object) => {};
  apiRequest.mockReturnValueOnce(new Promise((resolve) => (respond = resolve))).mockResolvedValue({ acquired: true });
  await open();
  const field = name()!;
  field.value = 'Épicerie Rasoa';
  await act(async () => field.dispatchEvent(new Event('input', { bubbles: true })));

  await act(async () => respond(taken({ userName: 'Lova' })));
  expect(field.closest('[aria-hidden=true]')).not.toBeNull();
  await act(() => phone.advance(30_000));
  expect(name()).toBe(field);
  expect([field.value, field.closest('[aria-hidden=true]')]).toEqual(['Épicerie Rasoa', null]);
});

test('without a server computer the editor says that it has no lock; a new record asks for none', async () => {
  apiRequest.mockRejectedValue(new Error('Lien coupé'));
  await open();
  expect(document.querySelector('[role=status]')?.textContent).toBe('Modification sans verrou (serveur injoignable)');
  expect(name()).not.toBeNull();

  apiRequest.mockClear();
  await open({ docId: undefined });
  expect(document.querySelector('[role=status]')).toBeNull();
  expect(apiRequest.mock.calls.map(([path]) => path)).toEqual(['/_locks/release']);
});
