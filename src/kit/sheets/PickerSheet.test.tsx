// @vitest-environment happy-dom
import { act, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PickerSheet } from './PickerSheet';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Asks two things, one after the other. */
function TwoChoices() {
  const [asked, setAsked] = useState<'De' | 'Vers' | undefined>('De');
  return (
    asked && (
      <PickerSheet
        key={asked}
        title={asked}
        options={[{ value: '1', label: 'Caisse 1' }]}
        value=""
        onChange={() => asked === 'De' && setAsked('Vers')}
        onClose={() => setAsked(undefined)}
      />
    )
  );
}

test('the delayed close of one choice spares the next', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const title = () => document.querySelector('h2')?.textContent;
  const choose = async () => {
    await act(async () => document.querySelector<HTMLElement>('[role=option]')!.click());
    await act(async () => vi.advanceTimersByTime(200));
  };
  await act(async () => root.render(<TwoChoices />));
  expect(title()).toBe('De');
  await choose();
  expect(title()).toBe('Vers');
  await choose();
  expect(title()).toBeUndefined();
  await act(async () => root.unmount());
});
