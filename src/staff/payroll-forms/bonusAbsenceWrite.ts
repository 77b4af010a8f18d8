import { recordDocument } from '../../journal/record';
import type { Press } from '../../journal/useGuardedSend';
import { documentPresent } from '../../journal/verifierEnregistrement';
import { apiRequest } from '../../link/apiRequest';
import { currentUser } from '../../link/session';
import { currencyOf, type Employee } from '../employeeRecord';
import { readLive } from '../payroll/payrollReads';
import { type Absence, type Bonus, monthOf } from '../payroll/payrollRecords';
import { changeRecord, isWanted, MSG_GONE, MSG_NEVER_RECEIVED, unreadable, writeEntry } from './entryWrite';
import { isBeingDeducted } from './payslipWrite';

/** What is typed into the sheet, whichever of the two it records. */
export interface BonusAbsenceForm {
  type: string;
  /** Of a bonus. */
  amount: number | '';
  /** The day of a bonus, the first one of an absence. */
  startDate: string;
  endDate: string;
  isPaid: boolean;
  /** The description of a bonus, the reason of an absence. */
  text: string;
}

export type BonusAbsenceKind = 'bonus' | 'absence';

interface Kind {
  /** Of the write markers; a change adds "-modif". */
  marker: string;
  collection: string;
  prefix: string;
  /** The field that holds the text. */
  textField: string;
  fields(form: BonusAbsenceForm): object;
}

export const WRITES: Record<BonusAbsenceKind, Kind> = {
  bonus: {
    marker: 'prime',
    collection: 'bonuses',
    prefix: 'BO',
    textField: 'description',
    fields: ({ type, amount, startDate }) => {
      return { date: startDate, amount: Number(amount), type, period: monthOf(startDate) };
    },
  },
  absence: {
    marker: 'absence',
    collection: 'absences',
    prefix: 'AB',
    textField: 'reason',
    fields: ({ type, startDate, endDate, isPaid }) => ({ startDate, endDate, type, isPaid }),
  },
};

/** What is wrong with the form, if anything. `stored`: the record that it changes. */
export function bonusAbsenceRefusal(
  kind: BonusAbsenceKind,
  { startDate, endDate, amount }: BonusAbsenceForm,
  stored?: Bonus | Absence,
): string | undefined {
  if (!startDate) return 'Date requise';
  if (kind === 'bonus') return Number(amount) > 0 ? undefined : 'Montant doit être > 0';
  if (!endDate || endDate < startDate) return 'La date de fin doit être ≥ date de début';
  return stored && 'deductedFromPaymentId' in stored && stored.deductedFromPaymentId ? MSG_DEDUCTED : undefined;
}

const MSG_DEDUCTED = 'Cette absence est déjà liée à un paiement de salaire et ne peut être modifiée.';

/**
 * Gives false when an earlier entry turns out to be recorded: this one has not been sent. An equal one counts as this one only
 * when it left after `openedAt`, in ms, when the sheet was opened: else a second one may be meant.
 */
export async function recordBonusAbsence(
  press: Press,
  kind: BonusAbsenceKind,
  form: BonusAbsenceForm,
  employee: Employee,
  openedAt: number,
): Promise<boolean> {
  const { marker: type, collection, prefix, textField, fields } = WRITES[kind];
  const [text, user] = [form.text.trim(), currentUser()];
  const record = {
    employeeId: employee.id,
    ...fields(form),
    ...(text && { [textField]: text }),
    ...(kind === 'bonus' && { currency: currencyOf(employee) }),
  };
  const author = { createdBy: user?.id, createdByName: user?.fullName || user?.username };
  const { outcome, sentAt = '' } = await recordDocument(press, type, employee.id, {
    entry: { signature: JSON.stringify(record) },
    find: (_, { id }) => documentPresent(collection, prefix + id),
    send: (idempotencyKey, { id, date }) =>
      apiRequest(`/${collection}`, {
        method: 'POST',
        idempotencyKey,
        body: { id: prefix + id, ...record, createdAt: date, updatedAt: date, ...author },
      }),
    neverReceived: MSG_NEVER_RECEIVED,
  });
  return outcome === 'recorded' || (outcome === 'same' && Date.parse(sentAt) >= openedAt);
}

/**
 * A payslip may have deducted an absence since the page was read: it is read again first. Gives false when an earlier change was
 * finished, nothing when the press has passed.
 */
export async function changeBonusAbsence(
  press: Press,
  kind: BonusAbsenceKind,
  form: BonusAbsenceForm,
  id: string,
): Promise<boolean | undefined> {
  const { marker: type, collection, textField, fields } = WRITES[kind];
  const stored = await readLive<Bonus | Absence>(collection, id).catch(() => {
    throw unreadable(`${type}-modif`, id);
  });
  if (!stored) throw new Error(MSG_GONE);
  const isTaken = kind === 'absence' && isBeingDeducted('absences', stored);
  const refusal = isTaken ? MSG_DEDUCTED : bonusAbsenceRefusal(kind, form, stored);
  if (refusal) throw new Error(refusal);
  if (!isWanted(press)) return undefined;
  const entry = { ...fields(form), [textField]: form.text.trim() || null };
  return writeEntry(press, `${type}-modif`, id, {
    entry,
    // Nothing tells one change from another.
    find: async () => [],
    steps: (change) => [changeRecord(type, collection, id, () => change)],
  });
}
