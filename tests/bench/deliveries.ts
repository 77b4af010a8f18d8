import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfSearch, costOfTaps, MARK_PRESSES } from './presses';

/** Presses "Afficher … de plus" and "Charger plus" until there is no older note. */
const READ_ALL = `(async () => {
  await shown('.row-card');
  while (document.querySelector('.header__sub').textContent.includes('+') || document.querySelector('.list > .button')) {
    document.querySelector('.list > .button:enabled')?.click();
    await pause();
  }
})()`;

/** A letter typed in the search over 400 invoiced notes, and one more of an article in an order of 25 lines. */
export async function measureDeliveries(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'pdv' });
  await open('/livraisons');
  await phone.tap('.tab:nth-child(3)');
  await phone.run(READ_ALL);

  const found = await costOfSearch(phone, 'k');

  await phone.run(`location.hash = '#/livraisons/order-DO1767000000199'`);
  await phone.tap('.delivery-foot .button--main');
  await phone.tap('[aria-label="Augmenter"]');
  await phone.rest();
  const more = await costOfTaps(phone, '[aria-label="Augmenter"]');
  await stop();
  return [
    answerTime('A letter typed in the search over 400 invoiced notes: they are found', found),
    answerTime('One more of an article in a delivery of 25 lines', more),
  ];
}
