// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { noteOwnChange } from '../../link/ownChanges';
import { installPlatform } from '../../link/platform';
import { DocumentLockBlocker } from './DocumentLockBlocker';
import { useEditedRecord } from './useEditedRecord';

/** What the server computer holds; nothing while it cannot be read. */
let stored: { id: string; phone: string; updatedAt: string } | undefined;
let lock: object;
vi.mock('../../link/apiRequest', () => ({
  async apiRequest(path: string) {
    if (path.startsWith('/_locks/')) return lock;
    if (!stored) throw new Error('Lien coupé');
    return stored;
  },
}));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
const field = () => document.querySelector('input')?.value;
const oldCopy = { id: 'C1', phone: 'old', updatedAt: '1' };

function Edit() {
  const { record, reading, relire } = useEditedRecord('clients', oldCopy);
  return (
    <DocumentLockBlocker docType="client" docId="C1" relire={relire} onBlocked={() => {}}>
      {!reading && <input defaultValue={record?.phone} />}
    </DocumentLockBlocker>
  );
}

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  stored = { id: 'C1', phone: 'new', updatedAt: '2' };
  lock = { acquired: true };
});
afterEach(() => act(async () => root.unmount()));

test('an edit form starts from the record as it is now, or from the page’s copy when that cannot be read', async () => {
  await act(async () => root.render(<Edit />));
  expect(field()).toBe('new');
  stored = undefined;
  await act(async () => root.render(<Edit key="again" />));
  expect(field()).toBe('old');
});

test('a form that waited for another station starts from what that station has saved', async () => {
  lock = { acquired: false, lockedBy: { userName: 'Lova' } };
  await act(async () => root.render(<Edit />));
  expect(field()).toBeUndefined();
  stored = { id: 'C1', phone: 'newer', updatedAt: '3' };
  lock = { acquired: true };
  await act(() => phone.advance(30_000));
  expect(field()).toBe('newer');
});

test.each([
  ['shows its lock as lost when the record has changed under it', '3', /Verrou perdu/],
  ['goes on when the phone itself has changed it, and the answer was lost', '4', /^$/],
])('a form that is open %s', async (_, updatedAt, told) => {
  noteOwnChange('/clients/C1', { body: { updatedAt: '4' } });
  await act(async () => root.render(<Edit />));
  await act(() => phone.setVisible(false));
  await act(() => phone.advance(600_000));
  stored = { id: 'C1', phone: 'newer', updatedAt };
  await act(() => phone.setVisible(true));
  expect(document.querySelector('[role=dialog]')?.textContent ?? '').toMatch(told);
  expect(field()).toBe('new');
});
