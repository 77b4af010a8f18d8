/**
 * `npm run texts` lists the French texts of the interface as the translation looks them up, which is how the catalogues
 * write them: each with its place, then what could not be read.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { type ESTree, parseSync } from 'vite';
import { contientLettre, isAmount } from '../src/translation/neverTranslated';
import { ATTRIBUTS_TRADUITS } from '../src/translation/page';

type Node = ESTree.Node;

export interface Found {
  texts: { text: string; line: number }[];
  /** French that is changed or joined after it was written: no key can be drawn from it. */
  unreadable: { reason: string; line: number }[];
}

export function readTexts(file: string, source: string): Found {
  const { program, errors } = parseSync(file, source);
  if (errors[0]) throw new Error(`${file}: ${errors[0].message}`);
  const found: Found = { texts: [], unreadable: [] };
  const done = new Set<Node>();
  const lineAt = (offset: number) => source.slice(0, offset).split('\n').length;

  /** `shown`: the node stands where only texts stand. Elsewhere a text has to look French. */
  const visit = (node: Node, shown: boolean): void => {
    const reason = changedText(node);
    if (reason) found.unreadable.push({ reason, line: lineAt(node.start) });
    const parts = done.has(node) ? undefined : partsOf(node);
    for (const { forms, read, start } of parts ? sentencesIn(parts) : []) {
      for (const text of read) done.add(text);
      for (const text of new Set(forms.map(toKey))) {
        if (isWording(text) && (shown || showsTexts(node) || looksFrench(text))) {
          found.texts.push({ text, line: lineAt(start) });
        }
      }
    }
    for (const child of childrenOf(node)) visit(child, showsTexts(node) || (shown && HANDS_ON.has(node.type)));
  };
  visit(program, false);
  return found;
}

/** Fields and attributes of our own that hold what is shown: there a lone word is a text too. */
const TEXT_FIELDS = /^(?:\w*[lL]abel|\w*[tT]itle|text|help|message|description|question|example|phrase|unit)$/;

/** An element, a printed page, an attribute that is translated, a field for a text, or the name of a printed row. */
function showsTexts(node: Node): boolean {
  if (node.type === 'JSXAttribute') {
    const name = String(node.name.name);
    return ATTRIBUTS_TRADUITS.includes(name) || TEXT_FIELDS.test(name);
  }
  if (node.type === 'CallExpression') return isNamed(node.callee, 'ticketRow');
  if (node.type === 'TaggedTemplateExpression') return isNamed(node.tag, 'html');
  if (node.type === 'Property') return node.key.type === 'Identifier' && TEXT_FIELDS.test(node.key.name);
  return node.type === 'JSXElement' || node.type === 'JSXFragment';
}

const isNamed = (node: Node, ...names: string[]) => node.type === 'Identifier' && names.includes(node.name);

/** Code that shows one of its own parts as it is. */
const HANDS_ON = new Set<Node['type']>([
  'JSXExpressionContainer',
  'ParenthesizedExpression',
  'ConditionalExpression',
  'LogicalExpression',
]);

/** All that a piece of code can show, and the literals that this was read from. */
interface Reading {
  forms: string[];
  read: Node[];
}

/** Stands in a form for a value that only the running application knows. */
const VALUE = '\uFFFC';
const SOME_VALUE: Reading = { forms: [VALUE], read: [] };
/** A sentence with more forms than this keeps a placeholder for the words that vary. */
const MAX_FORMS = 16;

function formsOf(node: Node): Reading {
  const text = literalText(node);
  if (text !== undefined) return { forms: [text], read: [node] };
  if (node.type === 'JSXExpressionContainer' || node.type === 'ParenthesizedExpression') {
    return formsOf(node.expression);
  }
  if (node.type === 'ConditionalExpression') return either(formsOf(node.consequent), formsOf(node.alternate));
  if (node.type === 'LogicalExpression' && node.operator === '&&') {
    return either({ forms: [''], read: [] }, formsOf(node.right));
  }
  const parts = partsOf(node);
  if (!parts) return SOME_VALUE;
  const { forms, read } = sideBySide(parts.map(formsOf));
  return { forms, read: [node, ...read] };
}

function either(one: Reading, other: Reading): Reading {
  if (one === SOME_VALUE || other === SOME_VALUE) return SOME_VALUE;
  return { forms: [...one.forms, ...other.forms], read: [...one.read, ...other.read] };
}

function sideBySide(readings: Reading[]): Reading {
  return readings.reduce((before, reading) => {
    const next = before.forms.length * reading.forms.length > MAX_FORMS ? SOME_VALUE : reading;
    return {
      forms: before.forms.flatMap((start) => next.forms.map((end) => start + end)),
      read: [...before.read, ...next.read],
    };
  });
}

/** An element between two texts, or a tag in the text of a printed page. */
const MARKUP = /<(style|script)\b.*?<\/\1>|<\/?[a-z!][^<>]*>/gis;
const BREAK = '\uE000';
/** From here on one character for each part that is not a plain text. */
const FIRST_PART = 0xe001;

/** The parts stand side by side; each stretch that no markup interrupts is a sentence of its own. */
function sentencesIn(parts: Node[]): (Reading & { start: number })[] {
  let whole = '';
  const places = parts.map((part, i) => {
    const place = { at: whole.length, start: part.start + (part.type === 'JSXText' ? part.value.search(/\S|$/) : 0) };
    whole += literalText(part) ?? (holdsMarkup(part) ? '<br>' : String.fromCharCode(FIRST_PART + i));
    return place;
  });
  const stretches = whole.replace(MARKUP, (tag) => BREAK.repeat(tag.length)).matchAll(/[^\uE000]+/g);
  return [...stretches].map(({ 0: stretch, index }) => {
    const readings = stretch.split(/([\uE001-\uF8FF])/).map((piece) => {
      const part = parts[piece.charCodeAt(0) - FIRST_PART];
      return part ? formsOf(part) : { forms: [piece], read: [] };
    });
    const at = index + stretch.search(/\S|$/);
    const place = places.filter((candidate) => candidate.at <= at).pop()!;
    return { ...sideBySide(readings), start: place.start + at - place.at };
  });
}

/** What a text or an element shows, in this order; nothing for other code. */
function partsOf(node: Node): Node[] | undefined {
  switch (node.type) {
    case 'JSXElement':
    case 'JSXFragment':
      return node.children;
    case 'TemplateLiteral':
      return node.quasis.flatMap((quasi, i) => [quasi, ...node.expressions.slice(i, i + 1)]);
    case 'BinaryExpression':
      // A sum of numbers is a value.
      return node.operator === '+' && (partsOf(node.left) || partsOf(node.right)) ? [node.left, node.right] : undefined;
    case 'Literal':
      return typeof node.value === 'string' ? [node] : undefined;
    default:
      return undefined;
  }
}

function literalText(node: Node): string | undefined {
  switch (node.type) {
    case 'Literal':
      return typeof node.value === 'string' || typeof node.value === 'number' ? String(node.value) : '';
    case 'TemplateElement':
      return node.value.cooked ?? '';
    case 'JSXText':
      return jsxText(node.value);
    case 'JSXEmptyExpression':
      return '';
    default:
      return node.type === 'Identifier' && node.name === 'undefined' ? '' : undefined;
  }
}

/** Line breaks between elements and at the ends of lines are the source's, not the page's. */
function jsxText(source: string): string {
  const lines = source.split('\n');
  return lines
    .map((line, i) => (i > 0 ? line.trimStart() : line))
    .map((line, i) => (i < lines.length - 1 ? line.trimEnd() : line))
    .filter(Boolean)
    .join(' ');
}

function holdsMarkup(node: Node): boolean {
  if (node.type === 'JSXElement' || node.type === 'JSXFragment') return true;
  // Both make an element of a name.
  if (node.type === 'CallExpression' && isNamed(node.callee, 'asPrinted', 'ticketData')) return true;
  return (node.type === 'TemplateElement' && /<\/?[a-z]/i.test(node.value.raw)) || childrenOf(node).some(holdsMarkup);
}

/** Names of things, never shown. */
const NAMES: Partial<Record<Node['type'], string[]>> = {
  ImportDeclaration: ['source'],
  ImportExpression: ['source'],
  ExportNamedDeclaration: ['source'],
  ExportAllDeclaration: ['source'],
  Property: ['key'],
  MemberExpression: ['property'],
  SwitchCase: ['test'],
};

function childrenOf(node: Node): Node[] {
  if (node.type === 'JSXAttribute' && node.name.name === 'className') return [];
  const names = NAMES[node.type] ?? [];
  const children = Object.entries(node)
    .filter(([field]) => field !== 'parent' && !names.includes(field))
    .flatMap(([, value]) => value as unknown)
    .filter((value): value is Node => typeof value === 'object' && value !== null && 'type' in value);
  // What a text is compared with is a name; what it is glued to was read with it.
  if (node.type === 'BinaryExpression') return children.filter(({ type }) => type !== 'Literal');
  return children.filter(({ type }) => !type.startsWith('TS') || /^TS(As|NonNull|Satisfies)Expression$/.test(type));
}

const CHANGES = /^(?:to(?:Locale)?(?:Upper|Lower)Case|replace(?:All)?|concat|slice|substring|split)$/;

/** How French is changed or joined after it was written, if it is. */
function changedText(node: Node): string | undefined {
  if (node.type === 'AssignmentExpression' && node.operator === '+=' && isFrench(node.right)) return 'added with +=';
  if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return undefined;
  const { object, property } = node.callee;
  const method = property.type === 'Identifier' ? property.name : '';
  if (object.type !== 'ArrayExpression') {
    return CHANGES.test(method) && isFrench(object) ? `changed by .${method}()` : undefined;
  }
  const [glue] = node.arguments;
  // The translation takes lines and segments apart by itself.
  const parted = glue?.type === 'Literal' && /^(?: [·—–] |\n+)$/.test(String(glue.value));
  const french = object.elements.some((element) => element && isFrench(element));
  return method === 'join' && french && !parted ? 'joined by .join()' : undefined;
}

function isFrench(node: Node): boolean {
  return partsOf(node) !== undefined && formsOf(node).forms.map(toKey).some(looksFrench);
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: '\u00a0' };

/** The text as a catalogue key: one line where the page shows one, values numbered from {0}. */
function toKey(form: string): string {
  let values = 0;
  return form
    .replace(/^\s*\n\s*|\s*\n\s*$/g, '')
    .replace(/&(\w+);/g, (entity, name) => ENTITIES[name] ?? entity)
    .replaceAll(VALUE, () => `{${values++}}`);
}

/** Whether the translation looks the text up at all. */
function isWording(text: string): boolean {
  const filled = text.replace(/\{\d+\}/g, '0').trim();
  return contientLettre(filled) && !isAmount(filled);
}

const FRENCH_WORDS =
  /(?:^|[\s(])(?:le|la|les|un|une|des|du|de|au|aux|et|ou|est|sont|par|pour|sur|dans|avec|sans|pas|ce|cette|vous|votre|en(?= )|jours|mois|[dlnscj]['’]\p{L}+)(?=[\s).,:]|$)/iu;
const ENGLISH_WORDS = /\b(?:the|is|are|not|of|to|and|with|for|must|no|cannot|has|invalid|required)\b/i;

/** What looks French and is none. */
const NO_TEXTS = ['Bearer {0}', 'Disconnect requested', 'insufficient permissions', 'ZUVI Mobile'];
/** Texts that look like codes. */
const LONE_WORDS = ['commandes', 'factures'];

/** Tells the texts of the interface from names, codes, styles and messages for developers. */
function looksFrench(text: string): boolean {
  if (/\{(?!\d+\})|[;=](?! )|--/.test(text) || NO_TEXTS.includes(text)) return false;
  if (/[À-ÖØ-öø-ÿœŒ’«»…—→]/.test(text) || LONE_WORDS.includes(text)) return true;
  if (ENGLISH_WORDS.test(text)) return false;
  // "3 bons", "Montant", "PIN incorrect", "Wi-Fi local", "N° virement". A lone lower-case word may as well be a code.
  const words =
    /^(?:\{0\} |\p{Lu}{2,} |N° |− )?\(?\p{L}\p{Ll}(?:\p{Ll}+(?:\(s\)|\/\p{Lu}\p{Ll}+)?|-\p{L}+)(?: [\p{L}{}\d():.,&/?%=×-]+)*\)?$/u;
  return FRENCH_WORDS.test(text) || (words.test(text) && !/^\p{Ll}+$/u.test(text));
}

/** The files whose texts the pages show, and what was found in each. */
export function readPages(): (Found & { file: string })[] {
  return readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter(
      (name) =>
        /\.tsx?$/.test(name) && !/\.test\.|^translation\/|^link\/language\.|^kit\/(?:gallery|.*Pieces\.)/.test(name),
    )
    .sort()
    .map((name) => ({ file: `src/${name}`, ...readTexts(name, readFileSync(`src/${name}`, 'utf8')) }));
}

function main(): void {
  const pages = readPages();
  for (const { file, texts } of pages) {
    for (const { text, line } of texts) console.log(`${JSON.stringify(text)}  ${file}:${line}`);
  }
  const unreadable = pages.flatMap(({ file, unreadable: found }) =>
    found.map(({ reason, line }) => `${file}:${line}  ${reason}`),
  );
  if (unreadable.length > 0) console.log(['', 'Could not be read:', ...unreadable].join('\n'));
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) main();
