import { platform } from '../link/platform';

/** For so long a request may still arrive at the server computer after it has left the phone. */
export const LATE_ARRIVAL_MS = 600_000;
const MINUTE_MS = 60_000;

interface LateSend {
  recordId: string;
  minutes: number;
}

const lateSends = new Set<LateSend>();

/**
 * Remembers that a record has left. Receipts keep the time of that too, but a phone with a wrong clock gets the right time as
 * it goes online, while it sends: here the minutes are counted by a timer. The result forgets a request that surely did not
 * arrive.
 */
export function rememberSend(recordId: string): () => void {
  const send: LateSend = { recordId, minutes: LATE_ARRIVAL_MS / MINUTE_MS };
  const stop = platform.every(MINUTE_MS, () => {
    send.minutes--;
    if (send.minutes === 0) forget();
  });
  const forget = () => {
    stop();
    lateSends.delete(send);
  };
  lateSends.add(send);
  return forget;
}

/** How many minutes the requests for these records may still need. */
export const minutesToArrive = (recordIds: readonly string[]): number =>
  Math.max(0, ...[...lateSends].filter(({ recordId }) => recordIds.includes(recordId)).map(({ minutes }) => minutes));
