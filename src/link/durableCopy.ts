import { type CopieDurable, isSequenceNumber, type MagasinDurable, ouvrirMagasinDurable } from './durableDatabase';
import { platform } from './platform';
import { safely } from './safely';
import { waitAtMost } from './waitAtMost';

const WAIT_MAX_MS = 5_000;
/** An operation of the database that has not answered by then is given up, so that the next one gets its turn. */
const STEP_MAX_MS = 30_000;

let opened: { magasin: MagasinDurable | null } | undefined;

/** Null on a phone without a database: what must last is in local storage alone. */
export function magasinDurable(): MagasinDurable | null {
  opened ??= { magasin: safely(() => ouvrirMagasinDurable()) ?? null };
  return opened.magasin;
}

/**
 * Local storage reaches the disk some seconds late; the database at once. So each list that local storage accepts is copied
 * there under a growing number, and who must know that it is safe waits for the copy. `key`: of the list in local storage,
 * and of its copy.
 */
export function createDurableCopy(key: string) {
  const numberKey = `${key}.seq`;

  // ---------- Numbers ----------

  /** The last number given to a list in this run, or taken over from an earlier one. */
  let lastNumber = 0;
  /** The highest number known to be in the copy. */
  let confirmed = 0;

  const lastSequenceNumber = () => lastNumber;

  function storedSequenceNumber(): number {
    const stored = Number(safely(() => platform.local.read(numberKey)));
    return isSequenceNumber(stored) ? stored : 0;
  }

  const storeSequenceNumber = (number: number) => platform.local.write(numberKey, String(number));

  /** Lists written from now on get higher numbers than this one. */
  function continueFrom(number: number): void {
    lastNumber = Math.max(lastNumber, number);
  }

  /** The copy is known to hold this list, or a newer one. */
  function confirmCopy(number: number): void {
    confirmed = Math.max(confirmed, number);
  }

  // ---------- Writing ----------

  /** The newest list that is not known to be copied. */
  let pending: CopieDurable | undefined;
  /** Takes over what an earlier run copied; absent once that has been done, or when nobody asked for it. */
  let takeOver: ((copy: CopieDurable | null) => void) | undefined;
  /** All that is done with the database, one step after the other. It never fails. */
  let chain: Promise<unknown> = Promise.resolve();

  /** Numbers the list text that local storage has just accepted, and has it copied. */
  function copyList(json: string): void {
    if (!magasinDurable()) return;
    continueFrom(Math.max(storedSequenceNumber(), lastNumber, confirmed) + 1);
    // Next to a copy that nobody has read, a stored number would make this list look newer than what it lacks.
    if (!takeOver) safely(() => storeSequenceNumber(lastNumber));
    planifierCopieDurable({ seq: lastNumber, json });
  }

  function planifierCopieDurable(copy: CopieDurable): void {
    if (!magasinDurable()) return;
    if (!pending || pending.seq <= copy.seq) pending = copy;
    addStep();
  }

  /**
   * Reads the copy before anything is written over it, and hands it to `take`. Where either fails, so does the result:
   * each later step then tries both again, and writes nothing until they succeed.
   */
  function readCopyFirst(take: (copy: CopieDurable | null) => void): Promise<void> {
    takeOver = take;
    const reading = chain.then(readCopy);
    chain = waitAtMost(STEP_MAX_MS, reading);
    return reading;
  }

  function addStep(): void {
    chain = chain.then(() => waitAtMost(STEP_MAX_MS, bringUpToDate()));
  }

  async function bringUpToDate(): Promise<void> {
    await readCopy();
    const copy = pending;
    if (!copy || copy.seq <= confirmed) return;
    await magasinDurable()!.ecrire(key, copy);
    confirmCopy(copy.seq);
  }

  async function readCopy(): Promise<void> {
    if (!takeOver) return;
    const copy = await magasinDurable()!.lire(key);
    const take = takeOver;
    // A later step has taken it over while this one was held up.
    if (!take) return;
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
   * Whether the copy holds the last list written in this run. The plain `true` where there is nothing to wait for, or no
   * database: test for it, and go on in the same step.
   */
  function attendreCopieDurable(limitMs = WAIT_MAX_MS): true | Promise<boolean> {
    const target = lastNumber;
    if (!magasinDurable() || target <= confirmed) return true;
    // Tries again what failed.
    addStep();
    return waitForChain(limitMs, () => confirmed >= target);
  }

  /**
   * Whether what an earlier run copied has been taken over, after one more try where that failed. Before it has, the copy
   * may know what nobody else does.
   */
  async function waitForTakeOver(limitMs = WAIT_MAX_MS): Promise<boolean> {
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

  return {
    lastSequenceNumber,
    storedSequenceNumber,
    storeSequenceNumber,
    continueFrom,
    confirmCopy,
    copyList,
    planifierCopieDurable,
    readCopyFirst,
    attendreCopieDurable,
    waitForTakeOver,
    /** The last wait ended because the database failed, not because it was slow. */
    copieDurableRefusee: () => lastWait === 'refus',
  };
}
