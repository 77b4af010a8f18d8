import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { searchArticles } from './orders';
import { costOfTaps, MARK_PRESSES } from './presses';

const WHOLESALER = 'SUP101';
const LINES = 25;

/** An order to a supplier of 400 among 2,000 articles. */
export async function measurePurchases(client: string): Promise<Measurement[]> {
  const { business, open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'admin' });
  const lines = Array.from({ length: LINES }, (_, n) => {
    const productId = `P${1_001 + n}`;
    const line = { id: `L${n}`, productId, quantity: 5, unitPrice: 10_000, totalPrice: 50_000 };
    return { ...line, product: business.collection('products').get(productId), supplierPackagingId: `SPL${1 + n}` };
  });
  business.collection('purchase_orders').insert({
    id: 'POL0',
    number: 'BC991231001',
    supplierId: WHOLESALER,
    status: 'pending',
    warehouseId: '3',
    lines,
    date: '2099-12-31',
    expectedDate: '2099-12-31',
    updatedAt: '2099-12-31T08:00:00.000Z',
    total: 0,
  });

  await open(`/fournisseurs/${WHOLESALER}`);
  await phone.tap('.tab:nth-child(3)');
  await phone.rest();
  await phone.run(`button('BC991231001').then((found) => found.click())`);
  await phone.rest();
  await phone.run(`button('Modifier').then((found) => found.click())`);
  await phone.run(`shown('[aria-label="Augmenter"]:enabled')`);
  await phone.rest();
  await phone.rest();

  await phone.run(`document.querySelector('[aria-label="Augmenter"]').scrollIntoView({ block: 'center' })`);
  const inOrder = await costOfTaps(phone, '[aria-label="Augmenter"]');
  await phone.tap('.entry-add');
  await phone.run(`shown('.found-article')`);
  await phone.rest();
  const articles = await searchArticles(phone);
  await stop();
  return [
    answerTime('A letter typed in the search over the 400 articles of a supplier: they are found', articles),
    answerTime(`One more of an article in an order of ${LINES} lines`, inOrder),
  ];
}
