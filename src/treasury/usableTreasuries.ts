/** Which treasury takes the money of a payment, by the way it is paid. */
import { isTrue } from '../kit/reads/recordValues';
import type { Treasury } from './treasuryRecord';

const TYPE_BY_METHOD = { cash: 'cash', mobile_money: 'mobile_money', check: 'bank', transfer: 'bank' } as const;
export type PayingMethod = keyof typeof TYPE_BY_METHOD;

/** Cash goes only into a cash box that the user opened; the accounts take money at any time. */
export function caissesUtilisables(
  treasuries: readonly Treasury[],
  method: PayingMethod,
  userId: string | null | undefined,
): Treasury[] {
  if (!userId) return [];
  // A way to pay that this phone does not know is one of the bank's.
  const wanted = TYPE_BY_METHOD[method] ?? 'bank';
  return treasuries.filter(
    ({ type, isOpen, openedByUserId }) =>
      type === wanted && (method !== 'cash' || (isTrue(isOpen) && openedByUserId === userId)),
  );
}

/** The id of the preferred treasury when it is usable, else of the one that goes without saying; else empty. */
export function choisirCaisseParDefaut(usable: readonly Treasury[], preferredId: string, method: PayingMethod): string {
  if (usable.some(({ id }) => id === preferredId)) return preferredId;
  const [first] = usable;
  return first && (usable.length === 1 || method === 'cash') ? first.id : '';
}
