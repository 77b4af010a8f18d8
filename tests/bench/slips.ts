/**
 * The slip list on a phone six times slower than this machine: a small business beside one with 5,000 slips and 3,000
 * customers. Run: npx vite build --mode practice && npx tsx tests/bench/slips.ts
 *
 * Once its answers are there, the long list may take 1.5 times as long to be painted as the short one. A typed letter of
 * the search may take 100 ms. The phone asks for slips and customers at once; the slips are sorted while the customers
 * are awaited, so the limit is missed when the slips come last.
 */
import { chromium } from 'playwright';
import type { Size } from '../../dev-server/area';
import { startPracticeBusiness } from '../../dev-server/server';
import config from '../../playwright.config';
import { CLES } from '../../src/link/cles';
import { signedInStorage } from '../roads/practice';

const ROUNDS = 5;
const SLOWER = 6;
const PHONE = { viewport: { width: 360, height: 760 }, isMobile: true, hasTouch: true, locale: 'fr-FR' };

/** Runs in the page, and marks there when a long answer was read and when a change was painted. */
const MARKS = `
  const { parse } = JSON;
  JSON.parse = (text, revive) => {
    const value = parse(text, revive);
    if (text?.length > 10_000) performance.mark('answer');
    return value;
  };
  const markPainted = (name) => requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => performance.mark(name);
    port2.postMessage(0);
  });
  new MutationObserver((_, observer) => {
    if (!document.querySelector('.row-card')) return;
    observer.disconnect();
    markPainted('list');
  }).observe(document, { childList: true, subtree: true });
  addEventListener('beforeinput', () => {
    performance.mark('typed');
    markPainted('found');
  }, true);
`;

const browser = await chromium.launch(config.use?.launchOptions);
for (const last of ['/clients', '/settlementSlips/list']) {
  console.log(`\n${last} comes last`);
  const short = await measure('small', last);
  const long = await measure('large', last);
  console.log(`The long list takes ${(long / short).toFixed(2)} times as long as the short one.`);
}
await browser.close();

/** The processor time to paint the list, in ms. */
async function measure(size: Size, last: string): Promise<number> {
  const practice = await startPracticeBusiness({ client: 'dist-practice', size });
  const storage = { ...(await signedInStorage(practice.business, 'recouvre')), [CLES.entrepot]: '3' };
  const lists: number[] = [];
  const letters: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const context = await browser.newContext(PHONE);
    const page = await context.newPage();
    await page.addInitScript(`${MARKS} Object.assign(localStorage, ${JSON.stringify(storage)})`);
    const protocol = await context.newCDPSession(page);
    await protocol.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
    const readMarks = await traceMarks();

    practice.business.levers.delayNext({ path: last, ms: 2_000 });
    await page.goto(practice.url);
    await page.locator('.row-card').first().waitFor();
    await page.getByRole('button', { name: 'Rechercher' }).click();
    await page.waitForTimeout(1_000);
    await page.keyboard.type('r');
    await page.waitForTimeout(1_000);

    const marks = await readMarks();
    const at = (name: string) => marks.find((mark) => mark.name === name)!.tts;
    const answered = marks.filter(({ name, tts }) => name === 'answer' && tts < at('list')).at(-1)!;
    lists.push((at('list') - answered.tts) / 1_000);
    letters.push((at('found') - at('typed')) / 1_000);
    await context.close();
  }
  await practice.stop();
  const list = median(lists);
  console.log(`${size}: list ${list.toFixed()} ms after its answers, a typed letter ${median(letters).toFixed()} ms`);
  return list;
}

interface Mark {
  name: string;
  /** Processor time that the page's thread had used, in µs: other work on this machine does not count. */
  tts: number;
}

/** Collects the marks of the page from now on until the result is called. */
async function traceMarks(): Promise<() => Promise<Mark[]>> {
  const tracing = await browser.newBrowserCDPSession();
  const marks: Mark[] = [];
  tracing.on('Tracing.dataCollected', ({ value }) => marks.push(...(value as unknown as Mark[])));
  await tracing.send('Tracing.start', { traceConfig: { includedCategories: ['blink.user_timing'] } });
  return async () => {
    const complete = new Promise((done) => tracing.once('Tracing.tracingComplete', done));
    await tracing.send('Tracing.end');
    await complete;
    return marks;
  };
}

function median(times: number[]): number {
  return times.sort((a, b) => a - b)[times.length >> 1]!;
}
