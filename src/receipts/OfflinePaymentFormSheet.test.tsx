// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { attempt, receipt } from '../../tests/support/receipts';
import { SIGNED_IN } from '../../tests/support/serverAnswers';
import { installPlatform } from '../link/platform';
import { OfflinePaymentFormSheet, type OfflinePaymentFormSheetProps } from './OfflinePaymentFormSheet';
import { readOfflinePayments, writeOfflinePayments } from './receiptList';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
const onSaved = vi.fn();
const onClose = vi.fn();

const CUSTOMER = { id: 'C1', name: 'Épicerie Soa' };
const show = (entry: Partial<OfflinePaymentFormSheetProps>) =>
  act(async () => root.render(<OfflinePaymentFormSheet onSaved={onSaved} onClose={onClose} {...entry} />));
const after = (ms: number) => act(() => phone.advance(ms));
const main = () => [...document.querySelectorAll('button')].find((each) => each.className.includes('button--main'))!;
const alert = () => document.querySelector('footer [role=alert]')?.textContent ?? '';
const type = (label: string, text: string) =>
  act(async () => {
    const name = [...document.querySelectorAll('label')].find(({ textContent }) => textContent === label)!;
    const field = document.getElementById(name.htmlFor) as HTMLInputElement;
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });

beforeEach(() => {
  phone = createPhone({ local: new Map(Object.entries(SIGNED_IN)) });
  installPlatform(phone.platform);
  onSaved.mockReset();
  onClose.mockReset();
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

test('two taps keep one receipt, and a failed save is repeated under its id', async () => {
  await show({ presetClient: CUSTOMER });
  expect(document.body.textContent).toContain('Annuaire clients vide');
  expect(main().disabled).toBe(true);
  await type('Montant reçu (Ar)', '12500');
  expect(main().textContent).toBe('Encaisser 12 500\u00a0Ar');

  phone.database.fate = (operation) => ({ fails: operation === 'write' });
  await act(async () => main().click());
  await after(5_000);
  expect(alert()).toContain('cet encaissement n’est pas enregistré');
  expect(readOfflinePayments()).toEqual([]);
  expect(onSaved).not.toHaveBeenCalled();

  phone.database.fate = () => ({});
  await after(60_000);
  await act(async () => {
    main().click();
    main().click();
  });
  await after(1_000);
  expect(readOfflinePayments()).toMatchObject([
    {
      clientId: 'C1',
      amount: 12_500,
      method: 'cash',
      collectedByUserId: 'awa',
      collectedAt: '2027-01-04T08:01:05.000Z',
    },
  ]);
  expect(onSaved.mock.calls).toEqual([[readOfflinePayments()[0], true]]);
  expect(onClose).toHaveBeenCalledOnce();
});

test('a receipt is corrected as long as nothing of it is settled', async () => {
  const kept = receipt('OFP_1', { note: 'acompte' });
  writeOfflinePayments([kept]);
  await show({ editing: kept });
  await type('Note (optionnel)', '');
  await type('Montant reçu (Ar)', '49 000,5');
  await act(async () => main().click());
  const { note: _, ...corrected } = { ...kept, amount: 49_000.5 };
  expect(readOfflinePayments()).toEqual([corrected]);

  writeOfflinePayments([{ ...kept, reconciliations: [attempt('OFP_1-a')] }]);
  await act(async () => main().click());
  expect(alert()).toContain('Cet encaissement a déjà été (partiellement) rapproché — modification impossible.');
});
