import { describe, expect, test } from 'vitest';
import type { LigneInventaire, MouvementPendant } from './comptageApi';
import {
  affichageComptage,
  compterLignes,
  filtrerLignes,
  lineAfter,
  replaceLines,
  stockVisible,
  tailleColis,
  totalPaniers,
} from './countLines';
import {
  alreadyCounted,
  alreadyCountedMessage,
  avertissementsPaniers,
  decrireMouvement,
  formatHeureComptage,
  replacedEntryMessage,
  textesQuestionMouvement,
  titreMouvementPendant,
  transferWarnings,
} from './countTexts';

const line = (id: string, fields: Partial<LigneInventaire> = {}): LigneInventaire => ({
  id,
  itemType: 'product',
  itemId: id,
  itemName: `Article ${id}`,
  countedQuantity: null,
  ecartSaisi: null,
  ...fields,
});
const names = (lines: readonly LigneInventaire[]) => lines.map(({ id }) => id);

/** 9:05 on this phone. */
const FIVE_PAST_NINE = new Date(2027, 0, 4, 9, 5).toISOString();

describe('the lines of a fiche', () => {
  const lines = [
    line('A', { itemName: 'Épicéa Rosé', itemCode: 'ER-1' }),
    line('B', { countedQuantity: 0 }),
    line('C', { ecartSaisi: -3, itemCode: 'é77' }),
  ];

  test('0 counts as counted, also as a difference', () => {
    expect(compterLignes(lines)).toEqual({ a_compter: 1, comptes: 2, tous: 3 });
    expect(compterLignes([line('D', { ecartSaisi: 0 })])).toMatchObject({ comptes: 1 });
  });

  test.each([
    ['a_compter', '', 'A'],
    ['comptes', '', 'BC'],
    ['tous', '', 'ABC'],
    ['tous', '  EPICEA rose ', 'A'],
    ['tous', 'E7', 'C'],
    ['comptes', 'epicea', ''],
  ] as const)('under "%s", a search for "%s" finds %s', (tab, search, found) => {
    expect(names(filtrerLignes(lines, { tab, search })).join('')).toBe(found);
  });

  test.each([
    [{ ecartSaisi: -3 }, { texte: '−3', ecart: true }],
    [
      { ecartSaisi: 4, countedQuantity: 12 },
      { texte: '+4', ecart: true },
    ],
    [{ ecartSaisi: 0 }, { texte: '0', ecart: true }],
    [{ countedQuantity: 1_000_000 }, { texte: '1000000', ecart: false }],
    [{}, undefined],
  ])('%o is shown as %o', (counted, shown) => {
    expect(affichageComptage(line('A', counted))).toEqual(shown);
  });

  test('stock is visible as soon as one line has it, 0 included', () => {
    expect(stockVisible(lines)).toBe(false);
    expect(stockVisible([...lines, line('D', { systemQuantity: 0 })])).toBe(true);
  });

  test.each([
    [24, 24],
    ['24', 24],
    [1, undefined],
    ['beaucoup', undefined],
    [undefined, undefined],
  ])('a crate of %o gives packages of %o', (capacity, size) => {
    const crates = [{ id: 'K1', capacity: capacity as number }];
    expect(tailleColis({ id: 'P1', saleCrateId: 'K1' }, crates)).toBe(size);
    expect(tailleColis({ id: 'P1', saleCrateId: 'K2' }, crates)).toBeUndefined();
  });

  test('after a count the next line that is still to be counted follows, whatever a colleague did', () => {
    const before = ['A', 'B', 'C', 'D'].map((id) => line(id));
    const colleague = line('C', { countedQuantity: 7 });
    const after = replaceLines(before, [
      colleague,
      line('B', { countedQuantity: 2 }),
      line('Z', { countedQuantity: 1 }),
    ]);
    expect(names(after)).toEqual(['A', 'B', 'C', 'D']);
    const left = filtrerLignes(after, { tab: 'a_compter', search: '' });
    expect(lineAfter('B', before, left)?.id).toBe('D');
    expect(lineAfter('D', before, left)).toBeUndefined();
    expect(lineAfter('Z', before, left)).toBeUndefined();
  });
});

describe('what a count tells', () => {
  const movement = (sens: string, quantite = 6, document = 'SALE'): MouvementPendant => {
    return { sens, quantite, document, heure: FIVE_PAST_NINE };
  };
  const [entry, exit, other] = ['entree', 'sortie', 'autre'].map((sens) => movement(sens, 1)) as [
    MouvementPendant,
    MouvementPendant,
    MouvementPendant,
  ];

  test.each([
    [{ articles: 1 }, '1 unité est dans un panier en attente. Si elle est encore sur place, ne la comptez pas.'],
    [{ articles: 2 }, '2 unités sont dans des paniers en attente. Si elles sont encore sur place, ne les comptez pas.'],
    [{ casiers: 1 }, '1 casier est dans un panier pas encore validé. S’il est encore là, comptez-le.'],
    [{ casiers: 2 }, '2 casiers sont dans des paniers pas encore validés. S’ils sont encore là, comptez-les.'],
    [{ vides: 1 }, '1 vide arrive avec des paniers pas encore validés. Ne le comptez pas.'],
    [{ vides: 2 }, '2 vides arrivent avec des paniers pas encore validés. Ne les comptez pas.'],
  ])('baskets with %o', (baskets, sentence) => {
    expect(avertissementsPaniers(baskets)).toEqual([sentence]);
  });

  test('baskets and transfers warn in their order, and only of what there is', () => {
    const baskets = { vides: 3, casiers: 2, articles: 1 };
    expect(avertissementsPaniers(baskets).map((sentence) => sentence[0])).toEqual(['1', '2', '3']);
    expect(totalPaniers(baskets)).toBe(6);
    expect([avertissementsPaniers(null), totalPaniers(undefined)]).toEqual([[], 0]);
    expect(transferWarnings({ entrants: 1, sortants: 2 })).toEqual([
      '1 transfert en route vers cet entrepôt : ne comptez que ce qui est déjà rangé.',
      '2 transferts en route depuis cet entrepôt : ne comptez que ce qui est encore là.',
    ]);
  });

  test.each([
    [FIVE_PAST_NINE, '9 h 05'],
    [new Date(2027, 0, 4, 14, 30).toISOString(), '14 h 30'],
    ['hier', 'hier'],
    [null, ''],
  ])('the time %s is read as "%s"', (time, text) => {
    expect(formatHeureComptage(time)).toBe(text);
  });

  test.each([
    [movement('sortie'), 'Sortie de 6, vente, à 9 h 05'],
    [movement('entree', 2.5, 'credit_note'), 'Entrée de 2.5, avoir, à 9 h 05'],
    [movement('autre', 1, 'Tri_des_vides'), 'Sortie de 1, Tri des vides, à 9 h 05'],
    [movement('sortie', 1, ''), 'Sortie de 1, mouvement, à 9 h 05'],
  ])('a movement %o', (move, sentence) => {
    expect(decrireMouvement(move)).toBe(sentence);
  });

  test.each([
    [[], 'Le stock a changé pendant que vous comptiez'],
    [[movement('entree', 2), movement('entree', 3)], '5 entrées pendant votre comptage'],
    [[entry], '1 entrée pendant votre comptage'],
    [[exit], '1 sortie pendant votre comptage'],
    [[movement('sortie', 6)], '6 sorties pendant votre comptage'],
    [[entry, exit], 'Des mouvements pendant votre comptage'],
    [[other], '0 sortie pendant votre comptage'],
    [[movement('sortie', 1.1), movement('sortie', 2.2)], '3.3 sorties pendant votre comptage'],
  ])('the question about %o', (movements, title) => {
    expect(titreMouvementPendant(movements)).toBe(title);
  });

  test.each([
    [[entry, entry], 'La marchandise n’était pas encore arrivée quand j’ai compté.'],
    [[exit], 'La marchandise était encore là quand j’ai compté.'],
    [[entry, exit], 'J’ai compté avant ces mouvements.'],
    [[], 'J’ai compté avant ces mouvements.'],
  ])('the first answer about %o', (movements, sentence) => {
    expect(textesQuestionMouvement(movements).avant).toBe(sentence);
  });

  test.each([
    [
      { parNom: 'Noro', a: FIVE_PAST_NINE, compte: 12 },
      /^Noro a déjà .* article à 9 h 05\. Quantité comptée : 12\. Rem/,
    ],
    [{ parNom: 'Noro', ecartSaisi: 0, compte: 12 }, /^Noro a déjà compté cet article\. Écart saisi : 0\. Remplacer/],
    [{}, /^Un autre compteur a déjà compté cet article\. Remplacer/],
  ])('a line counted by somebody else: %o', (result, text) => {
    expect(alreadyCountedMessage(result)).toMatch(text);
  });

  test('earlier counts are told with what is known of them', () => {
    expect(replacedEntryMessage({ a: FIVE_PAST_NINE })).toMatch(
      /^Un autre compteur a remplacé cette saisie à 9 h 05\./,
    );
    const counted = (comptage?: LigneInventaire['comptage']) =>
      alreadyCounted(line('A', { countedQuantity: 0, comptage }))?.replace(
        '. Votre saisie remplacera ce comptage.',
        '',
      );
    expect(counted({ parNom: 'Noro', a: FIVE_PAST_NINE })).toBe('Déjà compté par Noro à 9 h 05');
    expect(counted({ parNom: 'Noro' })).toBe('Déjà compté par Noro');
    expect(counted()).toBe('Déjà compté');
    expect(alreadyCounted(line('A'))).toBeUndefined();
  });
});
