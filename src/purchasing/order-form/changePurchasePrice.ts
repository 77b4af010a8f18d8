/** "Modifier le PA": a new price is recorded at the supplier at once, whatever becomes of the order. */
import { watchLostAnswers } from '../../journal/lostAnswers';
import { sameAmount } from '../../kit/cents';
import { vibrate } from '../../kit/gestures';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import { apiRequest } from '../../link/apiRequest';
import { type ErreurApi, messageOf } from '../../link/errors';
import type { DocumentLine } from '../../orders/orderRecord';
import { reasonOfFailure } from '../../orders/references';
import { withUnitPrice } from '../order-lines/lineCommands';
import { frozenPackagingView, productIdOf } from '../order-lines/orderLines';
import {
  type PriceRecord,
  pricedLines,
  priceNotRereadText,
  priceRecordOf,
  priceRereadText,
  priceSavedText,
} from '../order-lines/priceOffer';
import { findPackaging, withRecordedPrice } from '../order-lines/supplierCatalogue';
import type { PurchaseEntry } from './purchaseEntry';

interface AboutLine {
  lineId: string;
  text: string;
}

interface PriceEdit {
  /** The line whose price window is open. */
  openFor: string | null;
  typed: number | '';
  sending: boolean;
  /** In the window. */
  error: string | undefined;
  /** A refusal that has closed the window. */
  refused: AboutLine | null;
  saved: AboutLine | null;
  /** A new price was recorded during this entry. */
  hasChangedPrice: boolean;
}

export interface PurchasePrice extends ScreenState<PriceEdit> {
  /** Nothing but `save` happens while a price is being sent. */
  open(line: DocumentLine): void;
  type(price: number | ''): void;
  close(): void;
  /** Another line is looked at: what was said of the one before goes. Undefined: none is. */
  show(lineId: string | undefined): void;
  dismissSaved(): void;
  save(): Promise<void>;
}

interface PriceAnswer {
  after?: number | null;
  before?: number | null;
  discount?: number | null;
  /** The price was the recorded one already. */
  unchanged?: boolean;
}

/** `say`: at the foot of the form. */
export function createPurchasePrice(entry: PurchaseEntry, say: (text: string) => void): PurchasePrice {
  const state = createScreenState<PriceEdit>({
    openFor: null,
    typed: '',
    sending: false,
    error: undefined,
    refused: null,
    saved: null,
    hasChangedPrice: false,
  });
  const { read, change } = state;
  const { supplier, order } = entry.opened;
  const { references } = entry;
  /** Of the open window. */
  let lostAnswers = watchLostAnswers();

  async function save(): Promise<void> {
    const { openFor, typed, sending } = read();
    const line = entry.read().lines.find(({ id }) => id === openFor);
    const rec = line && priceRecordOf(line, references.read().catalog);
    if (sending || !rec) return;
    const purchasePrice = Number(typed);
    if (!(purchasePrice > 0)) return change({ error: 'Prix invalide : indiquez un montant supérieur à 0.' });
    change({ sending: true, error: undefined });
    try {
      const body = {
        supplierId: supplier.id,
        productId: productIdOf(line),
        supplierPackagingId: rec.pkgId,
        purchasePrice,
        expectedPrice: rec.price,
        orderId: order?.id ?? null,
        orderNumber: order?.number ?? null,
      };
      const path = '/_operations/supplier-purchase-price-set';
      apply(line, rec, purchasePrice, (await apiRequest<PriceAnswer | null>(path, { method: 'POST', body })) ?? {});
    } catch (error) {
      const text = messageOf(lostAnswers.worded(error)) || 'erreur de lecture';
      if ((error as Partial<ErreurApi>).status === 409) await onConflict(line, rec, purchasePrice, text);
      else change({ error: text });
    } finally {
      change({ sending: false });
    }
  }

  function apply(line: DocumentLine, rec: PriceRecord, typed: number, answer: PriceAnswer): void {
    const { lines } = entry.read();
    const { catalog } = references.read();
    const after = answer.after ?? typed;
    const priced = pricedLines(lines, line);
    const key = { productId: productIdOf(line), packagingId: rec.pkgId };
    const recorded = { purchasePrice: after, discount: answer.discount ?? rec.discount };
    references.change({ catalog: withRecordedPrice(catalog, key, recorded) });
    entry.change({ lines: withUnitPrice(lines, priced, after) });
    const unchanged = answer.unchanged === true;
    const before = answer.before ?? rec.price;
    const text = priceSavedText({ supplier: supplier.name, rec, before, after, lines: priced.length, unchanged });
    vibrate(30);
    change({
      openFor: null,
      saved: { lineId: line.id!, text },
      hasChangedPrice: read().hasChangedPrice || !unchanged,
    });
  }

  /** The recorded price is not the one that was shown: the user has to see it before he replaces it. */
  async function onConflict(line: DocumentLine, shown: PriceRecord, typed: number, text: string): Promise<void> {
    try {
      const catalog = await references.rereadCatalog();
      const rec = priceRecordOf(line, catalog);
      const packaging = findPackaging(catalog, productIdOf(line), line.supplierPackagingId);
      const isSamePackage = frozenPackagingView(line, packaging).autresUnites === null;
      // An earlier press whose answer was lost has recorded it.
      if (rec && isSamePackage && sameAmount(rec.price, typed)) {
        return apply(line, shown, typed, { discount: rec.discount });
      }
      if (rec && isSamePackage) return change({ error: `${text}\n${priceRereadText(rec.price)}` });
      change({ openFor: null, refused: { lineId: line.id!, text } });
      // The supplier no longer sells it so.
      if (!rec) say(text);
    } catch (error) {
      change({ error: `${text}\n${priceNotRereadText(reasonOfFailure(error))}` });
    }
  }

  const unlessSending = (changes: () => Partial<PriceEdit>) => () => {
    if (!read().sending) change(changes());
  };
  return {
    ...state,
    open(line) {
      const recorded = priceRecordOf(line, references.read().catalog)?.price ?? 0;
      lostAnswers = watchLostAnswers();
      const opened = { openFor: line.id!, typed: recorded > 0 ? recorded : ('' as const) };
      unlessSending(() => ({ ...opened, error: undefined, refused: null, saved: null }))();
    },
    type: (typed) => change({ typed }),
    close: unlessSending(() => ({ openFor: null, error: undefined })),
    show(lineId) {
      const { saved } = read();
      const isOther = lineId !== undefined && saved?.lineId !== lineId;
      unlessSending(() => ({ openFor: null, error: undefined, refused: null, saved: isOther ? null : saved }))();
    },
    dismissSaved: () => change({ saved: null }),
    save,
  };
}
