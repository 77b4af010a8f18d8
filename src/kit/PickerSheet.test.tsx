// @vitest-environment happy-dom
import { act, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PickerSheet } from './PickerSheet';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** One picker asks two things, one after the other. */
function DeuxChoix() {
  const [demande, setDemande] = useState<'De' | 'Vers' | undefined>('De');
  return (
    <PickerSheet
      open={demande !== undefined}
      title={demande ?? ''}
      options={[{ value: '1', label: 'Caisse 1' }]}
      value=""
      onChange={() => demande === 'De' && setDemande('Vers')}
      onClose={() => setDemande(undefined)}
    />
  );
}

test('the delayed close of one choice spares the next, asked in the same sheet', async () => {
  const racine = createRoot(document.body.appendChild(document.createElement('div')));
  const titre = () => document.querySelector('h2')?.textContent;
  const choisir = async () => {
    await act(async () => document.querySelector<HTMLElement>('[role=option]')!.click());
    await act(async () => vi.advanceTimersByTime(200));
  };
  await act(async () => racine.render(<DeuxChoix />));
  expect(titre()).toBe('De');
  await choisir();
  expect(titre()).toBe('Vers');
  await choisir();
  expect(titre()).toBeUndefined();
  await act(async () => racine.unmount());
});
