import { roundToCent } from '../../src/kit/cents';
import { SIGN_INS } from '../areas/company';
import { calendarOf } from './calendar';
import { NAMED_CUSTOMERS } from './customers';

/** Part of a receipt's money on a slip. */
interface Attempt {
  slipId: string;
  goods: number;
  packaging?: number;
  treasuryId: string;
  status?: 'done' | 'sending' | 'aborted';
  /** The server computer had it, and this phone had lost it. */
  found?: true;
}

interface Content {
  collectedBy?: string;
  daysAgo?: number;
  note?: string;
  attempts?: readonly Attempt[];
  /** A small remainder that entered its treasury, or is on its way there. */
  rounded?: { amount: number; treasuryId: string; status: 'done' | 'sending' };
  /** A small remainder that the closing of this many days ago had counted. */
  counted?: { amount: number; daysAgo: number };
}

/**
 * Cash taken without a link, as the phone of the collector "recouvre" keeps it: one receipt for each state that the page
 * has to show. The business itself knows nothing of them.
 */
export function offlineReceipts(now: number): object[] {
  const { day, today } = calendarOf(now);
  const at = (daysAgo: number, hour: number) => (daysAgo === 0 ? today(hour / 24) : day(daysAgo, hour));
  const sent = new Date(now - 20 * 60_000).toISOString();
  const on = (slipId: string, goods: number, treasuryId = 'T1', others: Partial<Attempt> = {}): Attempt => {
    return { slipId, goods, treasuryId, ...others };
  };

  const receipt = (number: number, clientId: string, amount: number, content: Content = {}) => {
    const { collectedBy = 'recouvre', daysAgo = 1, note, attempts = [], rounded, counted } = content;
    const id = `OFP_${String(number).padStart(20, '0')}`;
    const reconciliations = attempts.map(
      ({ slipId, goods, packaging = 0, treasuryId, status = 'done', found }, index) => {
        const isSending = status === 'sending';
        return {
          sessionId: `${id}-${String(index + 1).padStart(10, 'a')}`,
          slipId,
          slipNumber: slipId.replace('S', 'BRD00'),
          nuAmount: goods,
          embAmount: packaging,
          reconciledAt: isSending ? sent : at(daysAgo, 15),
          status,
          envois: isSending ? { product: sent, ...(packaging > 0 && { packaging: sent }) } : {},
          treasuryId,
          ...(status === 'aborted' && { abandonneeLe: at(daysAgo, 16) }),
          ...(found && { retrouveeAuServeur: true }),
        };
      },
    );
    const settled = [
      ...reconciliations
        .filter(({ status }) => status === 'done')
        .map(({ nuAmount, embAmount }) => nuAmount + embAmount),
      rounded?.status === 'done' ? rounded.amount : 0,
      counted?.amount ?? 0,
    ];
    const reconciledAmount = roundToCent(settled.reduce((sum, part) => sum + part, 0));
    const closing = counted && { montant: counted.amount, cloture: day(counted.daysAgo, 18) };
    return {
      id,
      clientId,
      clientName: NAMED_CUSTOMERS.find((customer) => customer.id === clientId)?.name,
      amount,
      method: 'cash',
      note,
      collectedAt: at(daysAgo, 10),
      collectedByUserId: `U-${collectedBy}`,
      collectedByUserName: SIGN_INS.find(([username]) => username === collectedBy)?.[1],
      status: reconciledAmount >= amount ? 'reconciled' : 'pending',
      reconciledAmount,
      reconciliations,
      ...(rounded && {
        arrondiReste: {
          id: `ARR-${id}`,
          montant: rounded.amount,
          treasuryId: rounded.treasuryId,
          status: rounded.status,
          commenceLe: sent,
          ...(rounded.status === 'done' ? { faitLe: sent } : { envoiLe: sent }),
        },
      }),
      ...(closing && {
        resteCompte: { ...closing, vuLe: sent },
        resteClasse: { ...closing, journalId: `CLA-ARR-${id}`, faitLe: sent },
      }),
    };
  };

  return [
    receipt(1, 'C1', 50_000, { note: 'acompte tournée nord' }),
    receipt(2, 'C3', 75_060),
    receipt(3, 'C7', 112_450_000),
    receipt(4, 'C3', 50_000, { attempts: [on('S11', 30_000)] }),
    receipt(5, 'C1', 60_000, { attempts: [on('S01', 40_000, 'T1', { packaging: 20_000, status: 'sending' })] }),
    receipt(6, 'C5', 42_000.5, { attempts: [on('S18', 30_000), on('S05', 12_000.5)] }),
    // Small remainders: to settle; counted at a closing; on its way; settled; classified.
    receipt(7, 'C1', 30_060, { daysAgo: 0, attempts: [on('S01', 30_000)] }),
    receipt(8, 'C2', 18_075, { daysAgo: 5, attempts: [on('S03', 18_000, 'T4')] }),
    receipt(9, 'C5', 10_040, {
      attempts: [on('S05', 10_000)],
      rounded: { amount: 40, treasuryId: 'T1', status: 'sending' },
    }),
    receipt(10, 'C5', 8_025, {
      attempts: [on('S05', 8_000)],
      rounded: { amount: 25, treasuryId: 'T1', status: 'done' },
    }),
    receipt(11, 'C2', 5_090, {
      daysAgo: 2,
      attempts: [on('S03', 5_000, 'T3')],
      counted: { amount: 90, daysAgo: 1 },
    }),
    // More at the server computer than was received; given up, hence whole again; in euros.
    receipt(12, 'C3', 20_000, { attempts: [on('S11', 20_000), on('S21', 10_000, 'T1', { found: true })] }),
    receipt(13, 'C1', 15_000, { attempts: [on('S02', 15_000, 'T1', { status: 'aborted' })] }),
    receipt(14, 'C5', 12_030, { attempts: [on('S05', 12_000, 'T7')] }),
    // Another user's, and one so old that the next opening of the page drops it.
    receipt(15, 'C1', 9_000, { collectedBy: 'caisse' }),
    receipt(16, 'C1', 7_000, { daysAgo: 91, attempts: [on('S15', 7_000)] }),
  ];
}
