import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfChange, costOfSearch, MARK_PRESSES } from './presses';

const ROUNDS = 11;

/** The catalogue of 2,000 products: a letter typed in its search, and the way from one tab to another. */
export async function measureProducts(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'admin' });
  await open('/produits');
  await phone.run(`shown('.row-card')`);
  await phone.rest();
  const found = await costOfSearch(phone, 'i');
  const tabs: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('[role=tab]:nth-child(2)');
    await phone.rest();
    tabs.push(await costOfChange(phone, '.list', () => phone.tap('[role=tab]')));
  }
  await stop();
  return [
    answerTime('A letter typed in the search over 2,000 products: they are found', found),
    answerTime('The tab of 2,000 products', tabs),
  ];
}
