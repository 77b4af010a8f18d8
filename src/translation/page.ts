/**
 * The page is built in French and translated where it stands: each text node and a few attributes are rewritten into
 * the language in force. Only the values of existing text nodes and attributes are ever written, since React compares
 * with what it rendered before and would not notice; nodes that come, go or merge would break it.
 */
import { currentLanguage, LANGUES, onLanguageChange } from '../link/language';
import { isolateUntranslated, traduireAvecCache } from './cascade';
import { contientLettre, isAmount } from './neverTranslated';

export const ATTRIBUTS_TRADUITS = ['placeholder', 'title', 'aria-label', 'alt'];

/** Code, typed text, and data that only looks like text. An option without a value is its own value. */
const EXCLUDED =
  'style, script, noscript, code, pre, template, [data-zuvi-brut], ' +
  '[contenteditable]:not([contenteditable="false"]), option:not([value])';

/** What was rewritten: the French source, and what was written in its place. */
interface Trace {
  orig: string;
  rendu: string;
}
const textTraces = new WeakMap<Text, Trace>();
const attributeTraces = new WeakMap<Element, Map<string, Trace>>();

let root: Element | undefined;
let observer: MutationObserver | undefined;
let removeListener: (() => void) | undefined;
let appliedLanguage = 'fr';

/** From now on the element shows the language in force, whatever the page changes in it. */
export function attacherTraductionPage(element: Element | null = document.body): void {
  reinitialiserTraductionDom();
  if (!element) return;
  root = element;
  removeListener = onLanguageChange(observerTraduction);
  observerTraduction();
}

export function reinitialiserTraductionDom(): void {
  observer?.disconnect();
  removeListener?.();
  observer = undefined;
  removeListener = undefined;
  root = undefined;
  appliedLanguage = 'fr';
}

/** Brings the whole page into the language in force. Runs at each change of language and when a catalogue arrives. */
function observerTraduction(): void {
  if (!root) return;
  const language = currentLanguage();
  if (language === 'fr') {
    observer?.disconnect();
    observer = undefined;
    if (appliedLanguage !== 'fr') traduireArbre(root, 'fr');
  } else {
    if (!observer && typeof MutationObserver === 'function') {
      observer = new MutationObserver(surMutationsTraduction);
      observer.observe(root, {
        subtree: true,
        childList: true,
        characterData: true,
        attributeFilter: ATTRIBUTS_TRADUITS,
      });
    }
    traduireArbre(root, language);
    forgetOwnWrites();
  }
  appliedLanguage = language;
}

function surMutationsTraduction(changes: MutationRecord[]): void {
  const language = currentLanguage();
  if (language !== 'fr') {
    const parents = new Set<Element>();
    const additions = new Set<Element>();
    for (const { type, target, addedNodes, attributeName } of changes) {
      if (type === 'attributes') {
        traduireAttribut(target as Element, attributeName!, language);
        continue;
      }
      const parent = type === 'characterData' ? target.parentElement : target;
      if (isElement(parent)) parents.add(parent);
      for (const node of addedNodes) if (isElement(node)) additions.add(node);
    }
    for (const parent of parents) if (parent.isConnected) traduireTextesEnfants(parent, language);
    for (const added of additions) if (added.isConnected) traduireArbre(added, language);
  }
  forgetOwnWrites();
}

function forgetOwnWrites(): void {
  observer?.takeRecords();
}

export function traduireArbre(node: Node, language: string): void {
  const element = isElement(node)
    ? node
    : node.nodeType === Node.DOCUMENT_NODE
      ? (node as Document).documentElement
      : node.parentElement;
  if (element) translateElement(element, language, estExclueDeTraduction(element));
}

function translateElement(element: Element, language: string, excluded: boolean): void {
  traduireTextesEnfants(element, language, excluded);
  for (const name of ATTRIBUTS_TRADUITS) {
    if (element.hasAttribute(name)) traduireAttribut(element, name, language, excluded);
  }
  for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
    translateElement(child, language, excluded || child.matches(EXCLUDED));
  }
}

function estExclueDeTraduction(element: Element): boolean {
  return element.closest(EXCLUDED) !== null;
}

function traduireTextesEnfants(element: Element, language: string, excluded = estExclueDeTraduction(element)): void {
  // What stands in it is typed; only its attributes are the page's.
  if (element.localName === 'textarea') return;
  for (const run of textRuns(element)) {
    const sources = run.map(texteOriginal);
    const texts = excluded ? sources : translateRun(sources, language);
    run.forEach((node, i) => {
      ecrireTexteTraduit(node, sources[i]!, texts[i]!);
    });
  }
}

/** The text nodes that stand side by side in an element; comments do not part them. */
function textRuns(element: Element): Text[][] {
  let run: Text[] = [];
  const runs = [run];
  for (let node = element.firstChild; node; node = node.nextSibling) {
    if (node.nodeType === Node.TEXT_NODE) run.push(node as Text);
    else if (node.nodeType !== Node.COMMENT_NODE) {
      run = [];
      runs.push(run);
    }
  }
  return runs;
}

/**
 * What adjacent text nodes show for their French sources. A page renders "3 bordereaux trouvés" as several nodes, but
 * the catalogue holds the sentence: it then stands whole in the first node, and the others are empty.
 */
export function translateRun(sources: string[], language: string): string[] {
  if (language === 'fr') return sources;
  if (sources.length > 1 && sources.some(contientLettre)) {
    const phrase = sources.join('');
    const translated = traduire(phrase, language);
    const first = sources.findIndex(Boolean);
    if (translated !== phrase) return sources.map((_, i) => (i === first ? translated : ''));
  }
  const texts = sources.map((source) => traduire(source, language));
  const french = texts.join('');
  if (french !== sources.join('')) return texts;
  const shown = isolateUntranslated(french, language);
  return shown === french ? texts : texts.map((_, i) => (i === 0 ? shown : ''));
}

/** A text that the page changed since it was rewritten is new French. */
function texteOriginal(node: Text): string {
  return sourceOf(node.data, textTraces.get(node));
}

function ecrireTexteTraduit(node: Text, source: string, text: string): void {
  if (node.data !== text) node.data = text;
  if (text === source) textTraces.delete(node);
  else textTraces.set(node, { orig: source, rendu: text });
}

function traduireAttribut(
  element: Element,
  name: string,
  language: string,
  excluded = estExclueDeTraduction(element),
): void {
  const traces = attributeTraces.get(element) ?? new Map<string, Trace>();
  const current = element.getAttribute(name);
  if (current === null) {
    traces.delete(name);
    return;
  }
  const source = sourceOf(current, traces.get(name));
  const text = excluded ? source : traduire(source, language);
  if (text !== current) element.setAttribute(name, text);
  if (text === source) traces.delete(name);
  else attributeTraces.set(element, traces.set(name, { orig: source, rendu: text }));
}

function sourceOf(current: string, trace: Trace | undefined): string {
  return trace?.rendu === current ? trace.orig : current;
}

function isElement(node: Node | null): node is Element {
  return node?.nodeType === Node.ELEMENT_NODE;
}

/** One text in the language, or the text itself where there is no translation. */
export function traduire(text: string, language: string): string {
  if (language === 'fr' || !text || !contientLettre(text) || isAmount(text.trim())) return text;
  const translation = traduireAvecCache(text, language);
  if (translation !== text || !/\s{2}|[\n\r\u00a0]/.test(text)) return translation;

  // Source code breaks and indents its texts; the catalogue holds them on one line.
  const condensed = text.replace(/\s+/g, ' ');
  const core = condensed.trim();
  const translated = traduireAvecCache(core, language);
  return translated === core ? text : condensed.replace(core, () => translated);
}

/** A complete HTML document, such as a print, in the language. What cannot be parsed stays French. */
export function traduireDocumentHtml(html: string, language: string = currentLanguage()): string {
  if (language === 'fr' || !html || typeof DOMParser !== 'function') return html;
  try {
    const page = new DOMParser().parseFromString(html, 'text/html').documentElement;
    traduireArbre(page, language);
    page.setAttribute('lang', language);
    page.setAttribute('dir', LANGUES.some(({ code, rtl }) => code === language && rtl) ? 'rtl' : 'ltr');
    const doctype = /^\s*(<!doctype[^>]*>)/i.exec(html)?.[1] ?? '<!DOCTYPE html>';
    return `${doctype}\n${page.outerHTML || new XMLSerializer().serializeToString(page)}`;
  } catch {
    return html;
  }
}
