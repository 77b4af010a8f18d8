import { platform } from '../link/platform';
import { safely } from '../link/safely';
import { type CopieDurable, isSequenceNumber, type MagasinDurable, ouvrirMagasinDurable } from './durableDatabase';

/*
 * Local storage reaches the disk some seconds late; the database at once. So each list that local storage accepts is
 * copied there under a growing number, and who must know that it is safe waits for the copy.
 */

/** The list in local storage, and its copy in the database. */
export const RECEIPTS_KEY = 'zuvi.mobile.offlinePayments';
const NUMBER_KEY = `${RECEIPTS_KEY}.seq`;

const WAIT_MAX_MS = 5_000;

let opened: { magasin: MagasinDurable | null } | undefined;

/** Null on a phone without a database: its receipts are in local storage alone. */
export function magasinDurable(): MagasinDurable | null {
  opened ??= { magasin: safely(() => ouvrirMagasinDurable()) ?? null };
  return opened.magasin;
}

// ---------- Numbers ----------

/** The last number given to a list in this run, or taken over from an earlier one. */
let lastNumber = 0;
/** The highest number known to be in the copy. */
let confirmed = 0;

export const lastSequenceNumber = () => lastNumber;

export function storedSequenceNumber(): number {
  const stored = Number(safely(() => platform.local.read(NUMBER_KEY)));
  return isSequenceNumber(stored) ? stored : 0;
}

export const storeSequenceNumber = (number: number) => platform.local.write(NUMBER_KEY, String(number));

/** Lists written from now on get higher numbers than this one. */
export function continueFrom(number: number): void {
  lastNumber = Math.max(lastNumber, number);
}

/** The copy is known to hold this list, or a newer one. */
export function confirmCopy(number: number): void {
  confirmed = Math.max(confirmed, number);
}

// ---------- Writing ----------

/** The newest list that is not known to be copied. */
let pending: CopieDurable | undefined;
/** Takes over what an earlier run copied; absent once that has been done, or when nobody asked for it. */
let takeOver: ((copy: CopieDurable | null) => void) | undefined;
/** All that is done with the database, one step after the other. It never fails. */
let chain: Promise<void> = Promise.resolve();

/** Numbers the list text that local storage has just accepted, and has it copied. */
export function copyList(json: string): void {
  if (!magasinDurable()) return;
  continueFrom(Math.max(storedSequenceNumber(), lastNumber, confirmed) + 1);
  // Next to a copy that nobody has read, a stored number would make this list look newer than what it lacks.
  if (!takeOver) safely(() => storeSequenceNumber(lastNumber));
  planifierCopieDurable({ seq: lastNumber, json });
}

export function planifierCopieDurable(copy: CopieDurable): void {
  if (!magasinDurable()) return;
  if (!pending || pending.seq <= copy.seq) pending = copy;
  addStep();
}

/**
 * Reads the copy before anything is written over it, and hands it to `take`. Where either fails, so does the result:
 * each later step then tries both again, and writes nothing until they succeed.
 */
export function readCopyFirst(take: (copy: CopieDurable | null) => void): Promise<void> {
  takeOver = take;
  const reading = chain.then(readCopy);
  chain = reading.catch(() => {});
  return reading;
}

function addStep(): void {
  chain = chain.then(bringUpToDate).catch(() => {});
}

async function bringUpToDate(): Promise<void> {
  await readCopy();
  const copy = pending;
  if (!copy || copy.seq <= confirmed) return;
  await magasinDurable()!.ecrire(RECEIPTS_KEY, copy);
  confirmCopy(copy.seq);
}

async function readCopy(): Promise<void> {
  const take = takeOver;
  if (!take) return;
  const copy = await magasinDurable()!.lire(RECEIPTS_KEY);
  // From here on the copy is known: what `take` writes is numbered and copied like every other list.
  takeOver = undefined;
  try {
    take(copy);
  } catch (error) {
    takeOver = take;
    throw error;
  }
}

// ---------- Waiting ----------

let lastWait: 'lent' | 'refus' | undefined;

/**
 * Whether the copy holds the last list written in this run. The plain `true` without a database: test for it, and go on
 * in the same step.
 */
export function attendreCopieDurable(limitMs = WAIT_MAX_MS): true | Promise<boolean> {
  if (!magasinDurable()) return true;
  const target = lastNumber;
  if (target <= confirmed) return Promise.resolve(true);
  // Tries again what failed.
  addStep();
  return waitForChain(limitMs, () => confirmed >= target);
}

/**
 * Whether what an earlier run copied has been taken over, after one more try where that failed. Before it has, an
 * attempt to settle a receipt may be known to the copy only: nothing is settled.
 */
export async function waitForTakeOver(limitMs = WAIT_MAX_MS): Promise<boolean> {
  if (!takeOver) return true;
  addStep();
  return waitForChain(limitMs, () => !takeOver);
}

function waitForChain(limitMs: number, isReached: () => boolean): Promise<boolean> {
  return new Promise((answer) => {
    const end = (otherwise: typeof lastWait) => {
      lastWait = isReached() ? undefined : otherwise;
      answer(!lastWait);
    };
    const cancel = platform.after(limitMs, () => end('lent'));
    void chain.then(() => {
      cancel();
      end('refus');
    });
  });
}

/** The last wait ended because the database failed, not because it was slow. */
export const copieDurableRefusee = () => lastWait === 'refus';

export const messageEncaissementNonSur = () =>
  copieDurableRefusee()
    ? 'La mémoire interne de ce téléphone refuse d’écrire : cet encaissement n’est pas enregistré, pour ne jamais compter deux fois le même argent. Encaissez-le en ligne, directement sur le bordereau du client, et prévenez le responsable : tant que cette mémoire refuse, ce téléphone ne peut pas encaisser hors ligne.'
    : 'Le téléphone n’a pas pu écrire cet encaissement de façon sûre dans sa mémoire : il n’est pas enregistré. Réessayez ; si cela se répète, redémarrez l’application.';
