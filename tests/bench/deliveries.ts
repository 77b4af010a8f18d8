import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';

const ROUNDS = 11;

const MARKS = `
  addEventListener('click', () => performance.mark('tapped'), true);
  addEventListener('beforeinput', () => performance.mark('typed'), true);
  const pause = () => new Promise((next) => setTimeout(next, 50));
  /** Presses "Afficher … de plus" and "Charger plus" until there is no older note. */
  const readAll = async () => {
    while (!document.querySelector('.row-card')) await pause();
    while (document.querySelector('.header__sub').textContent.includes('+') || document.querySelector('.list > .button')) {
      document.querySelector('.list > .button:enabled')?.click();
      await pause();
    }
  };
  /** Other notes than before: the search has been answered. */
  const markAnswer = () => new MutationObserver((_, observer) => {
    observer.disconnect();
    performance.mark('found');
  }).observe(document.querySelector('.list'), { childList: true });
`;

/** A letter typed in the search over 400 invoiced notes, and one more of an article in an order of 25 lines. */
export async function measureDeliveries(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARKS, { username: 'pdv' });
  await open('/livraisons');
  await phone.tap('.tab:nth-child(3)');
  await phone.run('readAll()');

  const typed: number[] = [];
  const found: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('[aria-label="Rechercher"]');
    await phone.rest();
    const recording = await phone.record(async () => {
      await phone.run('markAnswer()');
      await phone.type('k');
      await phone.rest();
    });
    const start = recording.last('typed');
    typed.push(recording.paintedAfter(start).used - start.used);
    found.push(recording.paintedAfter(recording.last('found')).used - start.used);
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
  }

  await phone.run(`location.hash = '#/livraisons/order-DO1767000000199'`);
  await phone.tap('.delivery-foot .button--main');
  await phone.tap('[aria-label="Augmenter"]');
  await phone.rest();
  const more: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const recording = await phone.record(async () => {
      await phone.tap('[aria-label="Augmenter"]');
      await phone.rest();
    });
    const start = recording.last('tapped');
    more.push(recording.paintedAfter(start).used - start.used);
  }
  await stop();
  return [
    answerTime('A letter typed in the search over 400 invoiced notes', typed),
    answerTime('A letter typed in the search over 400 invoiced notes: they are found', found),
    answerTime('One more of an article in a delivery of 25 lines', more),
  ];
}
