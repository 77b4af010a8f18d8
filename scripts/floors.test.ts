import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize } from 'node:path';
import { parseSync } from 'vite';
import { expect, test } from 'vitest';

/** Imports point down this list, never up. */
const FLOORS = [
  ['link'],
  ['translation'],
  ['kit'],
  ['journal'],
  ['shell'],
  ['client-records'],
  ['treasury', 'slips'],
  [
    'agenda',
    'collection',
    'customers',
    'dashboard',
    'deliveries',
    'orders',
    'presence',
    'products',
    'purchasing',
    'receipts',
    'setup',
    'staff',
    'stock',
    'supplier-settlements',
  ],
];

/** Pages are loaded on first use by the one table that names them, and by the root screen. */
const MAY_NAME_PAGES = /^shell\/(App|pages)$/;

test('imports point down the floors, and files never stand in a circle', () => {
  const imports = readImports('src');
  const wrong: string[] = [];
  for (const [file, targets] of imports) {
    for (const { target } of targets) {
      if (floor(target) > floor(file) && !MAY_NAME_PAGES.test(file)) wrong.push(`${file} → ${target}`);
    }
  }
  expect(wrong).toEqual([]);
  expect(circles(imports)).toEqual([]);
});

test('the README leads to files that exist', () => {
  const links = [...readFileSync('README.md', 'utf8').matchAll(/\]\((?!\w+:)([^)]+)\)/g)].map(([, path]) => path!);
  expect(links.filter((path) => !existsSync(path))).toEqual([]);
  expect(links.length).toBeGreaterThan(0);
});

function floor(file: string): number {
  const index = FLOORS.findIndex((folders) => folders.includes(file.split('/')[0] ?? ''));
  return index < 0 ? FLOORS.length : index;
}

type Imports = Map<string, { target: string; lazy: boolean }[]>;

/** What each source file imports of the project, types aside: they leave no trace in the build. */
function readImports(root: string): Imports {
  const files = readdirSync(root, { recursive: true, encoding: 'utf8' }).filter(
    (name) => /\.tsx?$/.test(name) && !/\.test\.|\.d\.ts$/.test(name),
  );
  return new Map(
    files.map((file) => {
      const { module } = parseSync(file, readFileSync(join(root, file), 'utf8'));
      const statics = module.staticImports
        .filter(({ entries }) => entries.length === 0 || entries.some((entry) => !entry.isType))
        .map(({ moduleRequest }) => ({ path: moduleRequest.value, lazy: false }));
      const source = readFileSync(join(root, file), 'utf8');
      const lazy = module.dynamicImports.map(({ moduleRequest }) => ({
        path: source.slice(moduleRequest.start, moduleRequest.end).replace(/['"`]/g, ''),
        lazy: true,
      }));
      const targets = [...statics, ...lazy]
        .filter(({ path }) => path.startsWith('.') && !/\.(css|json)$/.test(path))
        .map(({ path, lazy }) => ({ target: normalize(join(dirname(file), path)), lazy }));
      return [file.replace(/\.tsx?$/, ''), targets];
    }),
  );
}

function circles(imports: Imports): string[] {
  const done = new Set<string>();
  const found: string[] = [];
  const walk = (file: string, path: string[]) => {
    if (path.includes(file)) found.push([...path.slice(path.indexOf(file)), file].join(' → '));
    if (done.has(file) || path.includes(file)) return;
    for (const { target, lazy } of imports.get(file) ?? []) if (!lazy) walk(target, [...path, file]);
    done.add(file);
  };
  for (const file of imports.keys()) walk(file, []);
  return found;
}
