import { expect, test } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { printedLines } from '../../../tests/support/printedLines';
import { installPlatform } from '../../link/platform';
import type { SalaryPayment } from './payrollRecords';
import { buildPayslipHtml } from './payslipPrint';

installPlatform(createPhone().platform);

const employee = {
  id: 'E1',
  firstName: 'Solofo',
  lastName: 'Rakotondrabe',
  position: 'driver',
  hireDate: '2024-02-01',
};
const payment: SalaryPayment = {
  id: 'P1',
  employeeId: 'E1',
  period: '2027-02',
  date: '2027-02-27',
  baseSalary: 450_000,
  method: 'bank_transfer',
  bonusTotal: 15_000,
  advanceDeduction: 62_500,
  absenceDeduction: 64_286,
  breakageDeduction: 10_000,
  netAmount: 328_214,
  reference: 'VIR <1>',
  notes: 'Payé en <b>deux</b> fois',
};
const none = { bonuses: [], advances: [], absences: [], deductions: [] };
const own = { employeeId: 'E1', deductedFromPaymentId: 'P1' };

test('the payslip on paper, with the totals that were paid', () => {
  const page = buildPayslipHtml(payment, employee, {
    bonuses: [
      { id: 'B1', employeeId: 'E1', date: '2027-02-10', type: 'holiday', amount: 25_000 },
      { id: 'B2', employeeId: 'E2', date: '2027-02-10', type: 'holiday', amount: 1 },
    ],
    advances: [
      { ...own, id: 'A1', date: '2027-01-20', amount: 62_500, reason: 'Écolage' },
      { ...own, id: 'A2', date: '2027-01-20', amount: 1, deductedFromPaymentId: 'P0' },
    ],
    absences: [
      { ...own, id: 'C1', startDate: '2027-02-27', endDate: '2027-03-01', type: 'sick' },
      { ...own, id: 'C2', startDate: '2027-02-08', endDate: '2027-02-08', type: 'voyage' },
      { ...own, id: 'C3', startDate: '2027-02-15', endDate: '2027-02-17', type: 'sick', isPaid: 1 },
    ],
    deductions: [
      {
        ...own,
        id: 'D1',
        itemName: 'Casier',
        quantity: 3,
        unitPrice: 10_000,
        totalAmount: 10_000,
        splitMonths: 3,
        splitIndex: 3,
      },
      { ...own, id: 'D2', quantity: 12, totalAmount: 9_000 },
    ],
    settings: { name: 'Boissons du Lac', address: 'Ankorondrano', nif: '3000', stat: '46301' },
  });
  expect(printedLines(page)).toMatchInlineSnapshot(`
    [
      "Boissons du Lac",
      "Ankorondrano",
      "NIF: 3000 — STAT: 46301",
      "FICHE DE PAIE",
      "Février 2027",
      "Date: 27/02/2027",
      "Employé",
      "Solofo Rakotondrabe",
      "Poste",
      "Chauffeur",
      "Depuis",
      "01/02/2024",
      "Salaire de base",
      "Salaire mensuel|450 000 Ar",
      "Primes (1)",
      "Date|Type|Description|Montant",
      "10/02/2027|Fête|—|25 000 Ar",
      "Total Primes|15 000 Ar",
      "Avances déduites (1)",
      "Date|Motif|Statut|Montant",
      "20/01/2027|Écolage|Déduite|62 500 Ar",
      "Total Avances|-62 500 Ar",
      "Absences déduites (16 071 Ar/jour sur 28 jours)",
      "Période|Type|Jours|Montant",
      "27/02/2027 — 01/03/2027|Maladie|3 j|-48 214 Ar",
      "08/02/2027 — 08/02/2027|voyage|1 j|-16 071 Ar",
      "Total Déduction absences|-64 286 Ar",
      "Casse / Manque (2)",
      "Article|Qté|P.U.|Tranche|Montant",
      "Casier|3|10 000 Ar|3/3|-10 000 Ar",
      "—|12|0 Ar|—|-9 000 Ar",
      "Total Casse / Manque|-10 000 Ar",
      "Récapitulatif",
      "Salaire de base|450 000 Ar",
      "+ Primes|+15 000 Ar",
      "− Avances|-62 500 Ar",
      "− Absences|-64 286 Ar",
      "− Casse/Manque|-10 000 Ar",
      "MONTANT NET À PAYER|328 214 Ar",
      "Mode de paiement: Virement — Réf: VIR &lt;1&gt;",
      "Notes: Payé en &lt;b&gt;deux&lt;/b&gt; fois",
      "Signature employé",
      "Signature employeur",
      "Imprimé le 04/01/2027 à 08:00",
    ]
  `);
  expect(page).toContain('VIR &lt;1&gt;');
  expect(page).toContain('Payé en &lt;b&gt;deux&lt;/b&gt; fois');
});

test('nothing deducted, no settings read: only what there is', () => {
  const plain = { ...payment, period: null, bonusTotal: 0, advanceDeduction: 0, absenceDeduction: 0, notes: null };
  const custom = { ...employee, position: 'other', customPosition: 'Convoyeur', hireDate: null };
  const page = buildPayslipHtml({ ...plain, breakageDeduction: null, netAmount: -5, reference: null }, custom, none);
  expect(printedLines(page)).toMatchInlineSnapshot(`
    [
      "Entreprise",
      "FICHE DE PAIE",
      "Février 2027",
      "Date: 27/02/2027",
      "Employé",
      "Solofo Rakotondrabe",
      "Poste",
      "Convoyeur",
      "Depuis",
      "—",
      "Salaire de base",
      "Salaire mensuel|450 000 Ar",
      "Primes (0)",
      "Aucune prime pour cette période",
      "Avances déduites (0)",
      "Aucune avance déduite",
      "Récapitulatif",
      "Salaire de base|450 000 Ar",
      "MONTANT NET À PAYER|-5 Ar",
      "Mode de paiement: Virement",
      "Signature employé",
      "Signature employeur",
      "Imprimé le 04/01/2027 à 08:00",
    ]
  `);
});

test('what no record explains, or none that is still tied to the payslip, stands there as one amount', () => {
  const lines = printedLines(buildPayslipHtml(payment, employee, none));
  expect(lines).toEqual(expect.arrayContaining(['Total Primes|15 000 Ar', 'Total Avances|-62 500 Ar']));
  expect(lines).toEqual(expect.arrayContaining(['Déduction absences|-64 286 Ar', 'Déduction casse/manque|-10 000 Ar']));
});
