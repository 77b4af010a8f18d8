import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfSearch, MARK_PRESSES } from './presses';

/** A letter typed in the search over 3,000 customers. */
export async function measureClients(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES);
  await open('/clients');
  await phone.run(`shown('.row-card')`);
  await phone.rest();
  const found = await costOfSearch(phone, 'k');
  await stop();
  return [answerTime('A letter typed in the search over 3,000 customers: they are found', found)];
}
