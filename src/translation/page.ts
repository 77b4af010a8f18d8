import { currentLanguage, LANGUES, onLanguageChange } from '../link/langue';
import { contientLettre, estMontant, traduireAvecCache } from './cascade';

/**
 * The page is built in French and translated where it stands: each text node and a few attributes are rewritten into
 * the language in force. Only the values of existing text nodes and attributes are ever written, since React compares
 * with what it rendered before and would not notice; nodes that come, go or merge would break it.
 */

export const ATTRIBUTS_TRADUITS = ['placeholder', 'title', 'aria-label', 'alt'];

/** Code, typed text, and data that only looks like text. An option without a value is its own value. */
const EXCLUS =
  'style, script, noscript, code, pre, textarea, template, [data-zuvi-brut], ' +
  '[contenteditable]:not([contenteditable="false"]), option:not([value])';

/** What was rewritten: the French source, and what was written in its place. */
interface Trace {
  orig: string;
  rendu: string;
}
const tracesTextes = new WeakMap<Text, Trace>();
const tracesAttributs = new WeakMap<Element, Map<string, Trace>>();

let racine: Element | undefined;
let observateur: MutationObserver | undefined;
let retirerEcouteur: (() => void) | undefined;
let langueAppliquee = 'fr';

/** From now on the element shows the language in force, whatever the page changes in it. */
export function attacherTraductionPage(element: Element | null = document.body): void {
  reinitialiserTraductionDom();
  if (!element) return;
  racine = element;
  retirerEcouteur = onLanguageChange(observerTraduction);
  observerTraduction();
}

export function reinitialiserTraductionDom(): void {
  observateur?.disconnect();
  retirerEcouteur?.();
  observateur = undefined;
  retirerEcouteur = undefined;
  racine = undefined;
  langueAppliquee = 'fr';
}

/** Brings the whole page into the language in force. Runs at each change of language and when a catalogue arrives. */
export function observerTraduction(): void {
  if (!racine) return;
  const langue = currentLanguage();
  if (langue === 'fr') {
    observateur?.disconnect();
    observateur = undefined;
    if (langueAppliquee !== 'fr') traduireArbre(racine, 'fr');
  } else {
    if (!observateur && typeof MutationObserver === 'function') {
      observateur = new MutationObserver(surMutationsTraduction);
      observateur.observe(racine, {
        subtree: true,
        childList: true,
        characterData: true,
        attributeFilter: ATTRIBUTS_TRADUITS,
      });
    }
    traduireArbre(racine, langue);
    oublierSesPropresEcritures();
  }
  langueAppliquee = langue;
}

export function surMutationsTraduction(changements: MutationRecord[]): void {
  const langue = currentLanguage();
  if (langue !== 'fr') {
    const parents = new Set<Element>();
    const ajouts = new Set<Element>();
    for (const { type, target, addedNodes, attributeName } of changements) {
      if (type === 'attributes') {
        traduireAttribut(target as Element, attributeName!, langue);
        continue;
      }
      const parent = type === 'characterData' ? target.parentElement : target;
      if (estElement(parent)) parents.add(parent);
      for (const noeud of addedNodes) if (estElement(noeud)) ajouts.add(noeud);
    }
    for (const parent of parents) if (parent.isConnected) traduireTextesEnfants(parent, langue);
    for (const ajout of ajouts) if (ajout.isConnected) traduireArbre(ajout, langue);
  }
  oublierSesPropresEcritures();
}

function oublierSesPropresEcritures(): void {
  observateur?.takeRecords();
}

export function traduireArbre(noeud: Node, langue: string): void {
  const element = estElement(noeud)
    ? noeud
    : noeud.nodeType === Node.DOCUMENT_NODE
      ? (noeud as Document).documentElement
      : noeud.parentElement;
  if (element) traduireElement(element, langue, estExclueDeTraduction(element));
}

function traduireElement(element: Element, langue: string, exclu: boolean): void {
  traduireTextesEnfants(element, langue, exclu);
  for (const nom of ATTRIBUTS_TRADUITS) {
    if (element.hasAttribute(nom)) traduireAttribut(element, nom, langue, exclu);
  }
  for (let enfant = element.firstElementChild; enfant; enfant = enfant.nextElementSibling) {
    traduireElement(enfant, langue, exclu || enfant.matches(EXCLUS));
  }
}

export function estExclueDeTraduction(element: Element): boolean {
  return element.closest(EXCLUS) !== null;
}

export function traduireTextesEnfants(element: Element, langue: string, exclu = estExclueDeTraduction(element)): void {
  for (const suite of suitesDeTexte(element)) {
    const sources = suite.map(texteOriginal);
    const textes = exclu ? sources : traduireSuite(sources, langue);
    suite.forEach((noeud, i) => {
      ecrireTexteTraduit(noeud, sources[i]!, textes[i]!);
    });
  }
}

/** The text nodes that stand side by side in an element; comments do not part them. */
function suitesDeTexte(element: Element): Text[][] {
  let suite: Text[] = [];
  const suites = [suite];
  for (let noeud = element.firstChild; noeud; noeud = noeud.nextSibling) {
    if (noeud.nodeType === Node.TEXT_NODE) suite.push(noeud as Text);
    else if (noeud.nodeType !== Node.COMMENT_NODE) {
      suite = [];
      suites.push(suite);
    }
  }
  return suites;
}

/**
 * What adjacent text nodes show for their French sources. A page renders "3 bordereaux trouvés" as several nodes, but
 * the catalogue holds the sentence: it then stands whole in the first node, and the others are empty.
 */
export function traduireSuite(sources: string[], langue: string): string[] {
  if (langue === 'fr') return sources;
  if (sources.length > 1 && sources.some(contientLettre)) {
    const phrase = sources.join('');
    const traduite = traduire(phrase, langue);
    const premiere = sources.findIndex(Boolean);
    if (traduite !== phrase) return sources.map((_, i) => (i === premiere ? traduite : ''));
  }
  return sources.map((source) => traduire(source, langue));
}

/** A text that the page changed since it was rewritten is new French. */
export function texteOriginal(noeud: Text): string {
  return sourceDe(noeud.data, tracesTextes.get(noeud));
}

export function ecrireTexteTraduit(noeud: Text, source: string, texte: string): void {
  if (noeud.data !== texte) noeud.data = texte;
  if (texte === source) tracesTextes.delete(noeud);
  else tracesTextes.set(noeud, { orig: source, rendu: texte });
}

export function traduireAttribut(
  element: Element,
  nom: string,
  langue: string,
  exclu = estExclueDeTraduction(element),
): void {
  const traces = tracesAttributs.get(element) ?? new Map<string, Trace>();
  const actuel = element.getAttribute(nom);
  if (actuel === null) {
    traces.delete(nom);
    return;
  }
  const source = sourceDe(actuel, traces.get(nom));
  const texte = exclu ? source : traduire(source, langue);
  if (texte !== actuel) element.setAttribute(nom, texte);
  if (texte === source) traces.delete(nom);
  else tracesAttributs.set(element, traces.set(nom, { orig: source, rendu: texte }));
}

function sourceDe(actuel: string, trace: Trace | undefined): string {
  return trace?.rendu === actuel ? trace.orig : actuel;
}

function estElement(noeud: Node | null): noeud is Element {
  return noeud?.nodeType === Node.ELEMENT_NODE;
}

/** One text in the language, or the text itself where there is no translation. */
export function traduire(texte: string, langue: string): string {
  if (langue === 'fr' || !texte || !contientLettre(texte) || estMontant(texte.trim())) return texte;
  const traduction = traduireAvecCache(texte, langue);
  if (traduction !== texte || !/\s{2}|[\n\r\u00a0]/.test(texte)) return traduction;

  // Source code breaks and indents its texts; the catalogue holds them on one line.
  const resserre = texte.replace(/\s+/g, ' ');
  const coeur = resserre.trim();
  const traduit = traduireAvecCache(coeur, langue);
  return traduit === coeur ? texte : resserre.replace(coeur, () => traduit);
}

/** A complete HTML document, such as a print, in the language. What cannot be parsed stays French. */
export function traduireDocumentHtml(html: string, langue: string = currentLanguage()): string {
  if (langue === 'fr' || !html || typeof DOMParser !== 'function') return html;
  try {
    const page = new DOMParser().parseFromString(html, 'text/html').documentElement;
    traduireArbre(page, langue);
    page.setAttribute('lang', langue);
    page.setAttribute('dir', LANGUES.some(({ code, rtl }) => code === langue && rtl) ? 'rtl' : 'ltr');
    const doctype = /^\s*(<!doctype[^>]*>)/i.exec(html)?.[1] ?? '<!DOCTYPE html>';
    return `${doctype}\n${page.outerHTML || new XMLSerializer().serializeToString(page)}`;
  } catch {
    return html;
  }
}
