// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { majEcriture } from '../../journal/marker';
import { installPlatform } from '../../link/platform';
import { useEntrySheet } from './useEntrySheet';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const answers: ((isThis: boolean) => void)[] = [];
const sheet = {
  record() {
    majEcriture('avance', 'E1', { requests: { avance: { state: 'travelling' } }, extra: { requetes: { amount: 5 } } });
    return new Promise<boolean>((end) => answers.push(end));
  },
  titleOf: () => 'avance',
  timeoutText: 'Délai dépassé',
  onSaved: vi.fn(),
  onClose: vi.fn(),
};

function Sheet() {
  const { form, isResumed } = useEntrySheet('avance', 'E1', sheet);
  return (
    <button type="button" onClick={form.save}>
      {isResumed ? 'Reprendre' : 'Enregistrer'}
    </button>
  );
}

test('an entry that ends after "Reprendre" was pressed closes its sheet: nobody enters it again', async () => {
  const phone = createPhone();
  installPlatform(phone.platform);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Sheet />));
  const button = document.querySelector('button')!;
  await act(async () => button.click());
  await act(() => phone.advance(60_000));
  expect(button.textContent).toBe('Reprendre');
  await act(async () => button.click());
  await act(async () => answers[0]!(true));
  expect(sheet.onClose).toHaveBeenCalledOnce();
  await act(async () => root.unmount());
});

test('an entry that an earlier version of the application has begun is not finished by fields that nobody sees', async () => {
  installPlatform(createPhone().platform);
  majEcriture('avance', 'E1', {
    requests: { avance: { state: 'unanswered' } },
    extra: { requetes: [{ nom: 'avance', method: 'POST', path: '/salary_advances' }] },
  });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Sheet />));
  expect(document.querySelector('button')!.textContent).toBe('Enregistrer');
  await act(async () => root.unmount());
});
