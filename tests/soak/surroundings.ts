import { createBusiness } from '../../dev-server/core';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { STORAGE_KEYS } from '../../src/link/keys';
import type { Platform } from '../../src/link/platform';
import { connectBridge, connectPhone, pairPhone } from '../support/business';
import { createPhone } from '../support/phone';
import { createLine } from './line';
import { startPageLife } from './pageLife';

const USERS = ['admin', 'chef'] as const;

/** By then every request has ended, with its new sign-in and its second attempt. */
const CALM_MS = 600_000;

interface Application {
  signIn(username: string, password: string): Promise<unknown>;
}

/** A whole phone and a business, with all that can happen to them. What their user does is added to it. */
export abstract class Surroundings<Opened extends Application = Application> {
  readonly phone = createPhone();
  protected readonly clock = { now: this.phone.now, after: this.phone.platform.after };
  readonly business = createBusiness({ clock: this.clock });
  readonly line: ReturnType<typeof createLine>;
  private readonly wifi: { wifi: boolean } | undefined;
  protected page!: ReturnType<typeof startPageLife>;
  protected application!: Opened;
  private clockError = 0;
  private hasLostItsDay = false;
  private hasRestarted = false;
  private clockChangedAt = Number.NEGATIVE_INFINITY;
  private user = 0;

  constructor(
    private readonly startApplication: (platform: Platform) => Opened,
    hasWifi: boolean,
    protected readonly late: boolean,
  ) {
    this.line = createLine(this.business, this.clock, late);
    this.business.collection('supplier_documents');
    this.business.collection('users').update('U-chef', { role: 'admin' });
    connectPhone(this.phone, this.line.business);
    if (hasWifi) this.wifi = connectBridge(this.phone, this.line.business);
  }

  async begin(): Promise<void> {
    const { phone, business } = this;
    await pairPhone(phone, business);
    this.start();
    await this.signIn();
  }

  private start(): void {
    this.page = startPageLife(this.phone, {
      clockError: () => this.clockError,
      // Whoever lost his link may ask at once what became of his request: it arrives before that, or never.
      onLinkEnd: () => this.line.land(true),
    });
    this.application = this.startApplication(this.page.platform);
  }

  /** The page goes as it stands, whatever is under way. */
  endPage(): void {
    this.page.end();
  }

  /** The page is loaded anew, or the phone has ended the application and its user starts it again. */
  async restart({ ended = false } = {}): Promise<void> {
    if (this.hasLostItsDay) return;
    this.hasRestarted = true;
    // The new start has only the clock to tell whether a request of the old one can still be under way.
    if (!this.late && this.phone.now() - this.clockChangedAt < CALM_MS) await this.phone.advance(CALM_MS);
    this.endPage();
    if (ended) this.phone.forgetLast();
    await this.phone.settle();
    this.start();
    // His sign-in can be among what was lost: the one before him would be taken for him.
    const { username } = JSON.parse(this.phone.local.get(STORAGE_KEYS.user) ?? '{}');
    if (username !== USERS[this.user]) await this.signIn();
  }

  sleep = (ms: number) => this.page.sleep(ms);

  /** Within one run of the application only: the next one would take its writes for old, and forget them. */
  setDay(error: number): void {
    if (this.hasRestarted) return;
    this.hasLostItsDay = true;
    this.setClock(error);
  }

  /** A request that travels while the clock changes is told from a lost one by nothing: it is late. */
  setClock(error: number): void {
    this.line.land(true);
    this.clockChangedAt = this.phone.now();
    this.clockError = error;
  }

  cutLink({ losing = false } = {}): void {
    this.line.land(!losing);
    this.business.levers.endLinks();
  }

  async setNetwork(online: boolean): Promise<void> {
    if (!online) this.cutLink();
    await this.phone.setOnline(online);
  }

  setWifi(on: boolean): void {
    if (!this.wifi) return;
    this.wifi.wifi = on;
    this.phone.emit('zuvi-lan-reseau', { wifi: on });
  }

  async changeUser(): Promise<void> {
    this.user = 1 - this.user;
    await this.signIn();
  }

  protected async signIn(): Promise<void> {
    this.application.signIn(USERS[this.user]!, PRACTICE_SECRET).catch(() => {});
    await this.phone.advance(1000);
  }

  /** The storm passes: all that is under way ends. */
  protected async calm(): Promise<void> {
    const { phone, line, business } = this;
    line.calm();
    line.land(true);
    business.levers.forget();
    Object.assign(business.levers, { host: 'online', mute: false });
    this.setWifi(true);
    await phone.setOnline(true);
    await phone.advance(CALM_MS);
  }
}
