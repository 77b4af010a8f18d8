import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfPress, MARK_PRESSES } from './presses';

const ROUNDS = 11;
const tab = (n: number) => `.tab:nth-child(${n})`;
const card = (n: number) => `.row-card:nth-of-type(${n}) .row-card__open`;

/** On the page of a supplier with 1,000 of 5,000 settlements. */
export async function measureSuppliers(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'admin' });
  await open('/fournisseurs/SUP101');
  await phone.tap('.merge-line button');
  await phone.tap(card(1));
  await phone.rest();

  const times: Record<'found' | 'tab' | 'chosen', number[]> = { found: [], tab: [], chosen: [] };
  for (let round = 0; round < ROUNDS; round++) {
    times.chosen.push(await costOfPress(phone, '.merge-bar', () => phone.tap(card(2))));
    await phone.tap(card(2));
    await phone.rest();

    await phone.tap('.supplier-tools input');
    times.found.push(await costOfPress(phone, '.field__clear', () => phone.type('7')));
    await phone.tap('.field__clear');
    await phone.rest();

    await phone.tap(tab(4));
    await phone.rest();
    times.tab.push(await costOfPress(phone, '.row-card', () => phone.tap(tab(1))));
  }
  await stop();
  return [
    answerTime('A letter typed in the search over 1,000 settlements: they are found', times.found),
    answerTime('A tap on the tab of 1,000 settlements', times.tab),
    answerTime('One of 1,000 settlements chosen for a merge', times.chosen),
  ];
}
