import { derniereLecture } from '../kit/reads/derniereLecture';
import { createScreenState } from '../kit/screenState';
import type { Confirm } from '../kit/sheets/ConfirmProvider';
import { platform, type Stop } from '../link/platform';
import { currentUser, type MobileUser } from '../link/session';
import { etatLiaison } from '../link/wifi/etatWifi';
import { can } from '../shell/rights';
import type { OfflinePayment } from './offlinePayment';
import { planSettling } from './planSettling';
import { getOfflinePayment, offlinePaymentsOfUser, purgeOfflinePayments } from './receiptChanges';
import { encaissementsIllisibles, receiptsText } from './receiptList';
import { copieDurableRefusee, waitForTakeOver } from './receiptsCopy';
import { linesOf } from './reconciliationReports';
import {
  RELANCES_VERIFICATION,
  verificationEnCoursDe,
  verificationIncertaine,
  verifierRapprochementsEnSuspens,
} from './recovery';
import { bilanReverification, type LigneBilan, lostAnswerText } from './remainderReports';
import { restaurerCopieDurable } from './restoreReceipts';
import { chargerContextePetitsRestes, reverifierPetitsRestesEnvoyes } from './settleRemainders';
import { type Remainder, remainderOf, type SmallRemainderContext } from './smallRemainders';
import { messageStockageNonSur } from './storageFailures';

export interface ReceiptsState {
  /** Those of the user, the newest first. */
  receipts: readonly OfflinePayment[];
  isUnreadable: boolean;
  /** What was found and done, until the user closes it. */
  lines: readonly LigneBilan[];
  /** Null until it is read, and without a link. */
  context: SmallRemainderContext | null;
  /** Small remainders are being settled, perhaps since an earlier opening of the page. */
  settling: false | 'prepares' | 'sends';
}

/** Outlives the page: two at once could drop each other's reservations. */
let settling: Promise<void> | undefined;

/** One opening of the receipts page: its list, and what it finishes in the background while there is a link. */
export function openReceiptsPage() {
  const user = currentUser();
  const readList = () => ({
    receipts: user ? offlinePaymentsOfUser(user.id) : [],
    isUnreadable: encaissementsIllisibles(),
  });
  const screen = createScreenState<ReceiptsState>({
    ...readList(),
    lines: [],
    context: null,
    settling: settling ? 'sends' : false,
  });
  const { change } = screen;
  let shownText = receiptsText();
  /** Where nothing has changed the receipts stay the same objects: what rests on one of them is not read again. */
  const reread = () => {
    const text = receiptsText();
    if (text === shownText) return;
    shownText = text;
    change(readList());
  };
  let isOpen = false;

  // ---------- Reports ----------

  const report = (added: readonly LigneBilan[]) => {
    const lines = [...screen.read().lines];
    for (const line of added) {
      const index = lines.findIndex(({ cle }) => cle === line.cle);
      lines.splice(index < 0 ? lines.length : index, 1, line);
    }
    change({ lines });
  };
  const reportGroup = (group: 'reprise' | 'restes', added: readonly LigneBilan[]) => {
    const others = screen.read().lines.filter(({ cle }) => !cle.startsWith(`${group}|`));
    change({ lines: [...others, ...added.map((line) => ({ ...line, cle: `${group}|${line.cle}` }))] });
  };

  // ---------- What is known of small remainders ----------

  const contexts = derniereLecture();
  let isLoading = false;
  const loadContext = async () => {
    const number = contexts.demarrer();
    isLoading = etatLiaison().enLigne && can('settlements:payment');
    if (!isLoading) return change({ context: null });
    const context = await chargerContextePetitsRestes();
    if (!contexts.estLaDerniere(number)) return;
    isLoading = false;
    change({ context });
  };
  const lacksContext = () => {
    const { context } = screen.read();
    return !isLoading && !(context?.reglage && context.caisses && context.capacite !== null);
  };

  // ---------- The background pass ----------

  /** Remainders whose lost answer was found out since the page opened. */
  const rechecked = new Map<string, { remainder: Remainder; isSettled: boolean }>();
  const recheckRemainders = async (userId: string) => {
    const { faits, absents } = await reverifierPetitsRestesEnvoyes(userId);
    if (faits.length + absents.length === 0) return;
    for (const remainder of faits) rechecked.set(remainder.recordId, { remainder, isSettled: true });
    for (const remainder of absents) rechecked.set(remainder.recordId, { remainder, isSettled: false });
    const found = (settled: boolean) =>
      [...rechecked.values()].filter(({ isSettled }) => isSettled === settled).map(({ remainder }) => remainder);
    reportGroup('reprise', bilanReverification({ faits: found(true), absents: found(false) }));

    const { lines } = screen.read();
    const others = lines.filter(({ cle }) => cle !== 'restes|incertains');
    if (others.length < lines.length) {
      const waiting = offlinePaymentsOfUser(userId).filter(({ arrondiReste }) => arrondiReste?.status === 'sending');
      const texts = lostAnswerText(waiting.map(remainderOf));
      change({ lines: [...others, ...texts.map((texte) => ({ cle: 'restes|incertains', texte, alerte: true }))] });
    }
    reread();
  };
  /** Whether the server computer has told all. */
  const verify = async (userId: string): Promise<boolean> => {
    // Before that, an attempt may be known to the copy of the receipts only.
    if (!(await waitForTakeOver())) return false;
    await recheckRemainders(userId);
    const results = await verifierRapprochementsEnSuspens(userId);
    const isSettled = (id: string) => getOfflinePayment(id)?.status === 'reconciled';
    report(results.flatMap((result) => linesOf(result, isSettled(result.recordId))));
    reread();
    return !verificationIncertaine(userId);
  };

  let running: Promise<boolean> | undefined;
  let isHeldBack = false;
  let retries = 0;
  let stopRetry: Stop | undefined;
  const cancelRetry = () => {
    stopRetry?.();
    stopRetry = undefined;
  };

  const runPass = async ({ isRetry = false } = {}): Promise<void> => {
    if (!user || !isOpen) return;
    if (settling) {
      isHeldBack = true;
      return;
    }
    if (!isRetry) {
      cancelRetry();
      retries = 0;
    }
    running = verify(user.id).catch(() => false);
    const isConclusive = await running;
    if (!isOpen) return;
    if (lacksContext()) void loadContext();
    if (isConclusive) retries = 0;
    else if (!stopRetry && retries < RELANCES_VERIFICATION.essais) {
      retries++;
      stopRetry = platform.after(RELANCES_VERIFICATION.delaiMs, () => {
        stopRetry = undefined;
        if (etatLiaison().enLigne) void runPass({ isRetry: true });
      });
    }
  };

  // ---------- Settling small remainders ----------

  const settle = async (settler: MobileUser, confirm: Confirm): Promise<void> => {
    const refuse = (lignes: string[]) =>
      confirm({ title: 'Petits restes non soldés', lignes, confirmLabel: 'OK', hideCancel: true });
    if (!etatLiaison().enLigne) {
      return void refuse(['Connexion requise pour solder les petits restes : rien n’a été envoyé.']);
    }
    await running;
    await verificationEnCoursDe(settler.id)?.catch(() => {});
    if (!(await waitForTakeOver())) return void refuse([messageStockageNonSur({ refus: copieDurableRefusee() })]);
    const context = await chargerContextePetitsRestes();
    // What an earlier load has yet to bring is older.
    contexts.demarrer();
    isLoading = false;
    change({ context });

    const plan = await planSettling(settler, context);
    reread();
    if (Array.isArray(plan)) return void refuse(plan);
    const { lignes, confirmLabel } = plan;
    if (!(await confirm({ title: 'Solder les petits restes ?', lignes, confirmLabel }))) return;
    change({ settling: 'sends', lines: screen.read().lines.filter(({ cle }) => cle !== 'reprise|absents') });
    // Those that were to be settled again are: what becomes of them now is told anew.
    for (const [id, { isSettled }] of rechecked) if (!isSettled) rechecked.delete(id);
    reportGroup('restes', await plan.settle());
  };
  const followSettling = async () => {
    await settling;
    if (!isOpen) return;
    reread();
    change({ settling: false });
    if (!isHeldBack) return;
    isHeldBack = false;
    await runPass();
  };

  return {
    ...screen,
    reread,
    loadContext,
    /** Finishes what was interrupted, and tries again a few times while the server computer does not tell all. */
    runPass: () => runPass(),

    /** The page shows, until the result is called. What is under way then ends without a word. */
    start(): Stop {
      isOpen = true;
      purgeOfflinePayments();
      reread();
      // The first screen has not waited for ever.
      void restaurerCopieDurable().then(reread);
      if (settling) void followSettling();
      return () => {
        isOpen = false;
        cancelRetry();
      };
    },

    /** Takes the reports away that are alerts, or those that are not. */
    closeLines(alerts: boolean): void {
      change({ lines: screen.read().lines.filter(({ alerte = false }) => alerte !== alerts) });
    },

    settleRemainders(confirm: Confirm): void {
      if (!user || settling) return;
      change({ settling: 'prepares' });
      settling = settle(user, confirm)
        .catch(() => {})
        .finally(() => {
          settling = undefined;
        });
      void followSettling();
    },
  };
}
