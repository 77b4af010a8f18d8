import type { Business } from '../../dev-server/core';

/** A balance on which the user of a sheet acts. */
export interface Balance {
  /** As the screen tells it. */
  shown: RegExp;
  /** As it is. */
  now(business: Business): number;
  /** The request that reads it. */
  path: string;
}

/** What its user has before him when he presses. */
export interface Seen {
  /** Nothing when he knows that it may be old. */
  balance?: number;
  /** What he records with the press. */
  isRecorded(): boolean;
  /** What he has sent before and may have been recorded, as he knows. */
  inDoubt(): number;
}

/** Tells when money is recorded on a balance that was past, and its user did not know. */
export function watchBalance(business: Business, { now, path }: Balance, wrong: string[]) {
  /** What others have taken off, and no read has brought to the phone: a record that cannot be read is believed. */
  let unread = 0;
  let seen: Seen | undefined;
  let unreadThen = 0;
  const { handle } = business;
  business.handle = async (envelope, route) => {
    const press = seen;
    const balance = now(business);
    const gap = (press?.balance ?? balance) - balance;
    const isPast = gap !== 0 && !press!.isRecorded() && ![0, unread, unreadThen].includes(gap - press!.inDoubt());
    const before = unread;
    const answer = await handle(envelope, route);
    if (isPast && press!.isRecorded()) wrong.push(`He saw a balance of ${press!.balance}, and it was ${balance}`);
    const isRead = envelope.path.includes(path) && answer.status === 200 && !answer.lost && !business.levers.mute;
    if (isRead) unread -= before;
    return answer;
  };
  return {
    press(what: Seen): void {
      seen = what;
      unreadThen = unread;
    },
    async changeElsewhere(change: () => Promise<unknown>): Promise<void> {
      const before = now(business);
      await change();
      unread += before - now(business);
    },
  };
}
