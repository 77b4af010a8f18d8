import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';

const ROUNDS = 11;

const MARK_SEARCH = `
  addEventListener('beforeinput', () => performance.mark('typed'), true);
  const cardShown = async () => {
    while (!document.querySelector('.row-card')) await new Promise((next) => setTimeout(next, 50));
  };
  /** Other customers than before: the search has been answered. */
  const markAnswer = () => new MutationObserver((_, observer) => {
    observer.disconnect();
    performance.mark('found');
  }).observe(document.querySelector('.list'), { childList: true });
`;

/** A letter typed in the search over 3,000 customers: until it stands in the field, and until they are found. */
export async function measureClients(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_SEARCH);
  await open('/clients');
  await phone.run('cardShown()');
  await phone.rest();

  const times = { typed: [], found: [] } as Record<'typed' | 'found', number[]>;
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('[aria-label="Rechercher"]');
    await phone.rest();
    const recording = await phone.record(async () => {
      await phone.run('markAnswer()');
      await phone.type('k');
      await phone.rest();
    });
    const start = recording.last('typed');
    times.typed.push(recording.paintedAfter(start).used - start.used);
    times.found.push(recording.paintedAfter(recording.last('found')).used - start.used);
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
  }
  await stop();
  const what = 'A letter typed in the search over 3,000 customers';
  return [answerTime(what, times.typed), answerTime(`${what}: they are found`, times.found)];
}
