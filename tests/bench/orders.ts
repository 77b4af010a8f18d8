import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import type { Phone } from './phone';

const ROUNDS = 9;

export const MARKS = `
  addEventListener('click', () => performance.mark('tapped'), true);
  addEventListener('beforeinput', () => performance.mark('typed'), true);
  const pause = () => new Promise((next) => setTimeout(next, 50));
  /** What the finger finds no selector for. */
  const button = async (text) => {
    for (;;) {
      const found = [...document.querySelectorAll('button')].find((one) => one.textContent.includes(text) && !one.disabled);
      if (found) return found;
      await pause();
    }
  };
  const shown = async (selector) => {
    while (!document.querySelector(selector)) await pause();
  };
  /** Other rows than before: the search has been answered. */
  const markAnswer = (row) => new MutationObserver((_, observer) => {
    observer.disconnect();
    performance.mark('found');
  }).observe(document.querySelector(row).closest('.sheet__body'), { childList: true, subtree: true });
`;

/** An order in a business with 3,000 customers, 2,000 articles and 30,000 rows of stock. */
export async function measureOrders(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARKS, { username: 'pdv' });
  await open('/clients/C1');
  await phone.run(`button('Nouveau BC').then((found) => found.click())`);
  await phone.run(`shown('.order-client bdi')`);
  await phone.rest();
  await phone.tap('.entry-add');
  await phone.run(`shown('.found-article')`);
  await phone.rest();

  const articles = await search(phone, '.found-article', '[aria-label="Rechercher un article"]', 'v');
  await phone.tap('.found-article');
  await phone.rest();
  const inSheet = await tap(phone, '[aria-label="Plus 1"]');
  await phone.run(`[...document.querySelectorAll('.sheet .button--main')].pop().click()`);
  await phone.rest();
  await phone.tap('[aria-label="Fermer la recherche"]');
  await phone.rest();
  const inCart = await tap(phone, '[aria-label="Augmenter"]');
  await phone.tap('.order-client > button');
  await phone.rest();
  const customers = await search(phone, '[role="listbox"] > .action', '[placeholder="Nom ou téléphone…"]', 'k');

  await stop();
  return [
    answerTime('A letter typed in the search over 2,000 articles: they are found', articles),
    answerTime('A letter typed in the choice of 3,000 customers: they are found', customers),
    answerTime('One more of an article, before it is added', inSheet),
    answerTime('One more of an article in the cart', inCart),
  ];
}

export async function search(phone: Phone, row: string, field: string, letter: string) {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap(field);
    await phone.rest();
    const recording = await phone.record(async () => {
      await phone.run(`markAnswer(${JSON.stringify(row)})`);
      await phone.type(letter);
      await phone.rest();
    });
    const start = recording.last('typed');
    times.push(recording.paintedAfter(recording.last('found')).used - start.used);
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
  }
  return times;
}

export async function tap(phone: Phone, selector: string) {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const recording = await phone.record(async () => {
      await phone.tap(selector);
      await phone.rest();
    });
    const start = recording.last('tapped');
    times.push(recording.paintedAfter(start).used - start.used);
  }
  return times;
}
