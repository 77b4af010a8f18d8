import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { enteteDocument, pageDocument } from './documentA4';
import { html } from './gabarit';
import { enteteTicket, ligneTicket, pageTicket, piedTicket } from './ticketThermique';

const toasts = vi.hoisted(() => [] as string[]);
vi.mock('./toast', () => ({ afficherErreurImpression: (texte: string) => toasts.push(texte) }));
vi.mock('../translation/page', () => ({
  traduire: (texte: string, langue: string) => `${texte} (${langue})`,
  traduireDocumentHtml: (page: string) => page,
}));

const MALICE = '<img src=x onerror="alert(1)"> & Fils';

beforeEach(() => {
  toasts.length = 0;
});

test('every value inserted into a printed page is text, whatever it holds', () => {
  const pages = [
    pageTicket({
      titre: MALICE,
      papier: '58mm',
      delaiImpressionMs: 300,
      corps: [enteteTicket(MALICE, MALICE), ligneTicket('Client', MALICE), piedTicket(MALICE)],
    }),
    pageDocument({
      titre: MALICE,
      page: 'A5 portrait',
      marges: '6mm',
      delaiImpressionMs: 200,
      corps: [enteteDocument({ nom: MALICE, lignes: [MALICE, undefined, ' '] }, html`<b>${MALICE}</b>`)],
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
  const page = (papier: '58mm' | '88mm') => pageTicket({ titre: '', papier, corps: [], delaiImpressionMs: 350 });
  expect(page('58mm')).toContain('@page{size:58mm auto');
  expect(page('88mm')).toContain('@page{size:88mm auto');
  expect(page('88mm')).toContain('window.print()}catch(e){}},350)');
});

test('the foot of a ticket gives the phone’s own day and hour', () => {
  const pied = piedTicket('Réf : R-7', new Date(2025, 2, 5, 7, 4)).source;
  expect(pied).toContain('Réf : R-7<br>Imprimé le 05/03/2025 à 07:04<br>Application mobile ZUVI');
});

/** A phone whose bridge takes `print`, and the print function on it. */
async function telephone(print?: (...recu: unknown[]) => void) {
  vi.resetModules();
  const phone = createPhone();
  if (print) phone.bridges.ZuviPrint = { print };
  const { installerPlateforme } = await import('../link/plateforme');
  installerPlateforme(phone.plateforme);
  const { imprimerHtml } = await import('./impression');
  return { phone, imprimerHtml };
}

test('the bridge gets the document, its translated title and the paper; an older one does without the paper', async () => {
  const recus: unknown[][] = [];
  const recent = await telephone((...recu) => void recus.push(recu));
  expect(recent.imprimerHtml('<p>', undefined, '88mm')).toBe(true);
  const ancien = await telephone((...recu) => {
    if (recu.length > 2) throw new Error('Method not found');
    recus.push(recu);
  });
  expect(ancien.imprimerHtml('<p>')).toBe(true);
  expect(recus).toEqual([
    ['<p>', 'ZUVI (fr)', '88mm'],
    ['<p>', 'ZUVI (fr)'],
  ]);
  expect(toasts).toEqual([]);
});

test('a document that cannot be printed says why', async () => {
  const refuse = await telephone(() => {
    throw new Error('refused');
  });
  expect(refuse.imprimerHtml('<p>')).toBe(false);
  const sansPont = await telephone();
  expect(sansPont.imprimerHtml('<p>')).toBe(false);
  expect(toasts).toEqual([
    "Impression impossible : le pont d'impression a refusé le document.",
    "Impression impossible sur cette version de l'appli : mettez ZUVI Mobile à jour.",
  ]);
});
