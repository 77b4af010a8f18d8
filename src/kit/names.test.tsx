// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { indexerCatalogue } from '../translation/catalogue';
import { traduireArbre, traduireDocumentHtml } from '../translation/page';
import { DocumentLockBlocker } from './locks/DocumentLockBlocker';
import { documentHeader, documentPage } from './printing/documentA4';
import { html } from './printing/htmlTemplate';
import { ticketHeader, ticketPage, ticketRow } from './printing/thermalTicket';
import { PickerField, PickerSheet } from './sheets/PickerSheet';

vi.mock('../link/apiRequest', () => ({
  apiRequest: async () => ({ acquired: false, lockedBy: { userName: 'Caisse 2', stationName: 'Caisse 2' } }),
}));
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('a name that looks like a word of the interface stays as it is, on the page and on paper', async () => {
  installPlatform(createPhone().platform);
  indexerCatalogue('en', { 'Caisse {0}': 'Cash register {0}', Caisse: 'Cash register', Fermée: 'Closed' });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const options = [{ value: '2', label: 'Caisse 2', sublabel: 'Fermée', translate: 'sublabel' as const }];
  await act(async () =>
    root.render(
      <>
        <PickerField label="Caisse" displayValue="Caisse 2" onClick={() => {}} />
        <PickerSheet title="Caisse" options={options} value="" onChange={() => {}} onClose={() => {}} />
        <DocumentLockBlocker docType="treasury" docId="2" onBlocked={() => {}}>
          {null}
        </DocumentLockBlocker>
      </>,
    ),
  );
  traduireArbre(document.body, 'en');
  const tickets = [
    ticketPage({
      title: '',
      paper: '58mm',
      printDelayMs: 0,
      body: [ticketHeader('', 'Caisse 2'), ticketRow('Caisse', 'Caisse 2'), ticketRow('Caisse', html`Fermée`)],
    }),
    documentPage({
      title: '',
      page: 'A4 portrait',
      margins: '0',
      printDelayMs: 0,
      body: documentHeader({ name: 'Caisse 2', lines: ['Caisse 2', html`Fermée`] }, html`Caisse`),
    }),
  ].map((page) => traduireDocumentHtml(page, 'en'));

  const text = document.body.textContent + tickets.join();
  const count = (word: string) => text.split(word).length - 1;
  expect([count('Caisse 2'), count('Cash register 2'), count('Closed')]).toEqual([8, 0, 3]);
  expect(count('Cash register')).toBeGreaterThan(3);
  await act(async () => root.unmount());
});
