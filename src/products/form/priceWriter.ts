/**
 * Prices of the product form are stored as they are typed. Each price record has one writer: it creates the record first,
 * then sends the newest value, one request at a time. What could not be stored stays owed until it is sent again.
 */

import { timeNow } from '../../journal/saveRecord';
import { type NewEntry, storeOnce } from '../../journal/storeOnce';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { recordPath } from '../../kit/reads/reads';
import { createScreenState } from '../../kit/screenState';
import { afficherErreurImpression } from '../../kit/toast';
import { apiRequest } from '../../link/apiRequest';
import { nouvelIdPrefixe } from '../../link/keys';

export interface Price {
  salePrice: number;
  discount: number;
}

/** Whose price it is, and for which tariff. */
export type PriceOwner = { categoryId: string } & ({ productId: string } | { packagingId: string });

interface Writer {
  write(values: Partial<Price>): void;
  /** Sends what is owed, unless it is under way. */
  send(): Promise<void>;
  /** Everything typed is stored. */
  isIdle(): boolean;
}

const COLLECTIONS = {
  product: { name: 'product_category_prices', prefix: 'PCP' },
  packaging: { name: 'packaging_category_prices', prefix: 'PKCP' },
};

const collectionOf = (owner: PriceOwner) => ('productId' in owner ? COLLECTIONS.product : COLLECTIONS.packaging);

/** `onEnd` gets the failure that stopped it; nothing when everything is stored. */
export function createPriceWriter(
  owner: PriceOwner,
  storedId: string | undefined,
  onEnd: (failure?: unknown) => void,
): Writer {
  const { name, prefix } = collectionOf(owner);
  const entry: NewEntry = { id: storedId };
  let isStored = storedId !== undefined;
  let owed: Partial<Price> = {};
  let isRunning = false;
  const isOwing = () => Object.keys(owed).length > 0;

  const store = async (values: Partial<Price>) => {
    if (isStored) {
      await apiRequest(recordPath(name, entry.id!), { method: 'PATCH', body: values });
      return;
    }
    const now = timeNow();
    const start = { ...owner, createdAt: now, updatedAt: now };
    await storeOnce(entry, () => nouvelIdPrefixe(prefix), name, { salePrice: 0, discount: 0, ...values }, start);
    isStored = true;
  };

  const send = async () => {
    if (isRunning) return;
    isRunning = true;
    let failure: unknown;
    while (failure === undefined && isOwing()) {
      const values = owed;
      owed = {};
      try {
        await store(values);
      } catch (error) {
        owed = { ...values, ...owed };
        failure = error ?? new Error();
      }
    }
    isRunning = false;
    onEnd(failure);
  };

  return {
    send,
    write(values) {
      owed = { ...owed, ...values };
      void send();
    },
    isIdle: () => !isRunning && !isOwing(),
  };
}

// ---------- The prices of the open form ----------

/** An emptied field stays empty, and stands for 0. */
type TypedPrice = { [Field in keyof Price]?: number | '' };

interface TypedPrices {
  /** What was typed, by price record. It hides what was read. */
  typed: ReadonlyMap<string, TypedPrice>;
  /** Why some of it is not stored; undefined while nothing is wrong. */
  failure: unknown;
}

export const typedPrices = createScreenState<TypedPrices>({ typed: new Map(), failure: undefined });

export const priceKey = (owner: PriceOwner): string =>
  `${'productId' in owner ? owner.productId : owner.packagingId} ${owner.categoryId}`;

/** Of several records for one tariff the last counts, as it does in an order. */
export const storedPrices = <Row extends PriceOwner>(rows: readonly Row[]): ReadonlyMap<string, Row> =>
  new Map(rows.map((row) => [priceKey(row), row]));

/** One opening of the product form. */
type Opening = object;

/** They outlive their section: a price on its way may be changed again when the tab is opened anew. */
const writers = new Map<string, { writer: Writer; opening: Opening | undefined }>();
let openForm: Opening | undefined;

/** `storedId`: of the price record as it was read; none when there is none yet. */
export function writePrice(
  owner: PriceOwner,
  storedId: string | undefined,
  field: keyof Price,
  value: number | '',
): void {
  const key = priceKey(owner);
  const { typed } = typedPrices.read();
  typedPrices.change({ typed: new Map(typed).set(key, { ...typed.get(key), [field]: value }) });
  const writer = writers.get(key)?.writer ?? createPriceWriter(owner, storedId, (failure) => onWriterEnd(key, failure));
  writers.set(key, { writer, opening: openForm });
  writer.write({ [field]: Number(value) });
}

function onWriterEnd(key: string, failure: unknown): void {
  if (openForm && writers.get(key)?.opening === openForm) {
    const isOwing = [...writers.values()].some(({ writer, opening }) => opening === openForm && !writer.isIdle());
    if (failure !== undefined || !isOwing) typedPrices.change({ failure });
    return;
  }
  // Nobody can send it again: later it would take the place of a newer price.
  if (failure !== undefined)
    afficherErreurImpression(`Erreur lors de l’enregistrement : ${texteErreurLecture(failure)}`);
  forget(key);
}

export const sendOwedPrices = (): void => writers.forEach(({ writer }) => void writer.send());

/** Before the prices are read: what is stored comes from there, and only what is on its way stays on top. */
export function forgetStoredPrices(): void {
  for (const [key, { writer }] of [...writers]) if (writer.isIdle()) forget(key);
}

function forget(key: string): void {
  writers.delete(key);
  const typed = new Map(typedPrices.read().typed);
  typed.delete(key);
  typedPrices.change({ typed });
}

/** The product form is open until the result is called. What is owed then goes out once more. */
export function openPrices(): () => void {
  openForm = {};
  return () => {
    openForm = undefined;
    typedPrices.change({ failure: undefined });
    forgetStoredPrices();
    sendOwedPrices();
  };
}
