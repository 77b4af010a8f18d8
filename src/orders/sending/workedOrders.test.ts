/** Whole orders in the sample business, with amounts worked out by hand. */
import { beforeEach, expect, test } from 'vitest';
import {
  BOTTLES,
  CRATES,
  PACKAGING_PRICES,
  PACKAGINGS,
  PRICING_CATEGORIES,
  PRODUCT_PRICES,
  PRODUCTS,
} from '../../../dev-server/samples/catalogue';
import { NAMED_CUSTOMERS, ZONES } from '../../../dev-server/samples/customers';
import { createPhone } from '../../../tests/support/phone';
import type { Client } from '../../client-records/clientRecord';
import { installPlatform } from '../../link/platform';
import type { Product } from '../../products/productRecord';
import { addArticle, appliquerLigneModifiee, type Cart, cartForClient, hasLostPackage, type Pricing } from '../cart';
import { depassementsPlafonds, titreDepassement } from '../ceilingWarnings';
import { chargerColisDeVente, trouverColis } from '../colisDeVente';
import { fraisLivraison } from '../deliveryFee';
import { lignesConsigne } from '../deposits';
import { choixTarifsLigne, chosenTariff, readTariffs } from '../lines/lineTariffs';
import { recalculerConsigneEtFrais } from '../orderChecks';
import { buildOrder, createLineIds, depositTotal, orderTotals } from '../orderRecord';
import { pricesByCategory } from '../prices';
import { damagedList, type References, referencesById } from '../references';

const products = PRODUCTS as readonly Product[];
const product = (id: string) => products.find((candidate) => candidate.id === id)!;
const client = (id: string) => (NAMED_CUSTOMERS as readonly Client[]).find((candidate) => candidate.id === id)!;
const prices = pricesByCategory(PRODUCT_PRICES, PACKAGING_PRICES);
const references: References = {
  bottles: referencesById(BOTTLES),
  crates: referencesById(CRATES),
  zones: referencesById(ZONES),
};

let pricing: Pricing;
let newLineId: ReturnType<typeof createLineIds>;

beforeEach(async () => {
  installPlatform(createPhone({ now: Date.UTC(2027, 0, 4, 8) }).platform);
  newLineId = createLineIds();
  const packagings = await chargerColisDeVente(async () => PACKAGINGS);
  pricing = { categoryId: 'TG', prices, packagings, products };
});

/** Articles with their quantity, and the package for those that are not sold as units. */
const order = (...articles: [productId: string, quantity: number, packagingId?: string][]): Cart =>
  articles.reduce<Cart>((cart, [productId, quantity, packagingId]) => {
    const packaging = trouverColis(pricing.packagings.get(productId), packagingId);
    return addArticle(cart, { product: product(productId), quantity, packaging, warehouseId: '3' }, pricing, () =>
      newLineId('L'),
    );
  }, []);

const amounts = (cart: Cart) => cart.map(({ unitPrice, totalPrice }) => [unitPrice, totalPrice]);
const deposits = (cart: Cart) => lignesConsigne(cart, references.bottles, references.crates);
const fee = (id: string, cart: Cart) => fraisLivraison(client(id), references.zones, cart, references.crates);

test('three cases, and loose bottles of two kinds: prices, deposits, delivery, total and ceilings', () => {
  const cart = order(['P1', 3, 'PP1'], ['P1', 7], ['P2', 25]);
  expect(amounts(cart)).toEqual([
    [10_260, 30_780],
    [855, 5_985],
    [1_125, 28_125],
  ]);
  expect(
    deposits(cart).map(({ bottleId, crateId, quantity, totalPrice }) => [bottleId ?? crateId, quantity, totalPrice]),
  ).toEqual([
    ['B1', 43, 30_100],
    ['B2', 25, 12_500],
    ['K1', 4, 32_000],
    ['K2', 1, 10_000],
  ]);
  expect(fee('C1', cart)).toEqual({
    fee: 3_000,
    mode: 'per_package',
    zoneName: 'Ambatofisaka-Nord',
    unitFee: 500,
    unitCount: 6,
    label: 'Ambatofisaka-Nord · 6 colis',
  });

  const sent = buildOrder({
    id: 'DO1718000000123',
    client: client('C1'),
    cart,
    deposits: deposits(cart),
    deliveryFee: 3_000,
    warehouseId: '3',
    newLineId,
  });
  expect(sent).toMatchObject({
    number: 'BC000123',
    type: 'delivery',
    status: 'pending',
    clientName: 'Épicerie Voahirana',
    warehouseId: '3',
    subtotal: 64_890,
    vatAmount: 12_978,
    packagingDeposit: 84_600,
    deliveryFee: 3_000,
    total: 165_468,
    netTotal: 165_468,
    discount: 0,
    returns: [],
    date: '2027-01-04T08:00:00.000Z',
  });
  expect(sent.lines.map(({ id, type }) => [id?.replace(/\d{13}/, ''), type])).toEqual([
    ...[1, 2, 3].map((n) => [`L_${n}`, 'product']),
    ...[4, 5, 6, 7].map((n) => [`LP_${n}`, 'packaging']),
  ]);

  const outstanding = { merchandiseOutstanding: 405_040.4, packagingOutstanding: 162_300, slipCount: 6 };
  const warnings = depassementsPlafonds(outstanding, client('C1'), { nu: 67_890, emballage: 84_600 })!;
  expect(warnings).toMatchObject({ nu: false, emballage: true, bordereaux: false });
  expect(warnings.messages.map((text) => text.replace(/\s/g, ' '))).toEqual([
    'Plafond emballage dépassé : encours 162 300 Ar + commande 84 600 Ar > plafond 200 000 Ar.',
  ]);
  expect(titreDepassement(warnings)).toBe('Plafond dépassé');
});

test('what is delivered of an order has its deposits and its fee worked out anew', () => {
  const delivered = order(['P1', 2, 'PP1'], ['P1', 7], ['P2', 25]);
  expect(orderTotals(delivered, deposits(delivered), fee('C1', delivered)!.fee)).toMatchObject({
    subtotal: 54_630,
    packagingDeposit: 68_200,
    deliveryFee: 2_500,
  });
});

test('another customer gets his own prices, but no price for a package that is gone', async () => {
  const { packagings } = pricing;
  // The package was still there when its line was made.
  const alive = PACKAGINGS.map((packaging) => ({ ...packaging, deletedAt: null }));
  pricing = { ...pricing, packagings: await chargerColisDeVente(async () => alive) };
  let cart = order(['P1', 2, 'PP1'], ['P1', 7], ['P1', 1, 'PP5']);
  const tarifs = readTariffs(PRICING_CATEGORIES, '3', { allowedPricingCategoryIds: ['TG', 'TS', 'TD'] });
  for (const line of [cart[0]!, cart[2]!]) {
    const packaging = trouverColis(pricing.packagings.get('P1'), line.packagingId);
    const choices = choixTarifsLigne(line, packaging, { tarifs, product: product('P1'), categoryId: 'TG', prices });
    const choice = chosenTariff(choices.find(({ cle }) => cle === 'cat:TS')!);
    cart = appliquerLigneModifiee(cart, line.id, line.quantity, undefined, choice, pricing).cart;
  }
  expect(amounts(cart)).toEqual([
    [11_400, 22_800],
    [855, 5_985],
    [5_400, 5_400],
  ]);
  expect(cart[0]).toMatchObject({ linePricingCategoryId: 'TS', linePricingCategoryName: 'Semi-gros' });

  pricing = { ...pricing, packagings, categoryId: client('C4').pricingCategoryId };
  const changed = cartForClient(cart, pricing, false);
  expect(changed.message).toBe('1 ligne remise au tarif du nouveau client');
  expect(amounts(changed.cart)).toEqual([
    [12_000, 24_000],
    [1_000, 7_000],
    [5_400, 5_400],
  ]);
  expect(changed.cart.map(({ linePricingCategoryId }) => linePricingCategoryId)).toEqual([undefined, undefined, 'TS']);
  expect(changed.cart.filter((line) => hasLostPackage(line, packagings))).toHaveLength(1);

  // The same customer picked again: the prices of today, at each line's own tariff.
  expect(cartForClient(cart, { ...pricing, categoryId: 'TG' }, true)).toEqual({ cart, message: null });
});

test('an order is not sent with other amounts than those on the sheet', () => {
  const cart = order(['P1', 2, 'PP1']);
  const shown = { cart, client: client('C5'), packagingLines: deposits(cart), deliveryFee: 3_000, ...references };
  expect(recalculerConsigneEtFrais(shown)).toMatchObject({ deliveryFee: 3_000, message: null });

  const bottles = referencesById<(typeof BOTTLES)[number]>(
    BOTTLES.map((bottle) => (bottle.id === 'B1' ? { ...bottle, unitPrice: 750.5 } : bottle)),
  ) as References['bottles'];
  const zones = referencesById<(typeof ZONES)[number]>([{ ...ZONES[0]!, deliveryFee: 4_500 }]);
  const both = recalculerConsigneEtFrais({ ...shown, bottles, zones });
  expect([depositTotal(both.packagingLines), both.deliveryFee]).toEqual([34_012, 4_500]);
  const said = (result: typeof both) => result.message?.replace(/\u202f/g, ' ');
  expect(said(both)).toBe(
    "La consigne a changé depuis l'affichage (34 012 au lieu de 32 800 : prix d'une bouteille ou d'un casier modifié entre-temps — consigne recalculée : Bouteille 65 cl (bouteille) 24 × 750,5 ; Casier 12 (casier) 2 × 8 000) ; les frais de livraison ont changé depuis l'affichage (4 500 au lieu de 3 000 : zone ou mode de livraison du client modifié entre-temps) : rien n'a été enregistré. Les montants affichés viennent d'être recalculés : vérifiez-les, puis enregistrez à nouveau.",
  );
  expect(said(recalculerConsigneEtFrais({ ...shown, zones }))).toMatch(
    /^Les frais de livraison ont changé depuis l'affichage \(4 500 au lieu de 3 000 : .* : rien n'a été enregistré\. Les/,
  );
  const none = recalculerConsigneEtFrais({ ...shown, bottles: new Map(), crates: new Map() });
  expect(said(none)).toMatch(
    /^La consigne a changé .* \(0 au lieu de 32 800 : .* consigne recalculée : aucun emballage consigné\) : rien n'a été/,
  );
  // The sheet has taken the new amounts: the next press sends.
  expect(recalculerConsigneEtFrais({ ...shown, ...both, bottles, zones }).message).toBeNull();
});

test('an unreadable price holds up the order that needs it, and no other', () => {
  const cart = order(['P1', 2, 'PP1']);
  const listWith = (damaged: string) => {
    const bottles = BOTTLES.map((bottle) => (bottle.id === damaged ? { ...bottle, unitPrice: 'abc' } : bottle));
    return damagedList(cart, client('C5'), { ...references, bottles: referencesById(bottles) });
  };
  expect([listWith('B1'), listWith('B2')]).toEqual(['bottles', undefined]);
});
