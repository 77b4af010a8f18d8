import type { Movement, Treasury } from '../../dev-server/areas/cashBook';
import type { Slip } from '../../dev-server/areas/slipBook';
import type { Payment } from '../../dev-server/areas/slipPayments';
import type { Business } from '../../dev-server/core';
import type { Row } from '../../dev-server/table';
import { lignesDocument, type SlipDocument } from '../../src/slips/slipRecord';
import { paymentMonth, type SalaryAdvance, type SalaryPayment, sumOf } from '../../src/staff/payroll/payrollRecords';
import { supplierContradictions } from './supplierBooks';

/**
 * Where slips, payments, pay, treasuries and their movements contradict one another: nowhere, whatever was recorded, once each
 * advance and payslip that was begun is finished.
 */
export function contradictions(business: Business): string[] {
  const movements = business.collection<Movement>('treasury_movements').rows();
  const payments = business.collection<Payment>('payments').rows();
  const slips = business.collection<Slip>('settlement_slips').rows();
  const wrong = supplierContradictions(business);
  const check = (what: string, found: number, expected: number) => {
    if (!(Math.abs(found - expected) < 0.005)) wrong.push(`${what}: ${found} instead of ${expected}`);
  };

  for (const treasury of business.collection<Treasury>('treasuries').rows()) {
    let sum = 0;
    for (const { id, treasuryId, type, amount, balance } of movements) {
      if (treasuryId !== treasury.id) continue;
      sum += type === 'in' ? amount : -amount;
      check(`balance of ${treasury.id} after ${id}`, balance, sum);
    }
    check(`balance of ${treasury.id}`, treasury.balance, sum);
  }

  /** What has left the treasuries for a document, and how often money moved for it. */
  const spentOn = (documentId: string) => {
    const own = movements.filter((movement) => movement.documentId === documentId);
    return {
      moves: own.length,
      sum: own.reduce((sum, { type, amount }) => sum + (type === 'out' ? amount : -amount), 0),
    };
  };
  const payslips = business.collection<SalaryPayment & Row>('salary_payments').rows();
  const advances = business.collection<SalaryAdvance & Row>('salary_advances').rows();
  for (const payslip of payslips) {
    const { id, employeeId, treasuryId, netAmount, advanceDeduction } = payslip;
    const month = paymentMonth(payslip);
    const taken = advances.filter(({ deductedFromPaymentId }) => deductedFromPaymentId === id);
    check(`advances of ${id}`, sumOf(taken, 'amount'), advanceDeduction!);
    if (!treasuryId) continue;
    const { moves, sum } = spentOn(id);
    check(`payment of ${id}`, sum, Math.max(netAmount!, 0));
    if (moves > 1) wrong.push(`${id} was paid ${moves} times`);
    const isRival = (other: SalaryPayment) => other.employeeId === employeeId && paymentMonth(other) === month;
    if (payslips.filter(isRival).length > 1) wrong.push(`${employeeId} was paid twice for ${month}`);
  }
  for (const { id, status, treasuryId, amount } of advances) {
    if (status === 'approved' && treasuryId) check(`cash of ${id}`, spentOn(id).sum, amount!);
    if (status === 'cancelled') check(`cash of ${id}`, spentOn(id).sum, 0);
  }

  const onSlips = new Map(slips.flatMap(({ documents }) => documents.map((document) => [document.id, document])));
  for (const { id, treasuryId, amount = 0, isRefund } of payments) {
    const [movement, ...more] = movements.filter(({ documentId }) => documentId === id);
    if (movement?.treasuryId !== treasuryId || more.length > 0) wrong.push(`movement of ${id}`);
    else
      check(
        `movement of ${id}`,
        movement?.type === 'in' ? movement.amount : -movement!.amount,
        isRefund ? -amount : amount,
      );
    if (onSlips.get(id)?.amount !== amount) wrong.push(`${id} on its slip`);
  }
  const paid = [...onSlips.values()].filter(({ treasuryId }) => treasuryId);
  check('payments on slips', paid.length, payments.length);

  for (const { id, documents, totalAmount = 0 } of slips) {
    check(
      `total of ${id}`,
      totalAmount,
      documents.reduce((total, document) => total + due(document), 0),
    );
  }
  return wrong;
}

/** What a document adds to the debt of its slip. */
function due(document: SlipDocument): number {
  const { type, amount = 0, deliveryFee, isRefund } = document;
  if (type === 'payment') return isRefund ? amount : -amount;
  const lines = lignesDocument(document);
  if (lines.length === 0) return amount;
  const value = lines.reduce((sum, { totalPrice = 0, vatRate }) => sum + totalPrice * (1 + (vatRate ?? 0) / 100), 0);
  return type === 'invoice' ? value + (deliveryFee ?? 0) : -value;
}
