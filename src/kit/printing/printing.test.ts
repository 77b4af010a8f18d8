import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { documentHeader, documentPage } from './documentA4';
import { html } from './htmlTemplate';
import { ticketFooter, ticketHeader, ticketPage, ticketRow } from './thermalTicket';

const toasts = vi.hoisted(() => [] as string[]);
vi.mock('../toast', () => ({ afficherErreurImpression: (text: string) => toasts.push(text) }));
vi.mock('../../translation/page', () => ({
  traduire: (text: string, language: string) => `${text} (${language})`,
  traduireDocumentHtml: (page: string) => page,
}));

const MALICE = '<img src=x onerror="alert(1)"> & Fils';

beforeEach(() => {
  toasts.length = 0;
});

test('every value inserted into a printed page is text, whatever it holds', () => {
  const pages = [
    ticketPage({
      title: MALICE,
      paper: '58mm',
      printDelayMs: 300,
      body: [ticketHeader(MALICE, MALICE), ticketRow('Client', MALICE), ticketFooter(MALICE)],
    }),
    documentPage({
      title: MALICE,
      page: 'A5 portrait',
      margins: '6mm',
      printDelayMs: 200,
      body: [documentHeader({ name: MALICE, lines: [MALICE, undefined, ' '] }, html`<b>${MALICE}</b>`)],
    }),
  ];
  for (const page of pages) {
    expect(page).not.toContain('<img');
    expect(page).toContain('&lt;img src=x onerror=&quot;alert(1)&quot;&gt; &amp; Fils');
  }
  expect(html`<ul>${[1, 0].map((n) => html`<li>${n}</li>`)}${false}${undefined}</ul>`.source).toBe(
    '<ul><li>1</li><li>0</li></ul>',
  );
});

test('the paper decides the width and the sizes of a ticket', () => {
  const page = (paper: '58mm' | '88mm') => ticketPage({ title: '', paper, body: [], printDelayMs: 350 });
  expect(page('58mm')).toContain('@page{size:58mm auto');
  expect(page('88mm')).toContain('@page{size:88mm auto');
  expect(page('88mm')).toContain('window.print()}catch(e){}},350)');
});

test('the foot of a ticket gives the phone’s own day and hour', () => {
  const footer = ticketFooter(html`Réf : R-7`, new Date(2025, 2, 5, 7, 4)).source;
  expect(footer).toContain('Réf : R-7<br>Imprimé le 05/03/2025 à 07:04<br>Application mobile ZUVI');
});

/** A phone whose bridge takes `print`, and the print function on it. */
async function startPhone(print?: (...received: unknown[]) => void) {
  vi.resetModules();
  const phone = createPhone();
  if (print) phone.bridges.ZuviPrint = { print };
  const { installPlatform } = await import('../../link/platform');
  installPlatform(phone.platform);
  const { imprimerHtml } = await import('./printing');
  return { phone, imprimerHtml };
}

test('the bridge gets the document, its translated title and the paper; an older one does without the paper', async () => {
  const calls: unknown[][] = [];
  const recent = await startPhone((...received) => void calls.push(received));
  expect(recent.imprimerHtml('<p>', undefined, '88mm')).toBe(true);
  const former = await startPhone((...received) => {
    if (received.length > 2) throw new Error('Method not found');
    calls.push(received);
  });
  expect(former.imprimerHtml('<p>')).toBe(true);
  expect(calls).toEqual([
    ['<p>', 'ZUVI (fr)', '88mm'],
    ['<p>', 'ZUVI (fr)'],
  ]);
  expect(toasts).toEqual([]);
});

test('a document that cannot be printed says why', async () => {
  const refused = await startPhone(() => {
    throw new Error('refused');
  });
  expect(refused.imprimerHtml('<p>')).toBe(false);
  const withoutBridge = await startPhone();
  expect(withoutBridge.imprimerHtml('<p>')).toBe(false);
  expect(toasts).toEqual([
    "Impression impossible : le pont d'impression a refusé le document.",
    "Impression impossible sur cette version de l'appli : mettez ZUVI Mobile à jour.",
  ]);
});
