import { startPracticeBusiness } from '../../dev-server/server';
import { type Measurement, median } from './measurement';
import { startPhone } from './phone';
import { frenchStorage } from './storage';

const ROUNDS = 5;

const MARK_LANGUAGE = `
  addEventListener('click', () => performance.mark('chosen'), true);
  const shown = async (selector) => {
    while (!document.querySelector(selector)) await new Promise((next) => setTimeout(next, 50));
  };
  const translated = () => new Promise((done) =>
    new MutationObserver((_, observer) => {
      observer.disconnect();
      performance.mark('translated');
      done();
    }).observe(document.querySelector('h1'), { characterData: true, subtree: true }));
  const catalogues = () =>
    performance.getEntriesByType('resource').filter(({ name }) => /\\/(?:en|de|ar|zh|hi)-[^/]+$/.test(name)).length;
`;

/** The profile in Hindi, which has the longest catalogue. Until then no catalogue is fetched. */
export async function measureLanguages(client: string): Promise<Measurement[]> {
  const practice = await startPracticeBusiness({ client });
  const storage = await frenchStorage(practice.business);
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // A phone that has read the catalogue before keeps its compiled code.
    const phone = await startPhone();
    const expectFetched = async (count: number) => {
      const fetched = await phone.run('catalogues()');
      if (fetched !== count) throw new Error(`${fetched} catalogues were fetched, not ${count}.`);
    };
    await phone.prepare(MARK_LANGUAGE);
    await phone.keep(practice.url, storage);
    await phone.open(`${practice.url}/#/profil`);
    await phone.run(`shown('[data-langue=hi]')`);
    await phone.rest();
    await expectFetched(0);
    await phone.run(`document.querySelector('[data-langue=hi]').scrollIntoView({ block: 'center' })`);
    const recording = await phone.record(async () => {
      const translated = phone.run('translated()');
      await phone.tap('[data-langue=hi]');
      await translated;
      await phone.rest();
    });
    await expectFetched(1);
    times.push(recording.paintedAfter(recording.last('translated')).elapsed - recording.last('chosen').elapsed);
    await phone.stop();
  }
  await practice.stop();
  return [
    { what: 'The profile in Hindi, chosen for the first time', measured: median(times), unit: 'ms', target: 1000 },
  ];
}
