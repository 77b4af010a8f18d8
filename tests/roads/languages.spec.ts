import { expect, type Locator, type Page } from '@playwright/test';
import arabic from '../../src/translation/catalogues/ar.json' with { type: 'json' };
import chinese from '../../src/translation/catalogues/zh.json' with { type: 'json' };
import { test } from './practice';
import { moneyOf, sheet, shown, tap } from './slipPage';

test('in Arabic, a payment whose answer is lost is understood, recorded once and printed', async ({
  openPhone,
  practice: { business, prints },
}) => {
  const page = await openPhone({ username: 'recouvre', path: '/profil' });
  const go = (path: string) => page.evaluate((hash) => location.assign(hash), `#${path}`);
  const act = async (name: string | RegExp) => {
    await tap(page, arabic.Actions);
    await tap(page, name);
  };
  await page.getByRole('radio', { name: 'العربية' }).click();
  await go('/bordereaux/S13');
  await act(arabic['Ajouter un paiement']);
  await tap(page, /^تحصيل الكل: .90/);
  business.levers.loseNextAnswer({ path: 'settlement-add-payment' });
  business.levers.refuseNext({ path: '/payments/', status: 503, times: 2 });
  await tap(page, /^تحصيل .90/);
  await expect(sheet(page)).toContainText('ربما حُفظت الدفعة: الخادم لا يستجيب');
  await tap(page, arabic['Vérifier à nouveau']);
  await expect(sheet(page)).toContainText('لم يُضَف شيء');
  expect(moneyOf(business, 'S13')).toEqual([90_000]);

  await page.goBack();
  await act(/58 mm/);
  await expect.poll(() => prints.length).toBe(1);
  expect(prints[0]!.html).toContain('<html lang="ar" dir="rtl">');
  expect(prints[0]!.html).toContain('<span>الرصيد المتبقي</span>');

  await go('/profil');
  await page.getByRole('radio', { name: 'Français' }).click();
  await go('/bordereaux/S13');
  await shown(page, 'Paiement reçu');
  await expect(page.locator('body')).not.toContainText(/\p{Script=Arabic}/u);
});

/** The words as they stand in the element from left to right. */
const fromTheLeft = (element: Locator, words: string[]) =>
  element.evaluate((root, wanted) => {
    const range = document.createRange();
    const left = (word: string) => {
      const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
      while (texts.nextNode()) {
        const node = texts.currentNode as Text;
        const start = node.data.indexOf(word);
        if (start < 0) continue;
        range.setStart(node, start);
        range.setEnd(node, start + word.length);
        return range.getBoundingClientRect().left;
      }
      throw new Error(`No ${word} in ${root.textContent}`);
    };
    return wanted
      .map((word) => [word, left(word)] as const)
      .sort(([, a], [, b]) => a - b)
      .map(([word]) => word);
  }, words);

test('in Arabic, a unit follows its number to the left, and a package keeps its numbers to the right', async ({
  openPhone,
}) => {
  const page = await openPhone({ username: 'admin', path: '/profil' });
  await page.getByRole('radio', { name: 'العربية' }).click();
  await page.evaluate(() => location.assign('#/produits'));
  const product = page.getByRole('article').filter({ hasText: '-2,5' });
  expect(await fromTheLeft(product, ['-', '2,5', 'زجاجة'])).toEqual(['زجاجة', '-', '2,5']);

  await page.evaluate(() => location.assign('#/livraisons/order-DO1767000000101'));
  const line = page.locator('.ledger').filter({ hasText: 'Casier de 12' });
  expect(await fromTheLeft(line, ['3', 'Casier de 12', ' ×12'])).toEqual(['3', 'Casier de 12', ' ×12']);
});

test('the sheet of a closed cash box is printed in Arabic, but for what people typed', async ({
  openPhone,
  practice: { prints },
}) => {
  const page = await openPhone({ username: 'admin', path: '/profil' });
  await page.getByRole('radio', { name: 'العربية' }).click();
  await page.evaluate(() => location.assign('#/tresorerie/T4'));
  await tap(page, arabic.Imprimer);
  await tap(page, /58 mm/);
  await expect.poll(() => prints.length).toBe(1);
  const printed = prints[0]!.html.replace(/<[^>]*>/g, '\n');
  for (const text of [arabic['Ouverture de caisse'], 'Vente au dépôt']) expect(printed).toContain(`\n${text}\n`);
  expect(printed).not.toContain('Paiement client');
});

/** A page, and what is touched there: texts of the interface, or a name. */
const PLACES: [path: string, ...touched: string[]][] = [
  ['/tableau-de-bord'],
  ['/bordereaux'],
  ['/bordereaux/S13'],
  ['/bordereaux/S13', 'Actions', 'Ajouter un paiement'],
  ['/encaissements'],
  ['/tresorerie'],
  ['/tresorerie/T2'],
  ['/clients'],
  ['/clients/C7'],
  ['/produits'],
  ['/produits/P6'],
  ['/livraisons'],
  ['/livraisons', 'Nouveau bon de commande'],
  ['/livraisons/order-DO1767000000102'],
  ['/mouvements-stock'],
  ['/inventaire'],
  ['/inventaire/FI41'],
  ['/inventaire/FI41', 'Limonade Ranomamy'],
  ['/casse'],
  ['/casse/FC12'],
  ['/fournisseurs'],
  ['/fournisseurs/SUP5'],
  ['/fournisseurs/SUP5/bordereaux/BF02'],
  ['/fournisseurs/SUP5/bordereaux/BF02', "Plus d'actions", 'Enregistrer un paiement'],
  ['/employes'],
  ['/employes/E1'],
  ['/employes/E1', 'Payer'],
  ['/profil'],
  ['/profil/code-presence'],
];

/** Names inside a sentence, reasons that people typed at the office, a state that the application does not know. */
const NAMES =
  /ZUVI Mobile|Claude|Coffre direction|Banque Fanilosoa|Gargote Tsilavina|Carburant|validated|Dépôt Ambatofisaka|Haja|Noro|dmin/;

/** Chinese shares no letter with French: a text with three small Latin letters was not translated. */
const frenchOn = (page: Page) =>
  page.evaluate(() => {
    const untranslated = (text: string | null, element: Element) =>
      text && /[a-zà-ÿ]{3}/.test(text) && !element.closest('style, script, [data-zuvi-brut]') ? [text] : [];
    return [...document.body.querySelectorAll('*')].flatMap((element) => [
      ...[...element.childNodes].flatMap((node) => (node instanceof Text ? untranslated(node.data, element) : [])),
      ...['placeholder', 'title', 'aria-label', 'alt'].flatMap((name) =>
        untranslated(element.getAttribute(name), element),
      ),
    ]);
  });

test('no page and no sheet keeps a French text in another language', async ({ openPhone }) => {
  const texts: Record<string, string> = chinese;
  const page = await openPhone({ username: 'admin', path: '/profil' });
  await page.getByRole('radio', { name: '中文' }).click();
  for (const [path, ...touched] of PLACES) {
    const place = [path, ...touched].join(' › ');
    await page.evaluate((hash) => location.assign(hash), `#${path}`);
    // Names stand there as soon as the page has been read.
    await expect(page.locator('main :is([data-zuvi-brut], .empty)').first(), place).toBeVisible();
    for (const name of touched) await tap(page, texts[name] ?? name);
    if (touched.length > 0) await expect(page.locator('.sheet, .count-editor').last(), place).toBeVisible();
    await expect.poll(async () => (await frenchOn(page)).filter((text) => !NAMES.test(text)), place).toEqual([]);
    if (touched.length > 0) await page.goBack();
  }
});
