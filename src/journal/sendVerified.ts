import { platform } from '../link/platform';
import { deliver, pressOn } from './delivery';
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
  /** Whether the record is now as the write makes it. Without it, a lost answer stays in doubt until the next press. */
  isDone?(marker: MarqueEcriture): Promise<ResultatVerification>;
  /** The next attempt after a verified absence goes out under a new key. */
  renewsKey?: boolean;
  /** Where there turns out to be nothing to write, it may end without a request. */
  send(key: string, marker: MarqueEcriture): Promise<unknown>;
  /** The sentence for a write that verifiably never arrived. */
  neverReceived?: string;
}

/**
 * Changes a record that itself shows whether it was changed. The same content goes out again under its key without a question:
 * the server computer takes it once. Ends when the change is made, and fails with the sentence to show.
 */
export async function sendVerified(type: string, id: string, write: VerifiedWrite): Promise<void> {
  const { content, before = null, maxAgeMs = Number.POSITIVE_INFINITY, isDone, renewsKey, send, neverReceived } = write;
  const press = pressOn(type, id);
  const asked = { empreinte: JSON.stringify(content), avantLe: before };
  let marker = lireEcriture(type, id) ?? newMarker();
  const { empreinte, avantLe } = marker.extra ?? {};
  if (hasLeft(marker) && !sameJson(asked, { empreinte, avantLe })) {
    // Were it under way, either could arrive last.
    if (isTravelling(marker)) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
    marker = newMarker();
  }
  marker = majEcriture(type, id, marker);

  const isOld = platform.now() - Date.parse(marker.date) > maxAgeMs;
  const isAbsent = marker.requests[ONE]?.state === 'absent';
  const delivery = await deliver(press, marker, {
    name: ONE,
    repeats: !isOld && !(isAbsent && renewsKey),
    find: isDone && findOne(isDone),
    extra: asked,
    send,
  });
  if (!('error' in delivery)) return;
  if (delivery.became === 'absent' && neverReceived) throw new Error(neverReceived);
  throw delivery.error ?? new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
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
