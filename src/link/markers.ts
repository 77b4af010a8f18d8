/**
 * The raw storage of the write markers: who is about to record something leaves a text here first, so that an
 * interruption cannot make the phone forget it. What the texts say is the journal's business.
 */
import { platform, type Stop } from './platform';
import { safely } from './safely';

export const PREFIXE_MARQUE_ECRITURE = 'zuvi.mobile.ecriture.';

/** The pending orders, which the pages of orders keep in this storage too. */
export const PENDING_ORDER_PREFIX = 'zuvi.mobile.order.pending';

/** A marker older than this is forgotten: 12 h. */
export const DUREE_MARQUE_ECRITURE = 43_200_000;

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
  const copies = [safely(() => platform.session.read(key)), inMemory.get(key), safely(() => platform.local.read(key))];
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
  if (durable) safely(() => platform.local.write(key, text));
  else safely(() => platform.local.remove(key));
}

export function effacerMarqueEcriture(key: string): void {
  inMemory.delete(key);
  young.get(key)?.();
  young.delete(key);
  safely(() => platform.session.remove(key));
  safely(() => platform.local.remove(key));
}

/** Whether a write was sent and nobody knows yet what became of it. The sign-in token then stays as it is. */
export function hasEcritureInDoubt(): boolean {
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

/** A plan of which a part is recorded: it is finished or given up, however long that takes. */
export const isHalfDone = ({ etapes, extra }: { etapes?: unknown; extra?: { requetes?: unknown } }) =>
  Array.isArray(etapes) && etapes.length > 0 && Boolean(extra?.requetes);

/** The phone is handed over: nothing of its writes remains. */
export const forgetAllMarkers = () =>
  [...markerKeys(), ...markerKeys(PENDING_ORDER_PREFIX)].forEach(effacerMarqueEcriture);

function markerKeys(prefix = PREFIXE_MARQUE_ECRITURE): string[] {
  const all = [
    ...inMemory.keys(),
    ...(safely(() => platform.session.keys()) ?? []),
    ...(safely(() => platform.local.keys()) ?? []),
  ];
  return [...new Set(all)].filter((key) => key.startsWith(prefix));
}

function readFacts(text: string | null): { envoye?: unknown; creeLe?: unknown; etapes?: unknown; extra?: object } {
  return safely(() => JSON.parse(text ?? '')) ?? {};
}
