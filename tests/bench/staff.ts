import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';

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
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_ANSWERS, { username: 'admin' });

  const cost = async (answer: string, key: string) => {
    const recording = await phone.record(async () => {
      await phone.run(`markAnswer('${answer}')`);
      await phone.type(key);
      await phone.rest();
    });
    return recording.paintedAfter(recording.last('answered')).used - recording.last('typed').used;
  };

  await open('/employes');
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
    digits.push(await cost('.total-line', String(1 + (round % 9))));
  }
  await stop();
  return [
    answerTime('A letter typed in the search over 300 employees: they are found', letters),
    answerTime('A digit typed in the bonuses of a payslip: its net', digits),
  ];
}
