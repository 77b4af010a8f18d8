/**
 * Open sheets and dialogs in the page's history: each owns an entry, so that a step back closes the topmost one
 * instead of leaving the page.
 *
 * The router knows nothing of these entries. They carry the address and the state of the entry below (index and key
 * included), and the steps that concern only them are stopped before its own listener.
 */

/** One open sheet or dialog. */
export interface EntreeModale {
  /** Asks the sheet to close. Exactly false refuses. */
  close: () => unknown;
  /** Withdraws the history entry that is still to be pushed. */
  annulerRepere: () => void;
}

/** In opening order: the last is the topmost. */
export const modalesOuvertes: EntreeModale[] = [];
/** Those that own a history entry, in the order of these entries. */
const pileRetour: EntreeModale[] = [];
/** Steps back that the stack itself has asked for, whose notice has not arrived yet. */
let retoursProgrammes = 0;
const attentesApresRetour = new Set<() => void>();
let ecoute = false;

export function ouvrirModale(close: () => unknown): EntreeModale {
  ecouterHistorique();
  const entree: EntreeModale = { close, annulerRepere: () => {} };
  modalesOuvertes.push(entree);
  poserRepere(entree);
  return entree;
}

export function fermerModale(entree: EntreeModale): void {
  entree.annulerRepere();
  retirer(modalesOuvertes, entree);
  if (!retirer(pileRetour, entree) || !surRepere()) return;
  retoursProgrammes += 1;
  // The browser merges steps back that are asked for in one go: the next one leaves when this one has arrived.
  if (retoursProgrammes === 1) reculer();
}

export function estAuDessus(entree: EntreeModale): boolean {
  return modalesOuvertes[modalesOuvertes.length - 1] === entree;
}

/**
 * Runs the callback once the steps back of closed sheets are done, at the latest after `limite` ms. A page opened
 * earlier would be taken away again by such a step.
 */
export function apresRetourModal(callback: () => void, limite = 1000): () => void {
  if (retoursProgrammes === 0) {
    callback();
    return () => {};
  }
  const lancer = () => {
    annuler();
    callback();
  };
  const minuterie = setTimeout(lancer, limite);
  const annuler = () => {
    clearTimeout(minuterie);
    attentesApresRetour.delete(lancer);
  };
  attentesApresRetour.add(lancer);
  return annuler;
}

/** Never before the step back of a sheet that this one replaces: it would remove the new entry, not the old one. */
function poserRepere(entree: EntreeModale): void {
  entree.annulerRepere = apresRetourModal(() => {
    pousserRepere();
    pileRetour.push(entree);
  });
}

function surRetourHistorique(evenement: PopStateEvent): void {
  if (retoursProgrammes > 0) {
    evenement.stopImmediatePropagation();
    retoursProgrammes = surRepere() ? retoursProgrammes - 1 : 0;
    if (retoursProgrammes > 0) reculer();
    else for (const lancer of [...attentesApresRetour]) sansEchec(lancer);
    return;
  }
  const entree = pileRetour.pop();
  if (entree) {
    evenement.stopImmediatePropagation();
    if (sansEchec(entree.close) === false) {
      pousserRepere();
      pileRetour.push(entree);
      return;
    }
    // A sheet that stays open without refusing (it is busy, or asks "Abandonner ?") needs an entry again.
    setTimeout(() => {
      if (modalesOuvertes.includes(entree)) poserRepere(entree);
    }, 0);
  } else if (surRepere()) {
    // Left over by a sheet that went away while another page was shown.
    evenement.stopImmediatePropagation();
    reculer();
  }
}

/**
 * The first sheet calls it; so does the start-up, for the entries that a reloaded page left in the history.
 * Capturing, so that it comes before the router's listener, whichever was installed first.
 */
export function ecouterHistorique(): void {
  if (ecoute) return;
  ecoute = true;
  window.addEventListener('popstate', surRetourHistorique, { capture: true });
  if (!surRepere()) return;
  // Reloaded under open sheets: back to the page's own entry, however many lie above it.
  retoursProgrammes = history.length;
  reculer();
}

function pousserRepere(): void {
  sansEchec(() => history.pushState({ ...history.state, __mobileModal: true }, ''));
}

function surRepere(): boolean {
  return history.state?.__mobileModal === true;
}

function reculer(): void {
  sansEchec(() => history.back());
}

function retirer(liste: EntreeModale[], entree: EntreeModale): boolean {
  const rang = liste.indexOf(entree);
  if (rang >= 0) liste.splice(rang, 1);
  return rang >= 0;
}

/** The platform may refuse a history operation, and a callback may fail: the stack goes on. */
function sansEchec(action: () => unknown): unknown {
  try {
    return action();
  } catch {
    return undefined;
  }
}
