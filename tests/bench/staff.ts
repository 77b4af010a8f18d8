import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfChange, costOfSearch, MARK_PRESSES } from './presses';

const ROUNDS = 11;

/** 300 employees with 20,000 advances and bonuses: a letter in their search, and a digit in the bonuses of a payslip. */
export async function measureStaff(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'admin' });

  await open('/employes');
  await phone.run(`shown('.row-card')`);
  await phone.rest();
  const found = await costOfSearch(phone, 'k');

  await phone.open('about:blank');
  await open('/employes/E1');
  await phone.run(`shown('.quick-actions')`);
  await phone.rest();
  await phone.run(`document.querySelector('.quick-actions').scrollIntoView()`);
  await phone.tap('.quick-action:last-child');
  await phone.rest();
  const digits: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('.sheet [inputmode=decimal]');
    await phone.rest();
    digits.push(await costOfChange(phone, '.total-line', () => phone.type(String(1 + (round % 9)))));
  }
  await stop();
  return [
    answerTime('A letter typed in the search over 300 employees: they are found', found),
    answerTime('A digit typed in the bonuses of a payslip: its net', digits),
  ];
}
