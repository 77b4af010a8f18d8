import { startPracticeBusiness } from '../../dev-server/server';
import { signedInStorage } from '../roads/practice';
import { listStorage } from './listStorage';
import { answerTime, type Measurement } from './measurement';
import { startPhone } from './phone';

const ROUNDS = 11;

const MARK_ANSWERS = `
  addEventListener('beforeinput', () => performance.mark('typed'), true);
  const shown = async (selector) => {
    while (!document.querySelector(selector)) await new Promise((next) => setTimeout(next, 50));
  };
  /** What it shows is no longer what it was. */
  const markAnswer = (selector) => new MutationObserver((_, observer) => {
    observer.disconnect();
    performance.mark('answered');
  }).observe(document.querySelector(selector), { childList: true, characterData: true, subtree: true });
`;

/** 300 employees with 20,000 advances and bonuses: a letter in their search, and a digit in the bonuses of a payslip. */
export async function measureStaff(client: string): Promise<Measurement[]> {
  const practice = await startPracticeBusiness({ client, size: 'large' });
  const phone = await startPhone();
  await phone.prepare(MARK_ANSWERS);
  const storage = { ...(await listStorage(practice.business)), ...(await signedInStorage(practice.business, 'admin')) };
  await phone.keep(practice.url, storage);

  const cost = async (answer: string, key: string) => {
    const recording = await phone.record(async () => {
      await phone.run(`markAnswer('${answer}')`);
      await phone.type(key);
      await phone.rest();
    });
    return recording.paintedAfter(recording.last('answered')).used - recording.last('typed').used;
  };

  await phone.open(`${practice.url}/#/employes`);
  await phone.run(`shown('.row-card')`);
  await phone.rest();
  const letters: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('[aria-label="Rechercher"]');
    await phone.rest();
    letters.push(await cost('.list', 'k'));
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
  }

  await phone.open('about:blank');
  await phone.open(`${practice.url}/#/employes/E1`);
  await phone.run(`shown('.quick-actions')`);
  await phone.rest();
  await phone.run(`document.querySelector('.quick-actions').scrollIntoView()`);
  await phone.tap('.quick-action:last-child');
  await phone.rest();
  const digits: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('.sheet [inputmode=decimal]');
    await phone.rest();
    digits.push(await cost('.total-line', String(1 + (round % 9))));
  }
  await phone.stop();
  await practice.stop();
  return [
    answerTime('A letter typed in the search over 300 employees: they are found', letters),
    answerTime('A digit typed in the bonuses of a payslip: its net', digits),
  ];
}
