import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import type { Phone } from './phone';
import { costOfSearch, costOfTaps, MARK_PRESSES } from './presses';

/** An order in a business with 3,000 customers, 2,000 articles and 30,000 rows of stock. */
export async function measureOrders(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'pdv' });
  await open('/clients/C1');
  await phone.run(`button('Nouveau BC').then((found) => found.click())`);
  await phone.run(`shown('.order-client bdi')`);
  await phone.rest();
  await phone.tap('.entry-add');
  await phone.run(`shown('.found-article')`);
  await phone.rest();

  const articles = await searchArticles(phone);
  await phone.tap('.found-article');
  await phone.rest();
  const inSheet = await costOfTaps(phone, '[aria-label="Plus 1"]');
  await phone.run(`[...document.querySelectorAll('.sheet .button--main')].pop().click()`);
  await phone.rest();
  await phone.tap('[aria-label="Fermer la recherche"]');
  await phone.rest();
  const inCart = await costOfTaps(phone, '[aria-label="Augmenter"]');
  await phone.tap('.order-client > button');
  await phone.rest();
  const customers = await costOfSearch(phone, 'k', '[role="listbox"]', '[placeholder="Nom ou téléphone…"]');

  await stop();
  return [
    answerTime('A letter typed in the search over 2,000 articles: they are found', articles),
    answerTime('A letter typed in the choice of 3,000 customers: they are found', customers),
    answerTime('One more of an article, before it is added', inSheet),
    answerTime('One more of an article in the cart', inCart),
  ];
}

export const searchArticles = (phone: Phone) =>
  costOfSearch(phone, 'v', '.sheet__body:has(.found-article)', '[aria-label="Rechercher un article"]');
