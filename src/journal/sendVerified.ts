import { platform } from '../link/platform';
import {
  hasLeft,
  isTravelling,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  newMarker,
  ONE,
  sameJson,
} from './marker';
import { findOne, MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from './record';
import { answered, ask, erreurPeutEtreEnregistree, type SheetUser, sendRequest, settle } from './sendRequest';
import type { ResultatVerification } from './verifierEnregistrement';

/** After this time a plain write is sent again under a new key, with a new date. */
export const AGE_MAX_ENVOI_SIMPLE = 1_800_000;

export interface VerifiedWrite {
  /** What the user chose, as JSON, without times and history. Another choice is another write. */
  content: unknown;
  /**
   * A value that the write changes when it lands, as it stands now: the `openedAt` of the cash box to open, or whether the
   * record's history holds an entry with the marker's date. When it is no longer what it was at the first send, that send is
   * settled, and this is another write.
   */
  before?: unknown;
  /** Sent again later than this after its first send, it gets a new key and date. */
  maxAgeMs?: number;
  /**
   * How long the server computer knows its key, for a record that would take the change twice: stock that is received. Later
   * than this, or with another content, it is asked about first.
   */
  keyLifeMs?: number;
  /**
   * Whether the record is now as the write makes it: the more of its content is compared, the less can an earlier choice that
   * arrives late pass for this one. Without it, a lost answer stays in doubt until the next press.
   */
  isDone?(marker: MarqueEcriture): Promise<ResultatVerification>;
  /** The next attempt after a verified absence goes out under a new key. */
  renewsKey?: boolean;
  /** Where there turns out to be nothing to write, it may end without a request. */
  send(key: string, marker: MarqueEcriture): Promise<unknown>;
  /** The sentence for a write that verifiably never arrived. */
  neverReceived?: string;
  /** The sentence, as `WriteInDoubt`, while nobody knows what became of the write; else the failure's own. */
  inDoubt?: string;
}

export class WriteInDoubt extends Error {}

/**
 * Changes a record that itself shows whether it was changed. The same content goes out again under its key without a question:
 * the server computer takes it once. Ends when the change is made, and fails with the sentence to show.
 */
export async function sendVerified(press: SheetUser, type: string, id: string, write: VerifiedWrite): Promise<void> {
  try {
    await sendChange(press, type, id, write);
  } catch (error) {
    // Where nothing was sent now, that says nothing about the press before.
    const isInDoubt = erreurPeutEtreEnregistree(error) || error instanceof NothingSent;
    throw isInDoubt && write.inDoubt ? new WriteInDoubt(write.inDoubt) : error;
  }
}

async function sendChange({ isOpen }: SheetUser, type: string, id: string, write: VerifiedWrite): Promise<void> {
  const { content, before = null, maxAgeMs = Number.POSITIVE_INFINITY, keyLifeMs, isDone, renewsKey } = write;
  const press = { type, id, isOpen };
  const find = isDone && findOne(isDone);
  const asked = { empreinte: JSON.stringify(content), avantLe: before };
  const earlier = lireEcriture(type, id) ?? newMarker();
  const { empreinte, avantLe } = earlier.extra ?? {};
  const isOther = hasLeft(earlier) && !sameJson(asked, { empreinte, avantLe });
  const isOld = (limit: number) => platform.now() - Date.parse(earlier.date) > limit;

  if (find && hasLeft(earlier) && keyLifeMs !== undefined && (isOther || isOld(keyLifeMs))) {
    const held = await ask(press, earlier, find);
    if (!held) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
    settle(press, earlier, answered(earlier, held));
    if (held.length > 0) return;
  }
  // Were the earlier one under way, either could arrive last.
  if (isOther && isTravelling(earlier)) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
  const marker = majEcriture(type, id, isOther ? newMarker() : {});
  const isAbsent = marker.requests[ONE]?.state === 'absent';
  const repeats = !isOld(Math.min(maxAgeMs, keyLifeMs ?? maxAgeMs)) && !(isAbsent && renewsKey);
  const outcome = await sendRequest(press, marker, { name: ONE, repeats, find, extra: asked, send: write.send });
  if (!('error' in outcome)) return;
  if (outcome.became === 'absent' && write.neverReceived) throw new Error(write.neverReceived);
  throw outcome.error ?? new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
}

/**
 * For a write that rests on another one: reads the record that an earlier send of (type, id), of which nobody knows what it
 * became, may have changed. Gives nothing when there is none; fails when it cannot be read, or is still under way.
 */
export async function readWhileInDoubt<R>(type: string, id: string, read: () => Promise<R>): Promise<R | undefined> {
  const marker = lireEcriture(type, id);
  if (!marker || !hasLeft(marker)) return undefined;
  const record = isTravelling(marker) ? undefined : await read().catch(() => undefined);
  if (!record) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
  return record;
}
