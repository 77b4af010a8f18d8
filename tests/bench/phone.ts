import { spawn } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import config from '../../playwright.config';

/** How much slower than this machine a cheap phone is. */
const SLOWER = 6;
const ANSWER_MAX_MS = 60_000;

/** A moment of the page, in ms. */
export interface Moment {
  elapsed: number;
  /** Processor time that the page's thread had used: other work on this machine hardly counts. */
  used: number;
}

export type Phone = Awaited<ReturnType<typeof startPhone>>;

/**
 * A browser as slow as a cheap phone, driven through its raw protocol: Playwright makes the engine parse the scripts of
 * a page anew at each start.
 */
export async function startPhone() {
  const profile = await mkdtemp(join(tmpdir(), 'bench-phone-'));
  const scripts: string[] = [];
  let browser: Browser;
  let sessionId: string;
  const page = (method: string, params?: object) => browser.send(method, params, sessionId);
  const prepare = (source: string) => page('Page.addScriptToEvaluateOnNewDocument', { source });

  async function start(): Promise<void> {
    browser = await startBrowser(profile);
    const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' });
    ({ sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true }));
    await page('Page.enable');
    await page('Emulation.setDeviceMetricsOverride', { width: 360, height: 760, deviceScaleFactor: 2, mobile: true });
    await page('Emulation.setTouchEmulationEnabled', { enabled: true });
    await page('Emulation.setCPUThrottlingRate', { rate: SLOWER });
    for (const script of scripts) await prepare(script);
  }
  await start();

  async function open(url: string): Promise<void> {
    const loaded = browser.next('Page.loadEventFired');
    await page('Page.navigate', { url });
    await loaded;
  }

  /** Runs a script in the page, and gives what it comes to. */
  async function run(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await page('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  return {
    open,
    run,

    /** Runs a script in every page from now on, before the page's own. */
    async prepare(source: string): Promise<void> {
      scripts.push(source);
      await prepare(source);
    },

    /** Gives the pages of an address what a phone keeps. */
    async keep(origin: string, storage: Record<string, string>): Promise<void> {
      await open(`${origin}/nothing`);
      await run(`Object.assign(localStorage, ${JSON.stringify(storage)})`);
    },

    /** Touches what the selector finds first, as soon as it is there. */
    async tap(selector: string): Promise<void> {
      const [x, y] = (await run(`(async () => {
        let found;
        while (!(found = document.querySelector(${JSON.stringify(selector)}))) await new Promise((next) => setTimeout(next, 50));
        const { left, top, width, height } = found.getBoundingClientRect();
        return [left + width / 2, top + height / 2];
      })()`)) as [number, number];
      await page('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
      await page('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    },

    type: (text: string) => page('Input.insertText', { text }),

    /** Lets movements end, and what was put off until after them. */
    rest: () => new Promise((done) => setTimeout(done, 700)),

    /** Records what the page does during the action. */
    async record(action: () => Promise<unknown>): Promise<Recording> {
      const events: TraceEvent[] = [];
      const forget = browser.listen('Tracing.dataCollected', ({ value }) => events.push(...value));
      const includedCategories = ['blink.user_timing', 'devtools.timeline'];
      await browser.send('Tracing.start', { traceConfig: { includedCategories } });
      await action();
      const complete = browser.next('Tracing.tracingComplete');
      await browser.send('Tracing.end');
      await complete;
      forget();
      return new Recording(events);
    },

    /**
     * Ends the browser and starts it again with what it keeps. An application starts so on a phone: a browser that has
     * painted for a while is much quicker.
     */
    async restart(): Promise<void> {
      await browser.stop();
      await start();
    },

    async stop(): Promise<void> {
      await browser.stop();
      await rm(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Times are in µs. */
interface TraceEvent {
  name: string;
  tid: number;
  ts: number;
  tts: number;
  dur?: number;
  tdur?: number;
  args: { data?: { documentLoaderURL?: string } };
}

export class Recording {
  constructor(private readonly events: TraceEvent[]) {
    events.sort((a, b) => a.ts - b.ts);
  }

  /** When the page, or the engine, set the mark for the last time. */
  last(name: string, before?: Moment): Moment {
    return this.endOf(
      this.events.findLast((e) => e.name === name && !(before && e.ts >= before.elapsed * 1000)),
      name,
    );
  }

  /** The end of the first frame that shows what was there at this moment. */
  paintedAfter({ elapsed }: Moment): Moment {
    return this.endOf(
      this.events.find((e) => e.name === 'Layerize' && e.ts >= elapsed * 1000),
      'painted',
    );
  }

  private endOf(event: TraceEvent | undefined, name: string): Moment {
    if (!event) throw new Error(`The page never came to "${name}".`);
    const { ts, tts, dur = 0, tdur = 0 } = event;
    return { elapsed: (ts + dur) / 1000, used: (tts + tdur) / 1000 };
  }
}

// biome-ignore lint/suspicious/noExplicitAny: the protocol's messages have no types here
type Message = any;

type Browser = Awaited<ReturnType<typeof startBrowser>>;

async function startBrowser(profile: string) {
  const { executablePath, args = [] } = config.use!.launchOptions!;
  const process = spawn(
    executablePath!,
    ['--headless', '--no-first-run', '--remote-debugging-pipe', `--user-data-dir=${profile}`, ...args],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const ended = new Promise((done) => process.once('exit', done));
  const requests = process.stdio[3] as Writable;
  const answers = process.stdio[4] as Readable;

  const calls = new Map<number, (message: Message) => void>();
  const listeners = new Set<(message: Message) => void>();
  let received = '';
  answers.setEncoding('utf8').on('data', (text: string) => {
    const messages = (received + text).split('\0');
    received = messages.pop()!;
    for (const message of messages.map((json) => JSON.parse(json))) {
      if (message.id) calls.get(message.id)?.(message);
      else for (const listener of [...listeners]) listener(message);
    }
  });

  let lastId = 0;
  const send = (method: string, params: object = {}, sessionId?: string): Promise<Message> =>
    new Promise((done, fail) => {
      const id = ++lastId;
      const late = setTimeout(() => fail(new Error(`${method}: no answer`)), ANSWER_MAX_MS);
      calls.set(id, ({ result, error }) => {
        clearTimeout(late);
        calls.delete(id);
        if (error) fail(new Error(`${method}: ${error.message}`));
        else done(result);
      });
      requests.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });

  function listen(method: string, action: (params: Message) => void): () => void {
    const listener = (message: Message) => message.method === method && action(message.params);
    listeners.add(listener);
    return () => void listeners.delete(listener);
  }

  return {
    send,
    listen,
    next: (method: string): Promise<Message> =>
      new Promise((done) => {
        const forget = listen(method, (params) => {
          forget();
          done(params);
        });
      }),
    async stop() {
      await send('Browser.close');
      await ended;
    },
  };
}
