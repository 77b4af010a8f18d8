import { receipt } from '../support/receipts';
import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';

const ROUNDS = 11;

const MARK_TOUCHES = `
  addEventListener('click', () => performance.mark('tapped'), true);
  addEventListener('beforeinput', () => performance.mark('typed'), true);
`;

/** The customer of 36 slips. */
const OWN = { clientId: 'C4', clientName: 'Kiosque Rindrasoa', collectedByUserId: 'U-recouvre' };

/** What a collector does most on the receipts page, in a business with 3,000 customers and 5,000 slips. */
export async function measureReceipts(client: string): Promise<Measurement[]> {
  const storage = { 'zuvi.mobile.offlinePayments': JSON.stringify([receipt('OFP_1', OWN)]) };
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_TOUCHES, { storage });
  await open('/encaissements');
  await phone.run(`(async () => {
    while (!localStorage['zuvi.mobile.clientsDirectory']) await new Promise((next) => setTimeout(next, 100));
  })()`);

  const cost = async (mark: string, action: () => Promise<unknown>) => {
    await phone.rest();
    const recording = await phone.record(async () => {
      await action();
      await phone.rest();
    });
    const start = recording.last(mark);
    return recording.paintedAfter(start).used - start.used;
  };
  const goBack = async () => {
    await phone.run('history.back()');
    await phone.rest();
  };
  const times = { entry: [], letter: [], slip: [] } as Record<string, number[]>;
  for (let round = 0; round < ROUNDS; round++) {
    times.entry!.push(await cost('tapped', () => phone.tap('.fab')));
    await phone.tap('.sheet .field__box.tap');
    times.letter!.push(await cost('typed', () => phone.type('a')));
    await goBack();
    await goBack();
    await phone.tap('.row-card__open');
    await phone.rest();
    await phone.tap('.sheet .action');
    await phone.rest();
    times.slip!.push(await cost('tapped', () => phone.tap('.sheet .row-card__open')));
    await goBack();
  }
  await stop();
  return [
    answerTime('Opening the entry of a receipt, with 3,000 customers', times.entry!),
    answerTime('A letter typed in the search over them', times.letter!),
    answerTime('Choosing the slip that a receipt pays, among 5,000', times.slip!),
  ];
}
