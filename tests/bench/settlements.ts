import type { Business } from '../../dev-server/core';
import { startPracticeBusiness } from '../../dev-server/server';
import { STORAGE_KEYS } from '../../src/link/keys';
import type { SupplierDocument } from '../../src/purchasing/supplierRecord';
import { signedInStorage } from '../roads/practice';
import { type Measurement, median } from './measurement';
import { startPhone } from './phone';
import { costOfPress, MARK_PRESSES } from './presses';

const ROUNDS = 11;
const DOCUMENTS = 300;
const payment = '.sheet .action:nth-child(4)';

/** On the page of a supplier's settlement with 300 documents. */
export async function measureSettlements(client: string): Promise<Measurement[]> {
  const practice = await startPracticeBusiness({ client });
  fill(practice.business);
  const phone = await startPhone();
  await phone.prepare(MARK_PRESSES);
  await phone.keep(practice.url, {
    ...(await signedInStorage(practice.business, 'pdv')),
    [STORAGE_KEYS.warehouse]: '3',
    [STORAGE_KEYS.language]: 'fr',
  });
  await phone.open(`${practice.url}/#/fournisseurs/SUP5/bordereaux/BF01`);
  const close = async () => {
    await phone.run('history.back()');
    await phone.rest();
  };

  const times: Record<'payment' | 'digit' | 'statement', number[]> = { payment: [], digit: [], statement: [] };
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('.header .icon-button:last-child');
    await phone.rest();
    times.payment.push(await costOfPress(phone, '.sheet .choices', () => phone.tap(payment)));
    await phone.rest();
    times.digit.push(await costOfPress(phone, '.sheet .field__help', () => phone.type('9999999')));
    await close();
    times.statement.push(await costOfPress(phone, '.sheet .figures', () => phone.tap('.chips .small-button')));
    await close();
  }
  await phone.stop();
  await practice.stop();
  const answer = (what: string, measured: number[]): Measurement => {
    return { what, measured: median(measured), unit: 'ms', target: 100 };
  };
  return [
    answer(`The payment sheet opened over a settlement of ${DOCUMENTS} documents`, times.payment),
    answer('An amount typed there', times.digit),
    answer(`The statement of ${DOCUMENTS} documents opened`, times.statement),
  ];
}

/** The documents of BF01, again and again. */
function fill(business: Business): void {
  const documents = business.collection<SupplierDocument>('supplier_documents');
  const samples = documents.query({ where: { settlementId: 'BF01' } });
  for (let n = samples.length; n < DOCUMENTS; n++) {
    const sample = samples[n % samples.length]!;
    documents.insert({ ...sample, id: `${sample.id}-${n}`, number: `${sample.number}-${n}` });
  }
}
