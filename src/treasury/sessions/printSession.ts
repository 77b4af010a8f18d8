/**
 * The ticket of a cash-box session, with what has to be read for it. Nothing is printed without that: a movement that is
 * missing shows as money too much, or too little.
 */
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { lirePageParDate } from '../../kit/reads/pagesParDate';
import { queryCollection } from '../../kit/reads/reads';
import { isTrue } from '../../kit/reads/recordValues';
import { afficherErreurImpression } from '../../kit/toast';
import { platform } from '../../link/platform';
import { currentUser } from '../../link/session';
import type { Treasury, TreasuryMovement, TreasuryReceipt } from '../treasuryRecord';
import { newestFirst, readTreasury } from '../useTreasuries';
import { closingPreviewTicket, sessionTicket } from './session';
import { printTreasuryReceipt, type TreasuryReceiptTicket } from './treasuryTicket';

export type TicketPaper = '58mm' | '88mm';

/** Of the open session, or of the last closing. `shown`: the treasury as the page knows it. */
export const printSessionReceipt = (shown: Treasury, paper: TicketPaper): Promise<void> =>
  print(paper, async () => {
    const [treasury, movements] = await readNow(shown);
    const closings = { where: { treasuryId: shown.id }, orderBy: '-closedAt', limit: 1 };
    const [closing] = await queryCollection<TreasuryReceipt>('treasury_receipts', closings).catch((error) => {
      // The ticket of an open session only refers to the last closing.
      if (isTrue(treasury.isOpen)) return [];
      throw error;
    });
    return sessionTicket(treasury, movements, closing);
  });

/** Of a closing that is not sent yet. */
export const printClosingPreview = (
  shown: Treasury,
  found: Pick<TreasuryReceiptTicket, 'actualBalance' | 'denominations'>,
  paper: TicketPaper,
): Promise<void> =>
  print(paper, async () => {
    const { fullName, username } = currentUser() ?? {};
    const closing = {
      ...found,
      closedAt: new Date(platform.now()).toISOString(),
      closedByUserName: fullName || username || '—',
    };
    return closingPreviewTicket(...(await readNow(shown)), closing);
  });

async function print(paper: TicketPaper, read: () => Promise<TreasuryReceiptTicket>): Promise<void> {
  try {
    printTreasuryReceipt(await read(), paper);
  } catch (error) {
    // Each line is translated by itself.
    afficherErreurImpression(['Impression impossible.', texteErreurLecture(error)].join('\n'));
  }
}

/** The balance belongs to the movements: the page may show an older one. */
const readNow = (shown: Treasury) => Promise.all([readTreasury(shown.id), readSession(shown)]);

const PAGE_SIZE = 500;

/** All that was recorded since the day of the opening: in pages, for a bank account can stay open for years. */
async function readSession({ id, openedAt }: Treasury): Promise<readonly TreasuryMovement[]> {
  const where = { treasuryId: id, ...(openedAt ? { createdAt: { $gte: openedAt.slice(0, 10) } } : {}) };
  const deja: TreasuryMovement[] = [];
  for (;;) {
    const page = await lirePageParDate({ table: 'treasury_movements', where, deja, taille: PAGE_SIZE });
    deja.push(...page.nouveaux);
    if (page.fin || page.nouveaux.length === 0) return newestFirst(deja);
  }
}
