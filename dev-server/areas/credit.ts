import type { Client } from '../../src/client-records/clientRecord';
import { roundToCent, toNumber } from '../../src/kit/cents';
import { formatAriary } from '../../src/kit/formats';
import { isLive, lignesDocument, type SlipDocument, valeurLigneTtc } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import type { Row } from '../table';
import type { DeliveryNote } from './deliveryNotes';
import { type Slip, slipBook } from './slipBook';

/** One document that a customer still has to pay: its goods and its packaging. */
interface Debt {
  label: string;
  date?: string | null;
  merch: number;
  pkg: number;
}

interface Question {
  clientId?: string;
  /** Of the order that is about to be recorded. */
  orderMerchandiseAmount?: number;
  orderPackagingAmount?: number;
  detail?: boolean;
}

/** What customers owe, against what they may owe. */
export function credit(office: Office) {
  const book = creditBook(office);
  office.call<Question>('POST /_operations/client-encours', ({ body }) => book.outstanding(body));
  office.call<Question>('POST /_operations/client-ceilings', ({ body }) => book.ceilings(body));
}

export function creditBook(office: Office) {
  const { collection } = office;
  const clients = collection<Client>('clients');
  const slips = collection<Slip>('settlement_slips');
  const notes = collection<DeliveryNote>('delivery_notes');
  const invoices = collection<SlipDocument & Row>('invoices');
  const book = slipBook(office);

  const debtsOf = (clientId: string) => {
    const where = { clientId };
    return {
      slips: slips
        .query({ where })
        .filter(isLive)
        .map((slip): Debt => {
          const { nu, emb } = book.balances(slip);
          return { label: slip.number ?? slip.id, date: slip.date, merch: nu, pkg: emb };
        }),
      // A note whose invoice was cancelled is never invoiced again.
      pendingBls: notes.query({ where: { ...where, status: 'pending', invoiceId: null } }).map(debtOf),
      freeInvoices: invoices.query({ where: { ...where, settlementSlipId: null } }).map(debtOf),
    };
  };

  const outstanding = ({ clientId = '' }: Question) => {
    const debts = debtsOf(clientId);
    const { merch, pkg } = total(Object.values(debts).flat());
    return {
      merchandiseOutstanding: merch,
      packagingOutstanding: pkg,
      slipCount: debts.slips.length,
      pendingBLCount: debts.pendingBls.length,
      freeInvoiceCount: debts.freeInvoices.length,
    };
  };

  const ceilings = ({ clientId = '', orderMerchandiseAmount = 0, orderPackagingAmount = 0, detail }: Question) => {
    const client = clients.get(clientId);
    const debts = debtsOf(clientId);
    const { merch, pkg } = total(Object.values(debts).flat());
    const goods = against(client?.merchandiseCeiling, merch, orderMerchandiseAmount);
    const packaging = against(client?.packagingCeiling, pkg, orderPackagingAmount);
    // The order will open one more slip.
    const count = debts.slips.length;
    const slipLimit = against(
      client?.outstandingDeliveryLimit,
      count,
      Number(orderMerchandiseAmount + orderPackagingAmount > 0),
    );

    const errors = [
      goods.exceeded &&
        `Plafond marchandise (NU) dépassé : encours ${formatAriary(merch)}, plafond ${formatAriary(goods.ceiling)}.`,
      packaging.exceeded &&
        `Plafond emballage dépassé : encours ${formatAriary(pkg)}, plafond ${formatAriary(packaging.ceiling)}.`,
      slipLimit.exceeded && `Limite de bordereaux en cours atteinte : ${count} en cours, limite ${slipLimit.ceiling}.`,
    ].filter(Boolean);
    return {
      merchandiseOutstanding: merch,
      packagingOutstanding: pkg,
      totalOutstanding: roundToCent(merch + pkg),
      merchandiseCeiling: goods.ceiling,
      packagingCeiling: packaging.ceiling,
      activeBordereauLimit: slipLimit.ceiling,
      activeBordereauCount: count,
      merchandiseExceeded: goods.exceeded,
      packagingExceeded: packaging.exceeded,
      bordereauLimitExceeded: slipLimit.exceeded,
      errors,
      ...(detail && { breakdown: { ...debts, totals: totalsOf(debts) } }),
    };
  };

  return { outstanding, ceilings };
}

/** Goods with their tax and the delivery fee; deposits. */
function debtOf({ number = '', date, deliveryFee, ...document }: DeliveryNote | SlipDocument): Debt {
  const lines = lignesDocument(document);
  const value = (packaging: boolean) =>
    lines
      .filter(({ type }) => (type === 'packaging') === packaging)
      .reduce((sum, line) => sum + valeurLigneTtc(line), 0);
  return {
    label: number,
    date,
    merch: roundToCent(value(false) + toNumber(deliveryFee)),
    pkg: roundToCent(value(true)),
  };
}

function total(debts: readonly Debt[]) {
  const sum = (part: 'merch' | 'pkg') => roundToCent(debts.reduce((all, debt) => all + debt[part], 0));
  return { merch: sum('merch'), pkg: sum('pkg') };
}

function totalsOf({ slips, pendingBls, freeInvoices }: Record<'slips' | 'pendingBls' | 'freeInvoices', Debt[]>) {
  const [onSlips, onNotes, onInvoices] = [total(slips), total(pendingBls), total(freeInvoices)];
  return {
    slipsMerch: onSlips.merch,
    slipsPkg: onSlips.pkg,
    pendingBlsMerch: onNotes.merch,
    pendingBlsPkg: onNotes.pkg,
    freeInvoicesMerch: onInvoices.merch,
    freeInvoicesPkg: onInvoices.pkg,
  };
}

/** A ceiling may be reached, not passed. */
function against(ceiling: number | null | undefined, owed: number, added: number) {
  return { ceiling: ceiling ?? null, exceeded: ceiling != null && roundToCent(owed + added) > ceiling };
}
