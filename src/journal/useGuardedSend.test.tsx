// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { BottomSheet } from '../kit/BottomSheet';
import { installPlatform } from '../link/platform';
import { useGuardedSend } from './useGuardedSend';

interface SheetProps {
  open: boolean;
  onClose: () => void;
  save: () => Promise<unknown>;
}

/** All that a writing sheet has to do. */
function Sheet({ open, onClose, save }: SheetProps) {
  const guard = useGuardedSend(open, onClose);
  const submit = () => guard.send((press) => save().then(press.close));
  const button = (
    <button type="button" disabled={guard.busy} onClick={submit}>
      {guard.busy ? 'Enregistrement…' : 'Enregistrer'}
    </button>
  );
  return <BottomSheet open={open} onClose={guard.close} alerte={guard.alert} footer={button} />;
}

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
/** The writes sent so far, for the test to answer. */
let sends: { succeed: () => void; refuse: (message: string) => void }[];
const onClose = vi.fn();

const save = () =>
  new Promise<void>((resolve, reject) =>
    sends.push({ succeed: resolve, refuse: (message) => reject(new Error(message)) }),
  );
const show = (open: boolean) => act(async () => root.render(<Sheet open={open} onClose={onClose} save={save} />));
const button = () => document.querySelector('button')!;
const alert = () => document.querySelector('[role=alert]')?.textContent ?? '';
const press = () => act(async () => button().click());
const after = (ms: number) => act(() => phone.advance(ms));

beforeEach(async () => {
  phone = createPhone();
  installPlatform(phone.platform);
  sends = [];
  onClose.mockReset();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await show(true);
  await after(300); // the sheet has come to rest
});
afterEach(() => act(async () => root.unmount()));

test('two taps send once; the sheet stays until the write has ended', async () => {
  await act(async () => {
    button().click();
    button().click();
  });
  expect(sends).toHaveLength(1);
  expect([button().disabled, button().textContent]).toEqual([true, 'Enregistrement…']);
  await act(async () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true })));
  expect(onClose).not.toHaveBeenCalled();

  await act(async () => sends[0]!.succeed());
  expect(onClose).toHaveBeenCalledOnce();
  expect(phone.timers()).toBe(0);
});

test('a refusal is shown above the button, until the next press', async () => {
  await press();
  await act(async () => sends[0]!.refuse('Solde insuffisant'));
  expect([alert(), button().disabled]).toEqual(['Solde insuffisant', false]);
  await press();
  expect(alert()).toBe('');
});

test('after 60 s the button is free, and the outcome still counts', async () => {
  await press();
  await after(59_999);
  expect(button().disabled).toBe(true);
  await after(1);
  expect([alert(), button().disabled]).toEqual(['Délai dépassé — vérifiez votre connexion', false]);
  await act(async () => sends[0]!.succeed());
  expect(onClose).toHaveBeenCalledOnce();
});

test('a late outcome neither frees nor closes what was pressed or opened since', async () => {
  await press();
  await after(60_000);
  await press();
  await act(async () => sends[0]!.refuse('Poste éteint'));
  expect([alert(), button().disabled]).toEqual(['', true]);

  await after(60_000);
  await show(false);
  await show(true);
  expect(alert()).toBe('');
  await act(async () => sends[1]!.succeed());
  expect(onClose).not.toHaveBeenCalled();
});
