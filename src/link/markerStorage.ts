/**
 * The raw storage of the write markers: who is about to record something leaves a text here first, so that an
 * interruption cannot make the phone forget it. Of the texts it reads only what is in doubt, and how long to keep it.
 */
import { createDurableCopy, magasinDurable } from './durableCopy';
import type { CopieDurable } from './durableDatabase';
import { platform, type Stop } from './platform';
import { safely } from './safely';

export const PREFIXE_MARQUE_ECRITURE = 'zuvi.mobile.ecriture.';

/** The pending orders, which the pages of orders keep in this storage too. */
export const PENDING_ORDER_PREFIX = 'zuvi.mobile.order.pending';

/** A marker older than this is forgotten: 12 h. */
export const DUREE_MARQUE_ECRITURE = 43_200_000;

/** A request of which nothing was heard for this long is over: the longest time limit is 95 s. */
const LONGEST_REQUEST_MS = 100_000;

/** Whether a request that was last known to be under way then may still reach the server computer. */
export const mayStillArrive = (knownAt: number): boolean =>
  // A clock set back a little is no reason to trust a check, one set back by a day no reason to wait that long.
  Math.abs(platform.now() - knownAt) < LONGEST_REQUEST_MS;

/** Serves while the phone refuses its storages. */
const inMemory = new Map<string, string>();

/**
 * The markers that this run of the application has written in the last 12 h. A timer counts them: a phone whose clock was
 * wrong gets the right time when it goes online, just when it sends.
 */
const young = new Map<string, Stop>();

export const isMarkerPast = (key: string, creeLe: number): boolean =>
  !young.has(key) && platform.now() - creeLe > DUREE_MARQUE_ECRITURE;

export function lireMarqueEcriture(key: string): string | null {
  const copies = [safely(() => platform.session.read(key)), inMemory.get(key), readLasting(key)];
  // A damaged copy must not hide a good one: the doubt about a payment would be forgotten.
  return copies.find((text) => text && readFacts(text).creeLe !== undefined) ?? copies.find(Boolean) ?? null;
}

/** `durable`: the text outlives the application, as phones end it in the background. */
export function poserMarqueEcriture(key: string, text: string, durable = readFacts(text).envoye === true): void {
  inMemory.set(key, text);
  young.get(key)?.();
  young.set(
    key,
    platform.after(DUREE_MARQUE_ECRITURE, () => young.delete(key)),
  );
  safely(() => {
    // A full storage refuses the new text: the older one must not be read in place of the one in memory.
    platform.session.remove(key);
    platform.session.write(key, text);
  });
  makeLast(key, durable ? text : null);
}

export function effacerMarqueEcriture(key: string): void {
  inMemory.delete(key);
  young.get(key)?.();
  young.delete(key);
  safely(() => platform.session.remove(key));
  makeLast(key, null);
}

// ---------- What outlives the application ----------

const KEPT = 'zuvi.mobile.ecritures';
/** Of the markers in local storage, whose last seconds are lost when the phone ends the application. */
const copy = createDurableCopy(KEPT);
/** What local storage had no room for: the copy has it all the same. */
const refused = new Map<string, string>();

const readLasting = (key: string) => refused.get(key) ?? safely(() => platform.local.read(key)) ?? null;

function makeLast(key: string, text: string | null): void {
  const before = readLasting(key);
  refused.delete(key);
  try {
    if (text === null) platform.local.remove(key);
    else platform.local.write(key, text);
  } catch {
    if (text !== null) refused.set(key, text);
  }
  if (text !== before) copyAll();
}

/** Reads them anew each time: another page of this phone may have written some. */
function copyAll(): void {
  const texts = allKeys().map((key) => [key, readLasting(key)]);
  copy.copyList(JSON.stringify(texts.filter(([, text]) => text !== null)));
}

/** A phone whose database is slow or refuses sends after this time all the same. */
const COPY_MAX_MS = 1_000;

/** To wait for before a write leaves: whatever happens to the application then, its next start knows of that write. */
export const markersAreSafe = () => copy.attendreCopieDurable(COPY_MAX_MS);

/** Once at the start: the first screen waits for it, for a form must not open without its marker. */
export async function restoreMarkers(): Promise<void> {
  if (magasinDurable()) await copy.readCopyFirst(takeOver).catch(() => {});
}

function takeOver(stored: CopieDurable | null): void {
  if (!stored) return;
  copy.continueFrom(stored.seq);
  const copied = safely(() => new Map<string, string>(JSON.parse(stored.json)));
  if (!copied || stored.seq < copy.storedSequenceNumber()) return;
  for (const key of new Set([...allKeys(), ...copied.keys()])) {
    // What this run has sent is newer still. A form that was opened before the copy came has sent nothing yet.
    if (inMemory.has(key) && readLasting(key) !== null) continue;
    const text = copied.get(key) ?? null;
    if (text !== null) {
      inMemory.delete(key);
      safely(() => platform.session.remove(key));
    }
    makeLast(key, text);
  }
}

/** Whether a write was sent and nobody knows yet what became of it. The sign-in token then stays as it is. */
export function hasWriteInDoubt(): boolean {
  return markerKeys().some((key) => {
    const facts = readFacts(lireMarqueEcriture(key));
    const { envoye, creeLe } = facts;
    if (typeof creeLe !== 'number') return false;
    const isPast = isMarkerPast(key, creeLe);
    // Its form may never be opened again, and nothing else would remove it from the lasting storage.
    if (isPast && !isHalfDone(facts)) effacerMarqueEcriture(key);
    return envoye === true && !isPast;
  });
}

interface MarkerFacts {
  envoye?: unknown;
  creeLe?: unknown;
  etapes?: unknown;
  extra?: { requetes?: unknown };
}

/** A plan of which a part is recorded, or may be: it is finished or given up, however long that takes. */
export const isHalfDone = ({ envoye, etapes, extra }: MarkerFacts) =>
  (envoye === true || (Array.isArray(etapes) && etapes.length > 0)) && Boolean(extra?.requetes);

const allKeys = () => [...markerKeys(), ...markerKeys(PENDING_ORDER_PREFIX)];

function markerKeys(prefix = PREFIXE_MARQUE_ECRITURE): string[] {
  const all = [
    ...inMemory.keys(),
    ...(safely(() => platform.session.keys()) ?? []),
    ...(safely(() => platform.local.keys()) ?? []),
  ];
  return [...new Set(all)].filter((key) => key.startsWith(prefix));
}

function readFacts(text: string | null): MarkerFacts {
  return safely(() => JSON.parse(text ?? '')) ?? {};
}
