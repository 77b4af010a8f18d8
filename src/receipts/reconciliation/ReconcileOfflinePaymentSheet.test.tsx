// @vitest-environment happy-dom
import { act, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Business } from '../../../dev-server/core';
import { PRACTICE_SECRET } from '../../../dev-server/settings';
import { businessOf } from '../../../tests/support/business';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { receipt } from '../../../tests/support/receipts';
import { login, pairPhone } from '../../link/account';
import { installPlatform, type Stop } from '../../link/platform';
import { enregistrerCodeServeur } from '../../link/relay/relay';
import { setWarehouseId } from '../../link/session';
import { startPhone } from '../../startPhone';
import { getOfflinePayment } from '../receiptChanges';
import { writeOfflinePayments } from '../receiptList';
import { verifierRapprochementsEnSuspens } from '../recovery';
import { ReconcileOfflinePaymentSheet } from './ReconcileOfflinePaymentSheet';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let business: Business;
let stop: Stop;
let root: ReturnType<typeof createRoot>;
let reread: () => void;

/** The sheet as the receipts page shows it. */
function Page() {
  const [record, setRecord] = useState(getOfflinePayment('OFP_1'));
  reread = () => setRecord(getOfflinePayment('OFP_1'));
  return record && <ReconcileOfflinePaymentSheet record={record} onClose={() => {}} onDone={reread} />;
}

const after = (ms: number) => act(() => phone.advance(ms));
const text = () => document.body.textContent?.replace(/[\u202f\u00a0]/g, ' ').replace(/\u2060/g, '') ?? '';
const tap = (name: string) =>
  act(async () => {
    const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.startsWith(name));
    button!.click();
  });

beforeEach(async () => {
  phone = createPhone();
  business = businessOf(phone);
  installPlatform(phone.platform);
  stop = startPhone();
  enregistrerCodeServeur(business.room);
  await pairPhone(PRACTICE_SECRET);
  await login('recouvre', PRACTICE_SECRET);
  setWarehouseId('3');
  writeOfflinePayments([receipt('OFP_1', { amount: 100_000, collectedByUserId: 'U-recouvre' })]);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Page />));
  await after(1_000);
  await tap('BRD0001');
});
afterEach(async () => {
  await act(async () => root.unmount());
  stop();
});

test('the time limit frees the sheet; the outcome that comes later is still told', async () => {
  // Each answer comes, but not soon.
  business.levers.delayNext({ path: '/settlement_slips/S01', ms: 40_000 });
  business.levers.delayNext({ path: 'settlement-add-payment', ms: 40_000, times: 2 });
  await tap('Rapprocher 100');
  await after(85_000);
  expect(text()).toContain('Envoi…');
  await after(6_000);
  expect(text()).toContain('Délai dépassé — la tentative est conservée');
  expect(text()).toContain('Synchronisation interrompue');
  await after(40_000);
  expect(text()).toContain('100 000 Ar rapproché sur BRD0001. Encaissement soldé.');
  expect(getOfflinePayment('OFP_1')).toMatchObject({ status: 'reconciled', reconciledAmount: 100_000 });
});

test('an attempt that the page finishes meanwhile is shown as finished', async () => {
  business.levers.loseNextAnswer({ path: 'settlement-add-payment' });
  await tap('Rapprocher 100');
  await after(10_000);
  expect(text()).toContain('Synchronisation interrompue');
  // Its packaging arrives late.
  const paid = business.records('payments').find(({ id }) => id.startsWith('OFP_1-'))!;
  business.collection('payments').insert({ ...paid, id: paid.id.replace('_product', '_packaging') });
  await act(async () => void verifierRapprochementsEnSuspens('U-recouvre').then(reread));
  await after(5_000);
  expect(text()).toContain('Synchronisation reprise : 100 000 Ar rapproché sur BRD0001.');
});
