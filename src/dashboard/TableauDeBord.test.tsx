// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { late } from '../../tests/support/serverAnswers';
import { installPlatform } from '../link/platform';
import { TableauDeBord } from './TableauDeBord';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (path: string) => apiRequest(path) }));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let root: ReturnType<typeof createRoot>;
/** The dashboard reads sent so far, for the test to answer. */
let readings: ReturnType<typeof late<unknown>>[];
let invoices: () => unknown;

async function open(role: string) {
  const phone = createPhone();
  phone.local.set('zuvi.mobile.user', JSON.stringify({ id: 'U1', role }));
  installPlatform(phone.platform);
  await act(async () => root.render(<TableauDeBord />));
}
const text = (selector: string) => document.querySelector(selector)?.textContent;
const press = (name: string) =>
  act(async () => {
    const named = (button: Element) => (button.getAttribute('aria-label') ?? button.textContent) === name;
    [...document.querySelectorAll('button')].find(named)!.click();
  });
const arrive = (index: number, answer: unknown) => act(async () => readings[index]!.arrive(answer));

beforeEach(() => {
  readings = [];
  invoices = () => ({ overdueInvoices: [{ id: 'F1', clientName: 'Bar Rasoa', dueDate: '2027-01-02' }] });
  apiRequest.mockReset();
  apiRequest.mockImplementation(async (path) => {
    if (path === '/_alerts/overdue') return invoices();
    readings.push(late());
    return readings.at(-1)!.answer;
  });
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

test('an answer that is no dashboard counts as a failure, and leaves the last figures', async () => {
  await open('cashier');
  await arrive(0, { treasuryBalance: 2 });
  expect(text('.kpi__value')).toBe('2\u00a0Ar');
  await press('Actualiser');
  await arrive(1, null);
  expect(text('[role="alert"]')).toMatch(/^Mise à jour impossible \(Erreur de lecture\) — données de \d\d:\d\d\./);
  expect(text('.kpi__value')).toBe('2\u00a0Ar');
  expect(apiRequest).not.toHaveBeenCalledWith('/_alerts/overdue');
});

test('overdue invoices are read beside the figures by those who may, and again by themselves', async () => {
  const answer = invoices;
  invoices = () => Promise.reject(new Error('Base occupée…'));
  await open('manager ');
  await arrive(0, {});
  expect(text('[role="alert"]')).toContain('Les factures en retard n’ont pas pu être lues : Base occupée.');
  invoices = answer;
  await press('Réessayer');
  expect(text('main')).toContain('Bar Rasoa');
  expect(readings).toHaveLength(1);
});
