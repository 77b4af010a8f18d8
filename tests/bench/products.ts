import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';

const ROUNDS = 11;

const MARK_ANSWERS = `
  addEventListener('beforeinput', () => performance.mark('typed'), true);
  addEventListener('click', () => performance.mark('tapped'), true);
  const cardShown = async () => {
    while (!document.querySelector('.row-card')) await new Promise((next) => setTimeout(next, 50));
  };
  /** Other cards than before. */
  const markAnswer = () => new MutationObserver((_, observer) => {
    observer.disconnect();
    performance.mark('answered');
  }).observe(document.querySelector('.list'), { childList: true });
`;

/** The catalogue of 2,000 products: a letter typed in its search, and the way from one tab to another. */
export async function measureProducts(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_ANSWERS, { username: 'admin' });
  await open('/produits');
  await phone.run('cardShown()');
  await phone.rest();

  const cost = async (start: 'typed' | 'tapped', action: () => Promise<unknown>) => {
    const recording = await phone.record(async () => {
      await phone.run('markAnswer()');
      await action();
      await phone.rest();
    });
    const pressed = recording.last(start);
    return {
      seen: recording.paintedAfter(pressed).used - pressed.used,
      answered: recording.paintedAfter(recording.last('answered')).used - pressed.used,
    };
  };
  const letters = [];
  const tabs = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('[aria-label="Rechercher"]');
    await phone.rest();
    letters.push(await cost('typed', () => phone.type('i')));
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
    await phone.tap('[role=tab]:nth-child(2)');
    await phone.rest();
    tabs.push(await cost('tapped', () => phone.tap('[role=tab]')));
  }
  await stop();
  const letter = 'A letter typed in the search over 2,000 products';
  return [
    answerTime(
      letter,
      letters.map(({ seen }) => seen),
    ),
    answerTime(
      `${letter}: they are found`,
      letters.map(({ answered }) => answered),
    ),
    answerTime(
      'The tab of 2,000 products',
      tabs.map(({ answered }) => answered),
    ),
  ];
}
