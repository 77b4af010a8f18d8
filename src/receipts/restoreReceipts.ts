import { magasinDurable } from '../link/durableCopy';
import type { CopieDurable } from '../link/durableDatabase';
import { platform } from '../link/platform';
import { isOfflinePaymentIntact, type OfflinePayment } from './offlinePayment';
import { parseReceipts, quarantine, receiptsText, writeOfflinePayments } from './receiptList';
import {
  confirmCopy,
  continueFrom,
  copyList,
  lastSequenceNumber,
  planifierCopieDurable,
  RECEIPTS_KEY,
  readCopyFirst,
  storedSequenceNumber,
  storeSequenceNumber,
} from './receiptsCopy';

export type RestoreOutcome = 'sansMagasin' | 'illisible' | 'sansCopie' | 'aJour' | 'fusionne' | 'restaure';

let restoring: Promise<RestoreOutcome> | undefined;

/**
 * Brings the receipts of local storage and their copy together, for an application that was ended within seconds of a
 * write starts with an older list than the copy. Once in a run; the first screen waits for it, though not for ever.
 */
export function restaurerCopieDurable(): Promise<RestoreOutcome> {
  restoring ??= restore();
  return restoring;
}

async function restore(): Promise<RestoreOutcome> {
  if (!magasinDurable()) return 'sansMagasin';
  const atStart = { text: receiptsText(), number: lastSequenceNumber() };
  let outcome: RestoreOutcome = 'illisible';
  try {
    await readCopyFirst((copy) => {
      outcome = bringTogether(copy, atStart);
    });
  } catch {
    // Later steps try again before they write.
  }
  return outcome;
}

interface Start {
  text: string | null;
  number: number;
}

/** Fails when local storage cannot be read, or refuses what only the copy holds: that must not be written over then. */
function bringTogether(copy: CopieDurable | null, atStart: Start): RestoreOutcome {
  const text = platform.local.read(RECEIPTS_KEY);
  const isReadable = parseReceipts(text) !== null;
  const number = storedSequenceNumber();
  const wasWritten = lastSequenceNumber() !== atStart.number;

  // An emptied list is a text too: without one, local storage has lost it.
  const isLost = !(wasWritten ? atStart.text : text);
  const isNewer = copy !== null && (isLost || copy.seq > number || (copy.seq === number && !isReadable));
  if (isNewer && wasWritten) return merge(text, copy, atStart);
  if (copy) confirmCopy(copy.seq);
  if (isNewer) return replace(text, copy);

  if (text && isReadable) {
    // What was written without a stored number gets one now, and so does a list that was never copied.
    if (wasWritten || !copy) copyList(text);
    else if (number > copy.seq) {
      continueFrom(number);
      planifierCopieDurable({ seq: number, json: text });
    }
  }
  return copy ? 'aJour' : 'sansCopie';
}

function replace(text: string | null, { seq, json }: CopieDurable): RestoreOutcome {
  if (!parseReceipts(json)) return 'illisible';
  if (parseReceipts(text) === null) quarantine(text!);
  platform.local.write(RECEIPTS_KEY, json);
  storeSequenceNumber(seq);
  continueFrom(seq);
  return 'restaure';
}

/** The list was written while the copy was being read. Neither holds all: a third one is written, above both. */
function merge(text: string | null, copy: CopieDurable, atStart: Start): RestoreOutcome {
  const copied = parseReceipts(copy.json);
  const local = parseReceipts(text) ?? [];
  const known = parseReceipts(atStart.text) ?? [];
  continueFrom(copy.seq);
  if (!writeOfflinePayments(mergeReceipts(local, copied ?? [], known))) throw new Error('Local storage is full');
  return copied ? 'fusionne' : 'illisible';
}

/**
 * The copy knows better what was settled, unless that has changed on the phone since the start: an attempt that is being
 * sent may be in the copy only, and its money would be paid again. All else is as the phone has it.
 */
function mergeReceipts(
  local: readonly OfflinePayment[],
  copied: readonly OfflinePayment[],
  atStart: readonly OfflinePayment[],
): OfflinePayment[] {
  const copies = byId(copied);
  const earlier = byId(atStart);
  const present = byId(local);
  const merged = local.map((receipt) => {
    const copy = copies.get(receipt.id);
    const before = earlier.get(receipt.id);
    const isSettledSince = before && JSON.stringify(accountOf(receipt)) !== JSON.stringify(accountOf(before));
    return copy && !isSettledSince ? { ...receipt, ...accountOf(copy) } : receipt;
  });
  // A receipt that was deleted since the start stays deleted, if the phone would have let it go.
  const missing = copied.filter(
    (receipt) => !present.has(receipt.id) && !(earlier.has(receipt.id) && isOfflinePaymentIntact(receipt)),
  );
  return [...merged, ...missing];
}

/** What of a receipt tells what has become of its money. */
const accountOf = ({
  status,
  reconciledAmount,
  reconciliations,
  arrondiReste,
  resteCompte,
  resteClasse,
}: OfflinePayment) => ({ status, reconciledAmount, reconciliations, arrondiReste, resteCompte, resteClasse });

const byId = (receipts: readonly OfflinePayment[]) => new Map(receipts.map((receipt) => [receipt.id, receipt]));
