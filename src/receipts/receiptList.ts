import { parseList, recordsOf } from '../kit/reads/recordValues';
import { platform } from '../link/platform';
import { safely } from '../link/safely';
import type { OfflinePayment } from './offlinePayment';
import { copyList, RECEIPTS_KEY } from './receiptsCopy';

/* The receipts of all users of this phone: one text in local storage. */

const QUARANTINE_KEY = `${RECEIPTS_KEY}.illisible.`;

/** To show. Whoever changes the list starts from `receiptsToChange`. */
export const readOfflinePayments = (): OfflinePayment[] => receiptsToChange() ?? [];

/** Null while the phone refuses to read them: writing a changed list would then replace them all. */
export function receiptsToChange(): OfflinePayment[] | null {
  let text: string | null;
  try {
    text = platform.local.read(RECEIPTS_KEY);
  } catch {
    return null;
  }
  const receipts = parseReceipts(text);
  if (!receipts) quarantine(text!);
  return receipts ?? [];
}

/** False when local storage refuses the list: it then keeps the one before. */
export function writeOfflinePayments(receipts: readonly OfflinePayment[]): boolean {
  const json = JSON.stringify(receipts);
  try {
    platform.local.write(RECEIPTS_KEY, json);
  } catch {
    return false;
  }
  copyList(json);
  return true;
}

export const encaissementsIllisibles = (): boolean => parseReceipts(receiptsText()) === null;

/** The stored text; null when there is none, or the phone refuses to read it. */
export const receiptsText = (): string | null => safely(() => platform.local.read(RECEIPTS_KEY)) ?? null;

/** Null when the text is no list. Without a text there are no receipts. */
export function parseReceipts(text: string | null): OfflinePayment[] | null {
  if (!text) return [];
  const parsed = safely((): unknown => JSON.parse(text));
  if (!Array.isArray(parsed)) return null;
  return recordsOf<OfflinePayment>(parsed).map((receipt) => ({
    ...receipt,
    reconciliations: parseList(receipt.reconciliations),
  }));
}

let lastQuarantined: string | undefined;

/** Keeps an unreadable text, once, for somebody who can repair it by hand. */
export function quarantine(text: string): void {
  safely(() => {
    const isKept = safely(() =>
      platform.local.keys().some((key) => key.startsWith(QUARANTINE_KEY) && platform.local.read(key) === text),
    );
    if (isKept ?? text === lastQuarantined) return;
    lastQuarantined = text;
    const stamp = new Date(platform.now()).toISOString().replace(/[-:.]/g, '');
    platform.local.write(QUARANTINE_KEY + stamp, text);
  });
}
