import { roundToCent, sameAmount, toNumber } from '../kit/cents';
import {
  type ArrondiReste,
  creditReceipt,
  hasSendingReconciliation,
  type OfflinePayment,
  type ResteClasse,
  type ResteCompte,
  resteARapprocher,
} from './offlinePayment';
import { type ChangeOutcome, changeReceipt } from './receiptChanges';
import { nowIso } from './reconciliations';
import { isSmallRemainder } from './smallRemainders';

/*
 * The account of the small remainder of a receipt: rounded off into a cash box, or found to have been counted at a
 * closing. Where the answer is a boolean, false also means that the phone could not write.
 */

export type StartRemainderOutcome =
  { ok: true } | { ok: false; raison: Exclude<ChangeOutcome, 'ok'> | 'pasUnPetitReste' | 'enCours' };

/** Reserves the remainder before its request leaves. A reservation of the same id is taken up again. */
export function startArrondiReste(
  receiptId: string,
  { id, montant, treasuryId }: Pick<ArrondiReste, 'id' | 'montant' | 'treasuryId'>,
  threshold: number,
): StartRemainderOutcome {
  const wanted = roundToCent(toNumber(montant));
  const raison = changeReceipt<'pasUnPetitReste' | 'enCours'>(receiptId, (receipt) => {
    const { arrondiReste } = receipt;
    const remainder = resteARapprocher(receipt);
    if (arrondiReste?.status === 'done') return 'pasUnPetitReste';
    if (hasSendingReconciliation(receipt)) return 'enCours';
    if (!sameAmount(wanted, remainder)) return 'pasUnPetitReste';
    if (arrondiReste?.id === id) {
      if (!sameAmount(arrondiReste.montant, remainder)) return 'pasUnPetitReste';
      return { ...receipt, arrondiReste: { ...arrondiReste, treasuryId } };
    }
    if (!isSmallRemainder(receipt, threshold)) return 'pasUnPetitReste';
    const reserved: ArrondiReste = { id, montant: wanted, treasuryId, status: 'sending', commenceLe: nowIso() };
    return { ...receipt, arrondiReste: reserved };
  });
  return raison === 'ok' ? { ok: true } : { ok: false, raison };
}

/** Before its request is sent; without a time when that surely did not arrive. */
export const noterEnvoiArrondiReste = (receiptId: string, id: string, time?: string): boolean =>
  changeRounding(receiptId, id, (receipt, rounding) =>
    rounding.status === 'sending' ? { ...receipt, arrondiReste: { ...rounding, envoiLe: time } } : 'refuse',
  );

/** The server computer has recorded it, maybe in another cash box. May be repeated. */
export const completeArrondiReste = (receiptId: string, id: string, treasuryId?: string): boolean =>
  changeRounding(receiptId, id, (receipt, rounding) => {
    if (rounding.status === 'done') return 'ok';
    const done: ArrondiReste = {
      ...rounding,
      status: 'done',
      faitLe: nowIso(),
      envoiLe: undefined,
      treasuryId: treasuryId || rounding.treasuryId,
    };
    return { ...creditReceipt(receipt, toNumber(rounding.montant)), arrondiReste: done };
  });

/** Drops a reservation that did not reach the server computer. May be repeated. */
export const annulerArrondiReste = (receiptId: string, id: string): boolean =>
  changeReceipt(receiptId, (receipt) => {
    if (receipt.arrondiReste?.id !== id) return 'ok';
    return receipt.arrondiReste.status === 'done' ? 'refuse' : { ...receipt, arrondiReste: undefined };
  }) === 'ok';

/** The remainder was in the cash box already when that was counted: no movement may bring it there again. */
export const noteResteCompte = (receiptId: string, counted: Omit<ResteCompte, 'vuLe'>): boolean =>
  changeReceipt(receiptId, (receipt) => {
    if (receipt.status !== 'pending' || receipt.arrondiReste?.status === 'done') return 'refuse';
    const { montant, cloture, caisse } = counted;
    const resteCompte = { montant: roundToCent(toNumber(montant)), cloture, caisse, vuLe: nowIso() };
    return { ...receipt, resteCompte, arrondiReste: undefined };
  }) === 'ok';

/** The server computer has noted the remainder as counted. May be repeated. */
export const classerReste = (receiptId: string, classified: Omit<ResteClasse, 'faitLe'>): boolean =>
  changeReceipt(receiptId, (receipt) => {
    if (receipt.resteClasse) return 'ok';
    if (receipt.status !== 'pending' || hasSendingReconciliation(receipt) || receipt.arrondiReste) return 'refuse';
    const montant = roundToCent(toNumber(classified.montant));
    if (montant <= 0 || !sameAmount(montant, resteARapprocher(receipt))) return 'refuse';
    const { cloture, caisse, journalId } = classified;
    return {
      ...creditReceipt(receipt, montant),
      resteClasse: { montant, cloture, caisse, journalId, faitLe: nowIso() },
    };
  }) === 'ok';

const changeRounding = (
  receiptId: string,
  id: string,
  change: (receipt: OfflinePayment, rounding: ArrondiReste) => OfflinePayment | 'ok' | 'refuse',
): boolean =>
  changeReceipt(receiptId, (receipt) =>
    receipt.arrondiReste?.id === id ? change(receipt, receipt.arrondiReste) : 'refuse',
  ) === 'ok';
