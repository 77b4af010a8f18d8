/** "Créer le BC" and "Enregistrer", from the press to what its user is told, and what closing the form would lose. */
import type { Press } from '../../journal/useGuardedSend';
import { localDayKey } from '../../kit/days';
import { felt } from '../../kit/gestures';
import { randomBelow } from '../../link/keys';
import { platform } from '../../link/platform';
import { safely } from '../../link/safely';
import { sayFound, texteDejaEnregistre } from '../../orders/sending/orderSaveTexts';
import { depositsOf, entryFingerprint, type Lines, storedOrderFingerprint } from '../order-lines/orderLines';
import { refuseLines, validatePurchaseOrder } from '../order-lines/purchaseChecks';
import type { TransportFee } from '../order-lines/transportFee';
import type { PurchaseOrder } from '../purchaseOrder';
import type { PurchaseOrderTotals } from '../purchaseTotals';
import { abandonQuestionText, MSG_CHANGES_LOST } from './abandonOrder';
import { editedOrderRefusal } from './editedOrder';
import { createOrderSends, type OrderSends } from './orderSends';
import type { Entered, PurchaseEntry } from './purchaseEntry';
import { savePurchaseOrder } from './savePurchaseOrder';

export interface PurchasePress {
  readonly sends: OrderSends;
  /** Why nothing can be sent yet, or null. */
  refusal(): string | null;
  /** Whether a text refuses the closed lines: what the form says of them then stands there twice. */
  isAboutClosedLines(text: string | undefined): boolean;
  /** What a user who opens the form has to be told of an earlier order to this supplier. */
  earlierNews(isWanted: () => boolean): Promise<string | undefined>;
  /** One press, for the guard of the form. */
  save(press: Press): Promise<void>;
  /** What closing the form would lose, or null. */
  loss(hasChangedPrice: boolean): string | null;
  /** Something was sent, and its outcome was not told yet. */
  mayHaveChanged(): boolean;
}

export const MSG_DELAI =
  'Délai dépassé — vérifiez votre connexion puis réessayez : si l’envoi est arrivé au serveur, le bon ne sera pas enregistré une seconde fois.';

export function createPurchasePress(entry: PurchaseEntry, onSaved: (order: PurchaseOrder) => void): PurchasePress {
  const { edited, references } = entry;
  const isNew = edited === undefined;
  const sends = createOrderSends(entry.opened.supplier.id, edited);
  let closedRefusal: string | undefined;

  const fingerprint = () => entryFingerprint({ ...entry.read(), transport: entry.view.read().figures.transport });

  function refusal(): string | null {
    const stored = edited?.read();
    if (stored && stored.etat !== 'ok') return editedOrderRefusal(stored);
    const { figures, plan, standings } = entry.view.read();
    const entered = entry.read();
    const lists = references.read();
    const text = validatePurchaseOrder({
      ...entered,
      warehouseOptional: plan.isWarehouseOptional,
      catalogLoading: lists.loading,
      unreadable: lists.unreadable,
      references: lists,
      depositProblems: figures.problems,
      transport: figures.transport,
    });
    if (text) return text;
    const refused = refuseLines(entered.lines, plan.choice, standings);
    closedRefusal = refused?.isClosed ? refused.text : undefined;
    return refused?.text ?? null;
  }

  async function save(press: Press): Promise<void> {
    // As of the press: nobody changes the entry until its outcome is known.
    const entered = entry.read();
    const { transport, deposits } = entry.view.read().figures;
    const stored = edited?.read().order;
    const sent = fingerprint();
    const stillCurrent = () => press.holdsButton() && press.isOpen();
    const earlier = await sends.takeEarlier(stillCurrent);
    if (earlier) throw new Error(texteDejaEnregistre(named(earlier), storedOrderFingerprint(earlier) === sent));
    const isInDoubt = sends.isInDoubt();
    // The guard does not know that a 5xx leaves open what became of the order.
    if (isInDoubt) press.partStored();
    const order = await savePurchaseOrder({
      productLines: entered.lines,
      shownPackagingLines: deposits,
      storedPackagingLines: stored ? depositsOf(stored) : [],
      references: references.read(),
      transportTotal: transport.total,
      stillCurrent,
      isInDoubt,
      show: references.take,
      buildOrder: (lines, totals) => buildOrder(entered, transport, lines, totals),
      postOrder: (order) => sends.send(order, sent, press, stored?.updatedAt),
    });
    if (!order) throw new Error(MSG_DELAI);
    onSaved(order);
    press.close();
  }

  function buildOrder(
    { expectedDate, warehouseId }: Entered,
    transport: TransportFee,
    lines: Lines,
    { subtotal, vatAmount, total }: PurchaseOrderTotals,
  ): PurchaseOrder {
    const { supplier } = entry.opened;
    const stored = edited?.read().order;
    const today = new Date(platform.now());
    const now = today.toISOString();
    return {
      id: stored?.id ?? sends.newId,
      number: stored ? stored.number : newOrderNumber(today),
      supplierId: supplier.id,
      supplierName: supplier.name,
      date: stored ? stored.date?.slice(0, 10) : localDayKey(today),
      expectedDate: expectedDate || undefined,
      status: stored?.status ?? 'pending',
      currency: stored?.currency || displayCurrency(),
      lines,
      subtotal,
      vatAmount,
      total,
      transportFee: transport.total,
      transportFeeMode: transport.mode,
      transportFeeUnitCost: transport.unitCost,
      transportFeeUnitCount: transport.unitCount,
      warehouseId,
      createdAt: stored?.createdAt ?? now,
      updatedAt: now,
    };
  }

  function loss(hasChangedPrice: boolean): string | null {
    const { inDoubt, isDuplicate } = sends.read();
    const now = fingerprint();
    // What the server computer may hold is not what stands here.
    const isOther = inDoubt.some(({ entry }) => entry !== now);
    if (isDuplicate) return isOther ? MSG_CHANGES_LOST : null;
    const lines = entry.read().lines.length;
    const isBegun = edited ? now !== storedOrderFingerprint(edited.read().order) : lines > 0;
    if (!isBegun && !isOther) return null;
    return abandonQuestionText({ isNew, lines, hasChangedPrice, isInDoubt: sends.isInDoubt() });
  }

  return {
    sends,
    refusal,
    async earlierNews(isWanted) {
      const earlier = await sends.takeEarlier(isWanted).catch(() => undefined);
      return earlier && sayFound(named(earlier));
    },
    save: (press) => felt(save(press)),
    loss,
    isAboutClosedLines: (text) => text !== undefined && text === closedRefusal,
    mayHaveChanged: () => sends.isInDoubt() || sends.read().isDuplicate,
  };
}

/** As the texts about an earlier order name it. */
const named = ({ number }: PurchaseOrder) => ({ numero: number ?? '', clientName: '' });

/** Drawn for each send; the server computer may answer another one. */
const newOrderNumber = (today: Date): string =>
  `BC${localDayKey(today).replace(/-/g, '').slice(2)}${String(randomBelow(1_000)).padStart(3, '0')}`;

/** Of new orders, as the office has set it. */
export const displayCurrency = (): string => safely(() => platform.local.read('pref_currency')) || 'MGA';
