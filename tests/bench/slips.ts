import type { Size } from '../../dev-server/area';
import { startPracticeBusiness } from '../../dev-server/server';
import { type Measurement, median } from './measurement';
import { type Phone, startPhone } from './phone';
import { frenchStorage } from './storage';

const ROUNDS = 9;

const MARK_ANSWERS = `
  // The list starts without the search of the last round.
  sessionStorage.clear();
  const { parse } = JSON;
  JSON.parse = (text, revive) => {
    const value = parse(text, revive);
    if (text?.length > 10_000) performance.mark('answer');
    return value;
  };
  var listShown = new Promise((done) => new MutationObserver((_, observer) => {
    if (!document.querySelector('.row-card')) return;
    observer.disconnect();
    performance.mark('list');
    setTimeout(done, 1_500);
  }).observe(document, { childList: true, subtree: true }));
  addEventListener('beforeinput', () => performance.mark('typed'), true);
`;

const SLIPS = '/settlementSlips/list';
const CUSTOMERS = '/clients';

/** The slip list of a business with 5,000 slips and 3,000 customers, beside that of a small one. */
export async function measureSlips(client: string): Promise<Measurement[]> {
  const phone = await startPhone();
  await phone.prepare(MARK_ANSWERS);
  const short = await measureList(phone, client, 'small');
  const long = await measureList(phone, client, 'large');
  await phone.stop();
  const beside = 'beside 50';
  return [
    // The phone asks for both at once. What comes first is worked on while the other is awaited.
    {
      what: `5,000 slips painted once the customers have come last, ${beside}`,
      measured: long.afterCustomers / short.afterCustomers,
      unit: 'times',
      target: 2,
    },
    {
      what: `5,000 slips painted once they have come last, ${beside}`,
      measured: long.afterSlips / short.afterSlips,
      unit: 'times',
      target: 2,
    },
    { what: 'A letter typed in the search over 5,000 slips', measured: long.letter, unit: 'ms', target: 100 },
    {
      what: `A refresh that brings the same 5,000 slips, ${beside}`,
      measured: long.refresh / short.refresh,
      unit: 'times',
      target: 1.5,
    },
  ];
}

/** Processor times in ms. */
async function measureList(phone: Phone, client: string, size: Size) {
  const practice = await startPracticeBusiness({ client, size });
  await phone.keep(practice.url, await frenchStorage(practice.business));

  const show = async () => {
    await phone.open(practice.url);
    await phone.run('listShown');
  };
  const paint = async (last: string) => {
    await phone.restart();
    practice.business.levers.delayNext({ path: last, ms: 2_000 });
    const recording = await phone.record(show);
    const list = recording.last('list');
    return recording.paintedAfter(list).used - recording.last('answer', list).used;
  };
  const type = async () => {
    await phone.tap('[aria-label="Rechercher"]');
    await phone.rest();
    const recording = await phone.record(async () => {
      await phone.type('r');
      await phone.rest();
    });
    const typed = recording.last('typed');
    return recording.paintedAfter(typed).used - typed.used;
  };
  const refresh = async () => {
    const recording = await phone.record(async () => {
      await phone.run(`performance.mark('resumed'), dispatchEvent(new Event('zuvi-resume'))`);
      await phone.rest();
      await phone.run(`performance.mark('refreshed')`);
    });
    return recording.last('refreshed').used - recording.last('resumed').used;
  };

  // The engine keeps compiled code from the third start on.
  for (let start = 0; start < 4; start++) await show();
  const times = { afterCustomers: [], afterSlips: [], letter: [], refresh: [] } as Record<string, number[]>;
  for (let round = 0; round < ROUNDS; round++) {
    times.afterCustomers!.push(await paint(CUSTOMERS));
    times.afterSlips!.push(await paint(SLIPS));
    times.refresh!.push(await refresh());
    times.letter!.push(await type());
  }
  await practice.stop();
  const of = (name: string) => median(times[name]!);
  return {
    afterCustomers: of('afterCustomers'),
    afterSlips: of('afterSlips'),
    letter: of('letter'),
    refresh: of('refresh'),
  };
}
