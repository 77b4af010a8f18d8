import { expect } from '@playwright/test';
import arabic from '../../src/translation/catalogues/ar.json' with { type: 'json' };
import { test } from './practice';
import { moneyOf, sheet, shown, tap } from './slipPage';

test('in Arabic, a payment whose answer is lost is understood, recorded once and printed', async ({
  openPhone,
  practice: { business, prints },
}) => {
  const page = await openPhone({ username: 'recouvre', path: '/profil' });
  const go = (path: string) => page.evaluate((hash) => location.assign(hash), `#${path}`);
  const act = async (name: keyof typeof arabic) => {
    await tap(page, arabic.Actions);
    await tap(page, arabic[name]);
  };
  await page.getByRole('radio', { name: 'العربية' }).click();
  await go('/bordereaux/S13');
  await act('Ajouter un paiement');
  await tap(page, /^تحصيل الكل: .90/);
  business.levers.loseNextAnswer({ path: 'settlement-add-payment' });
  business.levers.refuseNext({ path: '/payments/', status: 503, times: 2 });
  await tap(page, /^تحصيل .90/);
  await expect(sheet(page)).toContainText('ربما حُفظت الدفعة: الخادم لا يستجيب');
  await tap(page, arabic['Vérifier à nouveau']);
  await expect(sheet(page)).toContainText('لم يُضَف شيء');
  expect(moneyOf(business, 'S13')).toEqual([90_000]);

  await page.goBack();
  await act('Imprimer 58 mm');
  await expect.poll(() => prints.length).toBe(1);
  expect(prints[0]!.html).toContain('<html lang="ar" dir="rtl">');
  expect(prints[0]!.html).toContain('<span>الرصيد المتبقي</span>');

  await go('/profil');
  await page.getByRole('radio', { name: 'Français' }).click();
  await go('/bordereaux/S13');
  await shown(page, 'Paiement reçu');
  await expect(page.locator('body')).not.toContainText(/\p{Script=Arabic}/u);
});
