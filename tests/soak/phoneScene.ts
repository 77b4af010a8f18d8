import { createBusiness, type Envelope } from '../../dev-server/core';
import type { Levers } from '../../dev-server/levers';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import type { Platform } from '../../src/link/platform';
import { connectPhone, pairPhone } from '../support/business';
import { createPhone } from '../support/phone';
import { startPageLife } from './pageLife';

export const SECOND = 1_000;
/** By then every request has ended. */
const CALM_MS = 600 * SECOND;

interface Application {
  signIn(username: string, password: string): Promise<unknown>;
}

/** A phone, a business, and a user who believes what the phone says. What he does there, and what must hold, is added to it. */
export abstract class PhoneScene<Opened extends Application = Application> {
  /** Where the phone and the server computer disagree. */
  readonly wrong: string[] = [];
  readonly phone = createPhone();
  private readonly clock = { now: this.phone.now, after: this.phone.platform.after };
  readonly business = createBusiness({ clock: this.clock });
  /** Names the operations and collections whose next request travels for 80 s. */
  readonly slow = new Set<string>();
  /** Requests on their way: they arrive late, at the latest when the link ends. */
  private readonly travelling = new Set<() => void>();
  private page!: ReturnType<typeof startPageLife>;
  protected application!: Opened;

  constructor(private readonly startApplication: (platform: Platform) => Opened) {}

  async begin(): Promise<void> {
    const { phone, business } = this;
    connectPhone(phone, { ...business, handle: (envelope) => this.handle(envelope) });
    await pairPhone(phone, business);
    this.start();
    this.application.signIn('admin', PRACTICE_SECRET).catch(() => {});
    await phone.advance(SECOND);
  }

  protected async handle(envelope: Envelope) {
    if (!this.isQuestion(envelope) && this.slow.delete(envelope.path.split('/').pop()!)) {
      await new Promise<void>((arrive) => {
        this.travelling.add(arrive);
        this.clock.after(80 * SECOND, arrive);
      });
    }
    return this.business.handle(envelope);
  }

  protected isQuestion = ({ method }: Envelope): boolean => method === 'GET';

  private start(): void {
    this.page = startPageLife(this.phone, { clockError: () => 0, onLinkEnd: () => this.land() });
    this.application = this.startApplication(this.page.platform);
  }

  private land(): void {
    for (const arrive of this.travelling) arrive();
    this.travelling.clear();
  }

  /** The page is loaded anew, or the phone has ended the application and its user starts it again. */
  async restart(isEnded: boolean): Promise<void> {
    this.page.end();
    this.forgetSheets();
    if (isEnded) this.phone.session.clear();
    await this.phone.settle();
    this.start();
  }

  /** They have gone with their page. */
  protected forgetSheets(): void {}

  /** Notes what is wrong by now. */
  abstract check(): void;

  /** The storm passes, and all that is under way ends. Then the user may insist on what he still wants. */
  async end(): Promise<void> {
    this.business.levers.forget();
    this.slow.clear();
    await this.phone.setOnline(true);
    await this.phone.advance(CALM_MS);
    this.check();
    await this.insist();
    this.check();
    this.page.end();
  }

  protected async insist(): Promise<void> {}
}

/** Plays what happens, one event after the other. Gives all that was wrong. */
export async function playIn<Scene extends PhoneScene, Name extends string>(
  scene: Scene,
  events: Record<Name, (scene: Scene) => unknown>,
  names: readonly Name[],
): Promise<string[]> {
  await scene.begin();
  for (const name of names) {
    await events[name](scene);
    await scene.phone.settle();
    scene.check();
  }
  await scene.end();
  return scene.wrong;
}

type Events = Record<string, (scene: PhoneScene) => unknown>;

export const waits = {
  'wait 2 s': ({ phone }) => phone.advance(2 * SECOND),
  'wait 20 s': ({ phone }) => phone.advance(20 * SECOND),
  'wait 61 s': ({ phone }) => phone.advance(61 * SECOND),
} satisfies Events;

export const interruptions = {
  'wait 11 min': ({ phone }) => phone.advance(660 * SECOND),
  'reload the page': (scene) => scene.restart(false),
  'the phone ends the application': (scene) => scene.restart(true),
  'the phone loses its network': ({ phone }) => phone.setOnline(false),
  'the phone finds its network': ({ phone }) => phone.setOnline(true),
  'the link is cut': ({ business }) => business.levers.endLinks(),
} satisfies Events;

interface Requests {
  path: string;
  method?: string;
}

const fates = {
  'is lost': (levers, requests) => levers.loseNextAnswer({ ...requests, after: false }),
  'is lost without a word': (levers, requests) => levers.loseNextAnswer({ ...requests, after: false, by: 'silence' }),
  'arrives, and its answer is lost': (levers, requests) => levers.loseNextAnswer(requests),
  'arrives, and no answer comes': (levers, requests) => levers.loseNextAnswer({ ...requests, by: 'silence' }),
  'waits 40 s at the server computer': (levers, requests) =>
    levers.delayNext({ ...requests, ms: 40 * SECOND, before: true }),
  'is answered after 70 s': (levers, requests) => levers.delayNext({ ...requests, ms: 70 * SECOND }),
  'is refused': (levers, requests) => levers.refuseNext({ ...requests, error: 'Inventaire.' }),
  'meets a failure': (levers, requests) => levers.refuseNext({ ...requests, status: 500, error: 'Internal error' }),
} satisfies Record<string, (levers: Levers, requests: Requests) => void>;

/** What can become of the next request to this operation or collection. */
export const fatesOf = <Name extends string>(name: Name, path: string, method?: string) =>
  ({
    [`the next ${name} travels for 80 s`]: ({ slow }: PhoneScene) => void slow.add(path),
    ...Object.fromEntries(
      Object.entries(fates).map(([fate, play]) => [
        `the next ${name} ${fate}`,
        ({ business }: PhoneScene) => play(business.levers, { path, method }),
      ]),
    ),
  }) as Record<`the next ${Name} ${'travels for 80 s' | keyof typeof fates}`, (scene: PhoneScene) => void>;
