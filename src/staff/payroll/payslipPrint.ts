import { toNumber } from '../../kit/cents';
import { formatAriary, formatDate, formatHeure, formatNombre } from '../../kit/formats';
import { documentHeader, documentPage, documentTable } from '../../kit/printing/documentA4';
import { asPrinted, type Html, html } from '../../kit/printing/htmlTemplate';
import type { CompanySettings } from '../../kit/reads/reads';
import { platform } from '../../link/platform';
import { type Employee, employeeName, employeePosition } from '../employeeRecord';
import { absenceDays, daysInMonth, isPaidAbsence } from './payrollCalc';
import {
  ABSENCE_TYPES,
  BONUS_TYPES,
  bonusMonth,
  dayOf,
  isMonth,
  monthLabel,
  monthOf,
  type PayrollLists,
  paymentMonth,
  SALARY_METHODS,
  type SalaryPayment,
} from './payrollRecords';

type PayslipRecords = Pick<PayrollLists, 'bonuses' | 'advances' | 'absences' | 'deductions'> & {
  settings?: CompanySettings | null;
};

/** The payslip on paper. Its totals are those that were paid, whatever has become of the records behind them. */
export function buildPayslipHtml(payment: SalaryPayment, employee: Employee, records: PayslipRecords): string {
  const name = employeeName(employee);
  const month = paymentMonth(payment);
  const position = employeePosition(employee);
  const isOwn = ({ employeeId }: { employeeId: string }) => employeeId === employee.id;
  const isTaken = (record: { employeeId: string; deductedFromPaymentId?: string | null }) =>
    isOwn(record) && record.deductedFromPaymentId === payment.id;
  const now = new Date(platform.now()).toISOString();
  return documentPage({
    title: `Fiche de paie — ${name}`,
    page: 'A5 portrait',
    margins: '6mm',
    printDelayMs: 200,
    styles: STYLES,
    body: html`${[
      documentHeader(
        companyLines(records.settings ?? {}),
        html`<div class="title">FICHE DE PAIE</div><div>${monthLabel(month)}</div><div class="small">Date: ${formatDate(payment.date)}</div>`,
      ),
      html`<div class="facts">${[
        fact('Employé', asPrinted(name)),
        fact('Poste', position.isOwn ? asPrinted(position.text) : position.text),
        fact('Depuis', formatDate(employee.hireDate)),
      ]}</div>`,
      section('Salaire de base', row('Salaire mensuel', formatAriary(payment.baseSalary))),
      bonusSection(
        payment,
        records.bonuses.filter((bonus) => isOwn(bonus) && bonusMonth(bonus) === month),
      ),
      advanceSection(payment, records.advances.filter(isTaken)),
      absenceSection(
        payment,
        month,
        records.absences.filter((absence) => isTaken(absence) && !isPaidAbsence(absence)),
      ),
      breakageSection(payment, records.deductions.filter(isTaken)),
      summary(payment),
      html`<p>Mode de paiement: <b>${labelIn(SALARY_METHODS, payment.method)}</b>${
        payment.reference && html` — Réf: ${asPrinted(payment.reference)}`
      }</p>`,
      payment.notes && html`<p><b>Notes:</b> ${asPrinted(payment.notes)}</p>`,
      html`<footer><div class="signatures"><div>Signature employé</div><div>Signature employeur</div></div><p class="small">Imprimé le ${formatDate(now)} à ${formatHeure(now)}</p></footer>`,
    ]}`,
  });
}

function companyLines({ name, address, phone, nif, stat }: CompanySettings) {
  const lines = [address && asPrinted(address), phone && html`Tél: ${phone}`, nif && html`NIF: ${nif}`];
  const shown = lines.filter((line): line is Html => Boolean(line));
  // It has no line of its own.
  if (stat) shown.push(html`${shown.pop()} — STAT: ${stat}`);
  return { name: name || html`Entreprise`, lines: shown };
}

// ---------- Sections ----------

function bonusSection({ bonusTotal }: SalaryPayment, bonuses: PayrollLists['bonuses']): Html {
  const rows = bonuses.map(({ date, type, description, amount }) => [
    formatDate(date),
    labelIn(BONUS_TYPES, type),
    description ? asPrinted(description) : '—',
    formatAriary(amount),
  ]);
  return section(
    `Primes (${bonuses.length})`,
    rows.length > 0
      ? table(['Date', 'Type', 'Description', 'Montant'], rows, 'Total Primes', formatAriary(bonusTotal))
      : toNumber(bonusTotal) > 0
        ? row('Total Primes', formatAriary(bonusTotal))
        : empty('Aucune prime pour cette période'),
  );
}

function advanceSection({ advanceDeduction }: SalaryPayment, advances: PayrollLists['advances']): Html {
  const rows = advances.map(({ date, reason, amount }) => [
    formatDate(date),
    reason ? asPrinted(reason) : '—',
    html`<span class="badge">Déduite</span>`,
    formatAriary(amount),
  ]);
  return section(
    `Avances déduites (${advances.length})`,
    rows.length > 0
      ? table(['Date', 'Motif', 'Statut', 'Montant'], rows, 'Total Avances', lost(advanceDeduction))
      : toNumber(advanceDeduction) > 0
        ? row('Total Avances', lost(advanceDeduction))
        : empty('Aucune avance déduite'),
  );
}

function absenceSection(payment: SalaryPayment, month: string, absences: PayrollLists['absences']): Html | false {
  const { baseSalary, absenceDeduction } = payment;
  if (!(toNumber(absenceDeduction) > 0)) return false;
  const monthDays = isMonth(monthOf(month)) ? daysInMonth(month) : 30;
  const dailyRate = toNumber(baseSalary) / monthDays;
  const rows = absences.map((absence) => [
    `${formatDate(dayOf(absence.startDate))} — ${formatDate(dayOf(absence.endDate))}`,
    labelIn(ABSENCE_TYPES, absence.type),
    `${absenceDays(absence)} j`,
    lost(Math.round(dailyRate * absenceDays(absence))),
  ]);
  return section(
    html`Absences déduites <span class="small">(${formatAriary(dailyRate)}/jour sur ${monthDays} jours)</span>`,
    rows.length > 0
      ? table(['Période', 'Type', 'Jours', 'Montant'], rows, 'Total Déduction absences', lost(absenceDeduction))
      : row('Déduction absences', lost(absenceDeduction)),
  );
}

function breakageSection({ breakageDeduction }: SalaryPayment, deductions: PayrollLists['deductions']): Html | false {
  if (!(toNumber(breakageDeduction) > 0)) return false;
  const rows = deductions.map(({ itemName, quantity, unitPrice, splitIndex, splitMonths, totalAmount }) => [
    itemName ? asPrinted(itemName) : '—',
    formatNombre(quantity, 2),
    formatAriary(unitPrice),
    toNumber(splitMonths) > 1 ? `${splitIndex}/${splitMonths}` : '—',
    lost(totalAmount),
  ]);
  return section(
    `Casse / Manque (${deductions.length})`,
    rows.length > 0
      ? table(['Article', 'Qté', 'P.U.', 'Tranche', 'Montant'], rows, 'Total Casse / Manque', lost(breakageDeduction))
      : row('Déduction casse/manque', lost(breakageDeduction)),
  );
}

function summary(payment: SalaryPayment): Html {
  const { baseSalary, bonusTotal, advanceDeduction, absenceDeduction, breakageDeduction, netAmount } = payment;
  const part = (label: string, amount: unknown, write: (amount: number) => Html) =>
    toNumber(amount) > 0 && row(label, write(toNumber(amount)));
  return section('Récapitulatif', [
    row('Salaire de base', formatAriary(baseSalary)),
    part('+ Primes', bonusTotal, (amount) => html`<span class="gain">+${formatAriary(amount)}</span>`),
    part('− Avances', advanceDeduction, lost),
    part('− Absences', absenceDeduction, lost),
    part('− Casse/Manque', breakageDeduction, lost),
    html`<div class="row net ${toNumber(netAmount) < 0 ? 'loss' : 'gain'}"><span>MONTANT NET À PAYER</span><span class="num">${formatAriary(netAmount)}</span></div>`,
  ]);
}

// ---------- Pieces ----------

type Text = Html | string;

const lost = (amount: number | null | undefined): Html => html`<span class="loss">-${formatAriary(amount)}</span>`;

const fact = (label: string, value: Text): Html => html`<div><div class="small">${label}</div><b>${value}</b></div>`;

const section = (title: Text, content: Html | readonly (Html | false)[]): Html =>
  html`<section><h2>${title}</h2>${content}</section>`;

const row = (label: string, value: Text): Html =>
  html`<div class="row"><span>${label}</span><span class="num">${value}</span></div>`;

const empty = (text: string): Html => html`<p class="empty">${text}</p>`;

/** The last column holds amounts. */
function table(heads: readonly string[], rows: readonly (readonly Text[])[], total: string, sum: Text): Html {
  const last = heads.length - 1;
  const end = html`<tr class="total"><td colspan="${last}">${total}</td><td class="num">${sum}</td></tr>`;
  return documentTable(heads, last, [...rows, end]);
}

/** A code that is not in the table is data of another station. */
function labelIn(labels: Record<string, { printed: string }>, code: string | null | undefined): Text {
  return labels[code ?? '']?.printed ?? asPrinted(code ?? '');
}

const STYLES = `
h2{margin:3mm 0 1mm;font-size:8pt}
h2 .small{font-weight:400}
p{margin:2mm 0 0}
.facts{display:flex;gap:4mm;padding:2mm;border:1px solid #dcdfe5}
.facts>*{flex:1}
.row{display:flex;justify-content:space-between;gap:4mm;padding:.8mm 1.2mm;border-bottom:1px solid #dcdfe5}
.net{font-size:10pt;font-weight:700}
.badge{padding:0 1mm;border:1px solid #15803d;color:#15803d}
.gain{color:#15803d}
.loss{color:#b91c1c}
.empty{margin:0;text-align:start}
section:last-of-type,footer{break-inside:avoid}
section:last-of-type~*{break-before:avoid}
.signatures{display:flex;gap:10mm;margin-top:14mm;text-align:center}
.signatures>*{flex:1;border-top:1px solid #111;padding-top:1mm}
`;
