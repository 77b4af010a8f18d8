import { expect, test } from 'vitest';
import type { EditableRecord, PayrollLists } from '../payroll/payrollRecords';
import { employeeRemoval, listedEmployeeRemoval, recordRemoval } from '../payroll/payrollRemovals';
import { type AdvanceForm, advanceRefusal } from './advanceWrite';
import { type BonusAbsenceForm, type BonusAbsenceKind, bonusAbsenceRefusal } from './bonusAbsenceWrite';

const own = { id: 'X1', employeeId: 'E1' };
const advance = (status: string, treasuryId: string | null = null) => ({ ...own, status, treasuryId, amount: 5 });
const DEDUCTED = "Cette avance est déjà déduite d'un paiement de salaire et ne peut être modifiée.";
const PAID_OUT = 'Cette avance est déjà sortie en caisse et ne peut être modifiée. Annulez-la pour la retirer.';

test.each<[string | undefined, Partial<AdvanceForm>, ReturnType<typeof advance>?]>([
  [undefined, {}],
  ['Date requise', { date: '', amount: '' }],
  ['Montant doit être > 0', { amount: '' }],
  ['Montant doit être > 0', { amount: -5 }],
  ['Veuillez sélectionner une caisse', { treasuryId: '' }],
  ['Solde caisse insuffisant', { amount: 1_001 }],
  [undefined, { amount: 1_001, treasuryId: 'T2' }],
  // The list is not asked for a change.
  [undefined, { amount: 1_001 }, advance('pending', 'T1')],
  [undefined, { status: 'cancelled', treasuryId: '' }, advance('pending')],
  [DEDUCTED, { status: 'cancelled' }, advance('deducted', 'T1')],
  [PAID_OUT, { status: 'pending', date: '' }, advance('approved', 'T1')],
  [PAID_OUT, {}, advance('approved', 'T1')],
  [undefined, { status: 'cancelled' }, advance('approved', 'T1')],
  [undefined, {}, advance('approved')],
])('an advance: %s', (refusal, typed, stored) => {
  const form = { date: '2027-01-04', amount: 5, reason: '', status: 'approved', treasuryId: 'T1', ...typed };
  expect(advanceRefusal(form, [{ id: 'T1', balance: 1_000 }], stored)).toBe(refusal);
});

test.each<[string | undefined, BonusAbsenceKind, Partial<BonusAbsenceForm>, object?]>([
  ['Date requise', 'bonus', { startDate: '', amount: 0 }],
  ['Montant doit être > 0', 'bonus', { amount: 0 }],
  [undefined, 'bonus', { endDate: '' }],
  [undefined, 'absence', { amount: '' }],
  ['La date de fin doit être ≥ date de début', 'absence', { endDate: '' }],
  ['La date de fin doit être ≥ date de début', 'absence', { endDate: '2027-01-03' }],
  [
    'Cette absence est déjà liée à un paiement de salaire et ne peut être modifiée.',
    'absence',
    {},
    { deductedFromPaymentId: 'PAY1' },
  ],
])('%s: %s', (refusal, kind, typed, stored) => {
  const day = '2027-01-04';
  const form = { type: 'other', amount: 5, startDate: day, endDate: day, isPaid: false, text: '', ...typed } as const;
  expect(bonusAbsenceRefusal(kind, form, stored && { ...own, ...stored })).toBe(refusal);
});

test('what cannot be deleted says why', () => {
  const bonus = { ...own, date: '2027-01-31' };
  const paid = { ...own, date: '2027-01-28', bonusTotal: 1 };
  const tied = { ...own, deductedFromPaymentId: 'PAY1' };
  const none = { advances: [], bonuses: [], absences: [], payments: [], deductions: [] };
  const employee = { id: 'E1', firstName: 'Soa', lastName: 'Lova' };
  const refusals = (lists: Partial<PayrollLists>, ...entries: EditableRecord[]) =>
    entries.map((entry) => recordRemoval(entry).refusal({ employee, lists: { ...none, ...lists } }));
  const advances = [advance('pending', 'T1'), advance('approved'), advance('deducted'), advance('approved', 'T1')];
  const staff = { employees: [employee], advances: [advance('cancelled')], bonuses: [], payments: [paid, paid] };
  const all = [
    ...advances.flatMap((record) => refusals({ advances: [record] }, { kind: 'advance', record })),
    // As it is stored now, not as the page has shown it.
    ...refusals({ advances: [advances[3]!] }, { kind: 'advance', record: advances[0]! }),
    ...refusals({}, { kind: 'advance', record: advances[0]! }),
    ...refusals(
      {
        bonuses: [bonus],
        payments: [
          { ...paid, bonusTotal: 0 },
          { ...paid, period: '2027-02' },
        ],
      },
      { kind: 'bonus', record: bonus },
    ),
    ...refusals({ bonuses: [bonus], payments: [paid] }, { kind: 'bonus', record: bonus }),
    ...refusals({ absences: [tied] }, { kind: 'absence', record: own }),
    ...refusals({ payments: [{ ...paid, treasuryId: 'T1' }] }, { kind: 'payment', record: paid }),
    employeeRemoval(employee).refusal({ employee, lists: { ...none, deductions: [own] } }),
    employeeRemoval(employee).refusal({ employee, lists: { ...none, absences: [own] } }),
    listedEmployeeRemoval(employee).refusal({ ...staff, advances: [], payments: [] }),
    listedEmployeeRemoval(employee).refusal(staff),
  ];
  expect(all.map((refusal) => (typeof refusal === 'object' ? refusal.message : refusal))).toEqual([
    undefined,
    undefined,
    "Cette avance est déjà déduite d'un salaire.",
    'Cette avance est sortie en caisse. Annulez-la pour la rembourser.',
    'Cette avance est sortie en caisse. Annulez-la pour la rembourser.',
    'gone',
    undefined,
    'Cette prime est incluse dans la fiche de paie 2027-01.',
    'Cette absence est liée à une fiche de paie.',
    'Paiement sorti en caisse — verrouillé (non modifiable).',
    undefined,
    'Cet employé a des données associées (paiements, avances, primes, absences).',
    undefined,
    'Soa Lova a des données associées : 2 paiement(s), 1 avance(s).',
  ]);
});
