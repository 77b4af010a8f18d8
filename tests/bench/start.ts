import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startPracticeBusiness } from '../../dev-server/server';
import { type Measurement, median } from './measurement';
import { startPhone } from './phone';
import { frenchStorage } from './storage';

const ROUNDS = 21;
/** They fill the screen. The others follow. */
const CARDS = 6;

const MARK_CARDS = `
  var cardsShown = new Promise((done) => {
    const cards = document.getElementsByClassName('row-card');
    new MutationObserver((_, observer) => {
      if (cards.length < ${CARDS}) return;
      observer.disconnect();
      performance.mark('cards');
      setTimeout(done, 300);
    }).observe(document, { childList: true, subtree: true });
  });
`;

/** The start of a phone whose user is signed in, beside the same page without any script. */
export async function measureStart(client: string): Promise<Measurement[]> {
  const practice = await startPracticeBusiness({ client });
  const phone = await startPhone();
  await phone.keep(practice.url, await frenchStorage(practice.business));
  await phone.prepare(MARK_CARDS);
  const show = async (page: string) => {
    await phone.open(`${practice.url}/${page}.html`);
    await phone.run('cardsShown');
  };

  // A copy is served as it is, without the native bridges for a desktop browser.
  await copyFile(join(client, 'index-mobile.html'), join(client, 'application.html'));
  // The engine keeps compiled code from the third start on.
  for (let start = 0; start < 5; start++) await show('application');
  const html = (await phone.run('document.documentElement.outerHTML')) as string;
  await writeFile(join(client, 'static.html'), `<!doctype html>${html.replace(/<script.*?<\/script>/gs, '')}`);
  await show('static');

  const times: Record<string, number[]> = { application: [], static: [] };
  for (let round = 0; round < ROUNDS; round++) {
    for (const page of Object.keys(times)) {
      const recording = await phone.record(() => show(page));
      const cards = recording.last('cards');
      times[page]!.push(recording.paintedAfter(cards).elapsed - recording.last('fetchStart', cards).elapsed);
    }
  }
  await phone.stop();
  await practice.stop();
  return [
    {
      what: 'First page, beside the same page without script',
      measured: median(times.application!) / median(times.static!),
      unit: 'times',
      target: 1.6,
    },
  ];
}
