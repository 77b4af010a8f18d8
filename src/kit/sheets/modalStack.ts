/**
 * Open sheets and dialogs in the page's history: each owns an entry, so that a step back closes the topmost one
 * instead of leaving the page.
 *
 * The router knows nothing of these entries. They carry the address and the state of the entry below (index and key
 * included), and the steps that concern only them are stopped before its own listener.
 */
import { platform, type Stop } from '../../link/platform';
import { safely } from '../../link/safely';

/** One open sheet or dialog. */
export interface EntreeModale {
  /** Asks the sheet to close. Exactly false refuses. */
  close: () => unknown;
  /** Withdraws the history entry that is still to be pushed. */
  cancelEntry: () => void;
}

/** In opening order: the last is the topmost. */
export const modalesOuvertes: EntreeModale[] = [];
/** Those that own a history entry, in the order of these entries. */
const pileRetour: EntreeModale[] = [];
/** Steps back that the stack itself has asked for, whose notice has not arrived yet. */
let retoursProgrammes = 0;
const attentesApresRetour = new Set<() => void>();

/** Without it the back button leaves the page instead of closing a sheet. */
export function watchHistory(): Stop {
  // Capturing, so that it comes before the router's listener, whichever was installed first.
  window.addEventListener('popstate', surRetourHistorique, { capture: true });
  // A page that was reloaded under open sheets goes back to its own entry, however many lie above it.
  if (isOwnEntry()) stepBack(history.length);
  return () => window.removeEventListener('popstate', surRetourHistorique, { capture: true });
}

export function openModal(close: () => unknown): EntreeModale {
  const entry: EntreeModale = { close, cancelEntry: () => {} };
  modalesOuvertes.push(entry);
  planEntry(entry);
  return entry;
}

export function closeModal(entry: EntreeModale): void {
  entry.cancelEntry();
  remove(modalesOuvertes, entry);
  if (remove(pileRetour, entry) && isOwnEntry()) stepBack(1);
}

export function isTopmost(entry: EntreeModale): boolean {
  return modalesOuvertes[modalesOuvertes.length - 1] === entry;
}

/** For a page that steps back from under its open sheets: takes their entries off the history first. */
export function giveUpEntries(): void {
  for (const entry of modalesOuvertes) entry.cancelEntry();
  const count = pileRetour.splice(0).length;
  if (count > 0 && isOwnEntry()) stepBack(count);
}

/**
 * Runs the callback once the steps back of closed sheets are done, at the latest after `limit` ms. A page opened
 * earlier would be taken away again by such a step.
 */
export function apresRetourModal(callback: () => void, limit = 1000): () => void {
  if (retoursProgrammes === 0) {
    callback();
    return () => {};
  }
  const run = () => {
    cancel();
    callback();
  };
  const stop = platform.after(limit, run);
  const cancel = () => {
    stop();
    attentesApresRetour.delete(run);
  };
  attentesApresRetour.add(run);
  return cancel;
}

/** Never before the step back of a sheet that this one replaces: it would remove the new entry, not the old one. */
function planEntry(entry: EntreeModale): void {
  entry.cancelEntry = apresRetourModal(() => {
    pushEntry();
    pileRetour.push(entry);
  });
}

function surRetourHistorique(event: PopStateEvent): void {
  if (retoursProgrammes > 0) {
    event.stopImmediatePropagation();
    retoursProgrammes = isOwnEntry() ? retoursProgrammes - 1 : 0;
    if (retoursProgrammes > 0) goBack();
    else for (const run of [...attentesApresRetour]) safely(run);
    return;
  }
  const entry = pileRetour.pop();
  if (entry) {
    event.stopImmediatePropagation();
    if (safely(entry.close) === false) {
      pushEntry();
      pileRetour.push(entry);
      return;
    }
    // A sheet that stays open without refusing (it is busy, or asks "Abandonner ?") needs an entry again.
    platform.after(0, () => {
      if (modalesOuvertes.includes(entry)) planEntry(entry);
    });
  } else if (isOwnEntry()) {
    // Left over by a sheet that went away while another page was shown.
    event.stopImmediatePropagation();
    goBack();
  }
}

function pushEntry(): void {
  safely(() => history.pushState({ ...history.state, __mobileModal: true }, ''));
}

function isOwnEntry(): boolean {
  return history.state?.__mobileModal === true;
}

function stepBack(count: number): void {
  retoursProgrammes += count;
  // The browser merges steps back that are asked for in one go: the next one leaves when this one has arrived.
  if (retoursProgrammes === count) goBack();
}

function goBack(): void {
  safely(() => history.back());
}

function remove(list: EntreeModale[], entry: EntreeModale): boolean {
  const index = list.indexOf(entry);
  if (index >= 0) list.splice(index, 1);
  return index >= 0;
}
