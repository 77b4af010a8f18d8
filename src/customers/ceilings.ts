import { roundTo } from '../kit/formats';

/** Where a customer stands against his ceilings, as the server computer works it out. Amounts in Ariary. */
export interface ClientCeilings {
  merchandiseOutstanding: number;
  packagingOutstanding: number;
  totalOutstanding: number;
  /** None means no ceiling; 0 is one. */
  merchandiseCeiling: number | null;
  packagingCeiling: number | null;
  /** The customer's `outstandingDeliveryLimit`. */
  activeBordereauLimit: number | null;
  activeBordereauCount: number;
  merchandiseExceeded: boolean;
  packagingExceeded: boolean;
  bordereauLimitExceeded: boolean;
  /** When `detail` was asked for. */
  breakdown?: EncoursBreakdown;
}

/** What the outstanding is made of. */
export interface EncoursBreakdown {
  /** Settlement slips in progress. */
  slips: readonly EncoursBreakdownEntry[];
  /** Delivery notes not invoiced yet. */
  pendingBls: readonly EncoursBreakdownEntry[];
  /** Invoices on no slip. */
  freeInvoices: readonly EncoursBreakdownEntry[];
  totals: EncoursBreakdownTotals;
}

export const countEntries = ({ slips, pendingBls, freeInvoices }: EncoursBreakdown): number =>
  slips.length + pendingBls.length + freeInvoices.length;

export interface EncoursBreakdownEntry {
  label: string;
  date?: string | null;
  /** Goods. */
  merch: number;
  /** Packaging. */
  pkg: number;
}

interface EncoursBreakdownTotals {
  slipsMerch: number;
  slipsPkg: number;
  pendingBlsMerch: number;
  pendingBlsPkg: number;
  freeInvoicesMerch: number;
  freeInvoicesPkg: number;
}

export interface GaugeFigures {
  /** In percent, from 0 to 100. */
  fill: number;
  level: 'normal' | 'high' | 'full';
  available: number;
  excess: number;
}

/** The figures of one gauge: of amounts, or of counted slips. */
export function gaugeFigures(outstanding: number, ceiling: number): GaugeFigures {
  const share = ceiling > 0 ? (outstanding * 100) / ceiling : outstanding > 0 ? 100 : 0;
  const fill = Math.max(0, Math.min(100, share));
  return {
    fill,
    level: fill > 90 ? 'full' : fill > 70 ? 'high' : 'normal',
    available: Math.max(0, roundTo(ceiling - outstanding)),
    excess: Math.max(0, roundTo(outstanding - ceiling)),
  };
}

/**
 * Whether a document would take a customer above his ceiling; reaching it is allowed. The sum is rounded first: the
 * crumbs of its addition are no debt.
 */
export const exceedsCeiling = (outstanding: number, added: number, ceiling: number | null | undefined): boolean =>
  ceiling != null && roundTo(outstanding + added) > ceiling;
