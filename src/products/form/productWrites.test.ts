import { beforeEach, describe, expect, test, vi } from 'vitest';
import { startCollector } from '../../../tests/support/collector';
import type { ConfirmOptions } from '../../kit/sheets/ConfirmProvider';
import type { ProductPackaging, ProductSupplier, SupplierPackaging } from '../productRecord';
import type { Replacement } from '../sale-packages/packagingState';
import type { LinkSends } from '../suppliers/saveSupplierLink';
import { type LinkEntries, linkEntries } from '../suppliers/supplierLink';

let office: Awaited<ReturnType<typeof startOffice>>;
beforeEach(async () => {
  office = await startOffice();
});

async function startOffice() {
  const { business, answerTo, app } = await startCollector(
    async () => ({
      ...(await import('../sale-packages/packagingState')),
      ...(await import('../suppliers/saveSupplierLink')),
      ...(await import('../warehouses/saveWarehouseSettings')),
    }),
    'admin',
  );
  const rows = <Row>(collection: string, field: string, value: string) =>
    business.records(collection).filter((row) => row[field] === value) as unknown as Row[];
  return { ...app(), business, answerTo, rows };
}

describe('a package leaves the sale', () => {
  /** `replacement`: what the user chooses in place of the default package. The user says yes to every question. */
  const act = async (
    action: 'switchSale' | 'remove',
    id: string,
    { isOld = false, replacement }: { isOld?: boolean; replacement?: Replacement } = {},
  ) => {
    const { business, answerTo, switchSale, removePackaging } = office;
    const packaging = business.collection('product_packagings').get(id) as unknown as ProductPackaging;
    const asked: string[] = [];
    const dialogs = {
      setPhase: () => {},
      async confirm({ title, message, detail }: ConfirmOptions) {
        asked.push([title, message, detail].filter(Boolean).join(' | '));
        return asked.length < 4;
      },
      async chooseReplacement() {
        asked.push('replacement');
        return replacement;
      },
    };
    const change = await answerTo(
      action === 'switchSale' ? switchSale(packaging, dialogs) : removePackaging(packaging, isOld, dialogs),
    );
    const rows = office.rows<ProductPackaging>('product_packagings', 'productId', packaging.productId);
    return { asked, shown: change?.(rows), stored: business.collection('product_packagings').get(id) };
  };

  test('one that is not the default goes after a question, and comes back without', async () => {
    const gone = await act('switchSale', 'PP3');
    expect(gone.asked).toEqual([expect.stringMatching(/^Ne plus vendre « Pack de 6 » \?/)]);
    expect(gone.shown).toMatchObject([{ id: 'PP1', isDefaultSale: true }, { id: 'PP3', notForSale: 1 }, {}, {}]);
    expect(await act('switchSale', 'PP3')).toMatchObject({ asked: [], stored: { notForSale: 0 } });
  });

  test('the only one leaves the product to be sold by the unit; giving up changes nothing', async () => {
    expect(await act('switchSale', 'PP2')).toMatchObject({ asked: ['replacement'], shown: undefined });
    const { shown, stored } = await act('switchSale', 'PP2', { replacement: { newDefaultId: null } });
    expect([shown, stored]).toMatchObject([[{ isDefaultSale: false, notForSale: 1 }], { isDefaultSale: 0 }]);
  });

  test('one that documents use is not removed, but can be sold no longer', async () => {
    const { asked, stored } = await act('remove', 'PP1', { replacement: { newDefaultId: 'PP4' } });
    expect(asked).toEqual([
      expect.stringMatching(
        /^Suppression impossible \| « Casier de 12 » est utilisé dans : 2 commandes · 3 factures · 1 avoir\./,
      ),
      'replacement',
    ]);
    expect(stored).toMatchObject({ notForSale: 1, deletedAt: null });
  });

  test('a document that was made since the check holds it back, too', async () => {
    const refusal = { status: 409, error: 'Utilisé.', code: 'COLIS_CITE', usages: { orders: 1 } };
    office.business.levers.refuseNext({ path: 'packaging-state', ...refusal });
    const { asked, stored } = await act('remove', 'PP3');
    expect(asked).toEqual([
      expect.stringMatching(/Aucun document/),
      expect.stringMatching(/utilisé dans : 1 commande\./),
    ]);
    expect(stored).toMatchObject({ notForSale: 1, deletedAt: null });
  });

  test('while nobody can tell who uses it, it stays', async () => {
    office.business.levers.refuseNext({ path: 'check-references', status: 500, error: 'Occupé', times: 9 });
    const { asked, stored } = await act('remove', 'PP3');
    expect(asked).toHaveLength(4);
    expect(asked[0]).toMatch(/^Suppression impossible \| Vérification impossible\. Rien n’a été supprimé\./);
    expect(stored).toMatchObject({ deletedAt: null });
  });

  test('an older server computer removes it without choosing another, or says that it cannot take it off sale', async () => {
    const { levers } = office.business;
    levers.changeNextAnswer(() => ({ body: {} }), { path: 'check-references' });
    expect((await act('remove', 'PP3')).asked).toEqual([expect.stringMatching(/Pack de 6 \(6 u\.\) sera supprimé\.$/)]);
    expect(await act('remove', 'PP1', { isOld: true })).toMatchObject({
      asked: [expect.stringMatching(/lié à : commandes/)],
    });
    levers.unknownCalls.push('packaging-state');
    await expect(act('switchSale', 'PP4')).rejects.toThrow(
      'L’ordinateur serveur doit d’abord être mis à jour en 2.0.49.',
    );
  });
});

describe('a supplier of a product', () => {
  const entries = { supplierId: 'SUP1', purchasePrice: 650, discount: 0, reference: '', isDefault: true } as const;
  const packaging = (label: string, fields: Partial<SupplierPackaging> = {}): SupplierPackaging => ({
    id: `__new_${label}`,
    productSupplierId: '',
    label,
    unitsPerPackage: 6,
    purchasePrice: 3_900,
    ...fields,
  });
  const live = (linkId: string) =>
    office.rows<SupplierPackaging>('supplier_packagings', 'productSupplierId', linkId).map(({ label }) => label);

  test('a package that fails is sent again alone as new, and one taken out since goes', async () => {
    const { business, rows, answerTo, saveSupplierLink } = office;
    const links = rows<ProductSupplier>('product_suppliers', 'productId', 'P1');
    const stored = rows<SupplierPackaging>('supplier_packagings', 'productSupplierId', 'PS1');
    const sends: LinkSends = { link: {}, packagings: new Map() };
    const save = (packagings: SupplierPackaging[]) =>
      answerTo(
        saveSupplierLink(
          {
            productId: 'P1',
            link: links[0],
            entries,
            links,
            packagings,
            stored,
            storesStars: true,
            sends,
          },
          () => {},
        ),
      );
    const [first, second, third] = [packaging('Un'), packaging('Deux'), packaging('Trois', { isDefault: true })];
    business.levers.loseNextAnswer({ method: 'POST', path: '/supplier_packagings' });
    business.levers.refuseNext({ method: 'POST', path: '/supplier_packagings', status: 400, error: 'Refusé.' });
    await expect(save([stored[0]!, first, second, third])).rejects.toThrow(
      /^Conditionnements non enregistrés : (Trois|Un|Deux).* Le reste est enregistré : appuyez de nouveau sur « Enregistrer »\.$/,
    );
    expect(await save([stored[0]!, first, { ...third, label: 'Trois et demi' }])).toMatchObject({ id: 'PS1' });
    expect(live('PS1').sort()).toEqual(['Carton 24', 'Trois et demi', 'Un']);
  });

  test('what a buyer has set since the sheet was opened stays, unless it was ever typed here', async () => {
    const { business, rows, answerTo, saveSupplierLink } = office;
    const [links, packagings] = structuredClone([
      rows<ProductSupplier>('product_suppliers', 'id', 'PS1'),
      rows<SupplierPackaging>('supplier_packagings', 'productSupplierId', 'PS1'),
    ] as const);
    const link = links[0]!;
    const edited = { productId: 'P1', link, links, stored: packagings, storesStars: true };
    const sends: LinkSends = { link: {}, packagings: new Map() };
    const save = (typed: Partial<LinkEntries>) => {
      const starred = packagings.map((packaging) => ({ ...packaging, isDefault: false }));
      const entries = { ...linkEntries(link), ...typed };
      return answerTo(saveSupplierLink({ ...edited, entries, packagings: starred, sends }, () => {}));
    };
    const prices = () =>
      [business.collection('product_suppliers').get('PS1'), business.collection('supplier_packagings').get('SP1')].map(
        (row) => (row as unknown as ProductSupplier).purchasePrice,
      );
    business.collection('product_suppliers').update('PS1', { purchasePrice: 700 });
    business.collection('supplier_packagings').update('SP1', { purchasePrice: 17_000 });
    await save({ reference: 'R-2' });
    expect(prices()).toEqual([700, 17_000]);

    business.levers.loseNextAnswer({ method: 'PATCH', path: '/product_suppliers' });
    await expect(save({ purchasePrice: 710 })).rejects.toThrow();
    expect(prices()).toEqual([710, 17_000]);
    await save({});
    expect(prices()).toEqual([link.purchasePrice, 17_000]);
  });

  test('one who was linked before gets his old link back', async () => {
    const { rows, answerTo, saveSupplierLink } = office;
    const links = rows<ProductSupplier>('product_suppliers', 'productId', 'P1');
    const save = (purchasePrice: number) =>
      answerTo(
        saveSupplierLink(
          {
            productId: 'P1',
            link: undefined,
            links,
            stored: [],
            storesStars: false,
            sends,
            entries: { ...entries, supplierId: 'SUP3', purchasePrice },
            packagings: [packaging('Un')],
          },
          () => {},
        ),
      );
    const sends: LinkSends = { link: {}, packagings: new Map() };
    await save(700);
    expect(await save(710)).toMatchObject({ id: 'PS3', purchasePrice: 710 });
    expect(rows('product_suppliers', 'supplierId', 'SUP3')).toMatchObject([
      { id: 'PS3', purchasePrice: 710, isDefault: true },
    ]);
    const ofProduct = rows<ProductSupplier>('product_suppliers', 'productId', 'P1');
    expect(ofProduct.filter(({ isDefault }) => isDefault === true)).toHaveLength(1);
    // An older server computer knows neither stars nor minimums.
    const [, added] = rows<SupplierPackaging>('supplier_packagings', 'productSupplierId', 'PS3');
    expect([live('PS3'), Object.keys(added!)]).toEqual([
      ['Fardeau 6', 'Un'],
      expect.not.arrayContaining(['isDefault']),
    ]);
  });
});

test('settings that are taken back after a lost answer do not stay as they were first typed', async () => {
  const { business, answerTo, rows, saveWarehouseSettings } = office;
  const opening = { minStock: 0, maxStock: 0, forPurchase: false, forSale: false };
  const sends = { stock: {}, switches: {} };
  const save = (typed: object, goOn = () => {}) =>
    answerTo(
      saveWarehouseSettings({ ...opening, ...typed }, opening, { productId: 'P1', warehouseId: '99' }, sends, goOn),
    );
  const loseTheSecond = () => business.levers.loseNextAnswer({ method: 'POST', path: '/product_warehouses' });
  await expect(save({ minStock: 50 }, loseTheSecond)).rejects.toThrow('peut-être');
  await save({});
  expect(rows('warehouse_stock', 'warehouseId', '99')).toMatchObject([{ minStock: 0 }]);
});

test.each([
  ['warehouse_stock', 0],
  ['product_warehouses', 1],
])('the thresholds of a warehouse fail at %s, after %i stored parts', async (collection, parts) => {
  const { business, answerTo, saveWarehouseSettings } = office;
  business.levers.refuseNext({ path: `/${collection}/`, method: 'PATCH', status: 503, error: 'Base occupée' });
  const opening = { minStock: 0, maxStock: 0, forPurchase: false, forSale: false };
  const settings = { minStock: 77, maxStock: 777, forPurchase: true, forSale: true };
  const goOn = vi.fn();
  const place = { productId: 'P1', warehouseId: '3' };
  await expect(
    answerTo(saveWarehouseSettings(settings, opening, place, { stock: {}, switches: {} }, goOn)),
  ).rejects.toThrow();
  expect(goOn).toHaveBeenCalledTimes(parts);
});
