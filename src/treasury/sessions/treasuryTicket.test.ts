import { expect, test } from 'vitest';
import { printedLines } from '../../../tests/support/printedLines';
import { buildTreasuryReceiptHtml, type TreasuryReceiptTicket } from './treasuryTicket';

const ticket: TreasuryReceiptTicket = {
  treasuryName: 'Caisse <Nord> & Fils',
  treasuryType: 'mobile_money',
  openedAt: '2025-03-12T08:00',
  initialBalance: 50_000,
  expectedBalance: 62_000,
  actualBalance: 62_000,
  difference: 0,
  totalIn: 15_000,
  totalOut: 3_000,
  movements: [],
};
const printed = (fields: Partial<TreasuryReceiptTicket>) =>
  printedLines(buildTreasuryReceiptHtml({ ...ticket, ...fields }, '58mm'));

test('the ticket of an open session', () => {
  const page = buildTreasuryReceiptHtml(ticket, '88mm');
  expect(page).toContain('<title>Fiche de recette - Caisse &lt;Nord&gt; &amp; Fils</title>');
  expect(printedLines(page).slice(0, -2)).toEqual([
    ...['ZUVI', 'DISTRIBUTION', 'FICHE DE RECETTE', 'Mob. Money', 'Caisse &lt;Nord&gt; &amp; Fils'],
    ...['Ouverture', 'Date|12/03/25 08:00', 'Par|—', 'Solde initial|50 000 Ar'],
    ...['Mouvements', 'Aucun mouvement'],
    ...['Solde initial|50 000 Ar', '+ Total entrées|15 000 Ar', '− Total sorties|3 000 Ar'],
    ...['= Solde attendu|62 000 Ar', 'Solde réel (compté)|62 000 Ar', 'Aucun écart|+0 Ar'],
    ...['Caissier(ère)', 'Responsable'],
  ]);
});

test('the ticket of a closing tells the gap and the banknotes', () => {
  const lines = printed({
    closedAt: '2025-03-12T18:40',
    closedByUserName: 'Awa',
    currency: 'MGA',
    difference: -50.5,
    receiptId: 'R7',
    denominations: [
      { value: 20_000, qty: 3, label: '20 000 Ar' },
      { value: 500, qty: 0, label: '500 Ar' },
      { value: 200, qty: 10, label: '200 Ar' },
    ],
  });
  expect(lines).toEqual(
    expect.arrayContaining([
      ...['Mob. Money · Clôture 12/03/25 18:40', 'Clôture', 'Date|12/03/25 18:40', 'Par|Awa'],
      ...['20 000 Ar|× 3|60 000 MGA', '200 Ar|× 10|2 000 MGA', 'Total compté||62 000 MGA'],
      ...['Manque|-50 MGA', 'Réf : R7'],
    ]),
  );
  expect(lines).not.toContain('500 Ar|× 0|0 MGA');
  expect(printed({ difference: 12 })).toContain('Excédent|+12 Ar');
});

test.each([
  [60, 'Solde initial|50 000 Ar'],
  [61, '… et 1 autre'],
  [65, '… et 5 autres'],
])('of %i movements 60 are printed, then "%s"', (count, next) => {
  const movement = { date: '2025-03-12T09:05', type: 'out', amount: 1_500, description: 'Monnaie' } as const;
  const lines = printed({ movements: Array(count).fill(movement) });
  const row = '09:05|Sortie|Monnaie|−1 500 Ar';
  expect(lines).toContain(`Mouvements (${count})`);
  expect(lines.filter((line) => line === row)).toHaveLength(60);
  expect(lines[lines.lastIndexOf(row) + 1]).toBe(next);
});
