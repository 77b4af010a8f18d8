// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { ErreurApi } from '../link/errors';
import { installPlatform } from '../link/platform';
import { MSG_VERIFICATION_IMPOSSIBLE } from './record';
import { createGuard, type Press, type SendOptions, useGuardedSend } from './useGuardedSend';

interface SheetProps {
  onClose: () => void;
  save: () => Promise<unknown>;
}

/** All that a writing sheet has to do. */
function Sheet({ onClose, save }: SheetProps) {
  const guard = useGuardedSend(onClose);
  const submit = () => guard.send((press) => save().then(press.close));
  const button = (
    <button type="button" disabled={guard.busy} onClick={submit}>
      {guard.busy ? 'Enregistrement…' : 'Enregistrer'}
    </button>
  );
  return <BottomSheet onClose={guard.close} alerte={guard.alert} footer={button} />;
}

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
/** The writes sent so far, for the test to answer. */
let sends: { succeed: () => void; fail: (error: Error) => void; refuse: (message: string) => void }[];
const onClose = vi.fn();

const save = () =>
  new Promise<void>((resolve, reject) =>
    sends.push({ succeed: resolve, fail: reject, refuse: (message) => reject(new Error(message)) }),
  );
const show = (open: boolean) => act(async () => root.render(open && <Sheet onClose={onClose} save={save} />));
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
  await after(400); // the sheet has come to rest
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

test('that nothing was recorded is told of a press itself, but not while an earlier one may still be', async () => {
  const nothing = 'Rien n’a été enregistré : pas de connexion';
  await press();
  await after(60_000);
  await act(async () => sends[0]!.fail(new ErreurApi(0, nothing)));
  await press();
  await act(async () => sends[1]!.fail(new ErreurApi(0, nothing)));
  expect(alert()).toBe(nothing);

  await press();
  await after(60_000);
  await press();
  await act(async () => sends[3]!.fail(new ErreurApi(0, nothing)));
  expect(alert()).toBe(MSG_VERIFICATION_IMPOSSIBLE);
});

test('nor when the earlier one has been recorded since', async () => {
  await press();
  await after(60_000);
  await press();
  await act(async () => sends[0]!.succeed());
  await act(async () => sends[1]!.fail(new ErreurApi(0, 'Rien n’a été enregistré : pas de connexion')));
  expect(alert()).toBe(MSG_VERIFICATION_IMPOSSIBLE);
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

/** A guard without a sheet. Each press notes what it is asked about, and ends when the test says so. */
function openGuard() {
  const guard = createGuard(() => {});
  const ends: (() => void)[] = [];
  const presses: Press[] = [];
  return {
    ...guard,
    end: guard.open(),
    presses,
    ends,
    press: (options?: SendOptions) =>
      guard.send((press) => {
        presses.push(press);
        return new Promise<void>((end) => ends.push(end));
      }, options),
  };
}

test('a press learns that another was made since, and that its sheet has gone', async () => {
  const { press, presses, end } = openGuard();
  const ask = () => presses.map(({ isLatest, isOpen }) => [isLatest(), isOpen()]);
  press();
  await phone.advance(60_000);
  press();
  expect(ask()).toEqual([
    [false, true],
    [true, true],
  ]);
  await phone.advance(60_000);
  end();
  expect(ask()).toEqual([
    [false, false],
    [true, false],
  ]);
});

test('a press that waits begins when the write under way has ended, unless its user has gone on', async () => {
  const { press, presses, ends, state } = openGuard();
  press();
  for (const _ of [2, 3]) {
    await phone.advance(60_000);
    press({ waits: true });
  }
  expect([presses.length, state().busy]).toEqual([1, true]);
  ends[0]!();
  await phone.settle();
  // The second has given way to the third.
  expect(presses.map(({ isLatest }) => isLatest())).toEqual([false, true]);
  ends[1]!();
  await phone.settle();
  expect(state()).toEqual({ busy: false, alert: undefined });
});

test.each<[string, SendOptions, boolean[]]>([
  ['without a limit', { timeoutMs: null }, [true, true, true]],
  ['that starts its limit itself', { startsLimit: true, timeoutMs: 90_000 }, [true, true, false]],
])('a press %s holds the button meanwhile', async (_, options, busy) => {
  const { press, presses, state } = openGuard();
  press(options);
  const seen: boolean[] = [];
  await phone.advance(600_000);
  seen.push(state().busy);
  presses[0]!.startLimit();
  for (const ms of [89_999, 1]) {
    await phone.advance(ms);
    seen.push(state().busy);
  }
  expect(seen).toEqual(busy);
});
