/** The ticket of a cash-box session, with what has to be read for it. A failed read prints what is known without it. */
import { queryCollection } from '../kit/reads';
import { platform } from '../link/platform';
import { currentUser } from '../link/session';
import { closingPreviewTicket, sessionTicket } from './session';
import type { Treasury, TreasuryMovement, TreasuryReceipt } from './treasuryRecord';
import { printTreasuryReceipt, type TreasuryReceiptTicket } from './treasuryTicket';

export type TicketPaper = '58mm' | '88mm';

/** Of the open session, or of the last closing. `movements`: the latest ones of the treasury. */
export async function printSessionReceipt(
  treasury: Treasury,
  movements: readonly TreasuryMovement[],
  paper: TicketPaper,
): Promise<void> {
  const [receipt] = await latest<TreasuryReceipt>('treasury_receipts', treasury.id, '-closedAt', 1);
  printTreasuryReceipt(sessionTicket(treasury, movements, receipt), paper);
}

/** Of a closing that is not sent yet. */
export async function printClosingPreview(
  treasury: Treasury,
  found: Pick<TreasuryReceiptTicket, 'actualBalance' | 'denominations'>,
  paper: TicketPaper,
): Promise<void> {
  const movements = await latest<TreasuryMovement>('treasury_movements', treasury.id, '-date', 1000);
  const { fullName, username } = currentUser() ?? {};
  const closing = {
    ...found,
    closedAt: new Date(platform.now()).toISOString(),
    closedByUserName: fullName || username || '—',
  };
  printTreasuryReceipt(closingPreviewTicket(treasury, movements, closing), paper);
}

const latest = <T>(collection: string, treasuryId: string, orderBy: string, limit: number): Promise<T[]> =>
  queryCollection<T>(collection, { where: { treasuryId }, orderBy, limit }).catch(() => []);
