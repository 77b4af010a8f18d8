import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfPress, MARK_PRESSES } from './presses';

const ROUNDS = 11;

/** On the page of a supplier's settlement with 300 documents. */
export async function measureSettlements(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'admin' });
  await open('/fournisseurs/SUP101/bordereaux/SL1001');

  const openStatement = () => phone.tap('.hero ~ .chips button');
  const closeSheet = async () => {
    await phone.rest();
    await phone.tap('.sheet__footer .button');
    await phone.rest();
  };
  await openStatement();
  await closeSheet();
  const times: Record<'statement' | 'payment' | 'amount', number[]> = { statement: [], payment: [], amount: [] };
  for (let round = 0; round < ROUNDS; round++) {
    times.statement.push(await costOfPress(phone, '.sheet .ledger', openStatement));
    await closeSheet();

    await phone.tap('.header .icon-button:last-child');
    await phone.rest();
    times.payment.push(await costOfPress(phone, '.sheet .choices', () => phone.tap('.sheet .action:nth-child(4)')));
    await phone.rest();
    // More than is owed, which the field says.
    times.amount.push(await costOfPress(phone, '.sheet .field__help', () => phone.type('999999999')));
    await closeSheet();
  }
  await stop();
  return [
    answerTime('Opening the account of a settlement with 300 documents', times.statement),
    answerTime('Opening the payment of a settlement with 300 documents', times.payment),
    answerTime('An amount typed in that payment', times.amount),
  ];
}
