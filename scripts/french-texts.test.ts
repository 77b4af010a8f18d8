// biome-ignore-all lint/suspicious/noTemplateCurlyInString: these strings are source code
import { expect, test } from 'vitest';
import { readTexts } from './french-texts';

const texts = (source: string) => readTexts('page.tsx', source).texts.map(({ text }) => text);

test.each<[string, string, string[]]>([
  ['a sentence around values', '<p>Bonjour {nom}, il reste {n} bons</p>', ['Bonjour {0}, il reste {1} bons']],
  ['pieces between elements', "<p>Reste{' '}\n  <b>{n}</b>\n  à payer</p>", ['Reste ', 'à payer']],
  [
    'every form of a sentence',
    "<p>{n} {n > 1 ? 'bordereaux' : 'bordereau'} trouvé{n > 1 && 's'}</p>",
    ['{0} bordereaux trouvé', '{0} bordereaux trouvés', '{0} bordereau trouvé', '{0} bordereau trouvés'],
  ],
  [
    'a word that only some elements show',
    "<b>{nom ?? 'inconnu'}{ouvert ? <i>ouvert</i> : 'clos'}</b>",
    ['inconnu', 'ouvert', 'clos'],
  ],
  ['entities', '<p>L&apos;eau &amp; le vin</p>', ["L'eau & le vin"]],
  [
    'translated attributes only',
    '<input title="total" placeholder={a ? "nom" : `${n} max`} className="a et b" id="caisse" />',
    ['total', 'nom', '{0} max'],
  ],
  [
    'lone words in fields for texts and printed rows',
    "a({ label: 'urgent', code: 'urgence' }, <B title='Sous-total' name='total' />, ticketRow('critique', 'vide'))",
    ['urgent', 'Sous-total', 'critique', 'vide'],
  ],
  ['nested texts once', "const a = `Solde${n ? ` : ${n} dû` : ''}`;", ['Solde : {0} dû', 'Solde']],
  ['glued texts', "const a = 'Solde de ' + nom + ' : ' + (n + 1);", ['Solde de {0} : {1}']],
  [
    'printed pages',
    'html`<style>p{color:red}</style><p class="${c}">Imprimé le ${d}</p>\n  ${l.map((x) => html`<td>total</td><td>${x} Ar</td>`)} Caisse : ${asPrinted(nom)}`',
    ['Imprimé le {0}', ' Caisse : ', 'total'],
  ],
  [
    'short labels, whatever signs they hold',
    "a('Traitement…', 'PIN incorrect', 'Produits & Stock', 'Wi-Fi local', 'N° reçu(s)', 'A4 landscape', 'card card--row')",
    ['Traitement…', 'PIN incorrect', 'Produits & Stock', 'Wi-Fi local', 'N° reçu(s)'],
  ],
  [
    'no names, codes or messages for developers',
    `import a from 'Le module'; type T = 'Le type'; if (a === 'Espèces') f('GET', 'caisse', 'caisse.voir', \`/api/\${a}\`, 'The socket is not open', '12 Ar');`,
    [],
  ],
])('%s', (_, source, expected) => expect(texts(source)).toEqual(expected));

test('says where a text stands', () => {
  const source = '\nconst a = html`\n  <p>Un</p>\n  <p>Total dû</p>`;\nconst b = <p>\n  Solde\n</p>;';
  expect(readTexts('page.tsx', source).texts).toEqual([
    { text: 'Un', line: 3 },
    { text: 'Total dû', line: 4 },
    { text: 'Solde', line: 6 },
  ]);
});

test('names French that no key can be drawn from', () => {
  const source = `
    a += ' et réglé';
    b = \`Solde de \${nom}\`.toUpperCase();
    c = ['Le solde', x].join(', ');
    d = ['Le solde', x].join(' · ');
    e = 'Le solde'.includes(x);`;
  expect(readTexts('page.ts', source).unreadable).toEqual([
    { reason: 'added with +=', line: 2 },
    { reason: 'changed by .toUpperCase()', line: 3 },
    { reason: 'joined by .join()', line: 4 },
  ]);
});
