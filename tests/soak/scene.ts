import { createBusiness } from '../../dev-server/core';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { STORAGE_KEYS } from '../../src/link/keys';
import { contradictions } from '../support/books';
import { connectBridge, connectPhone, pairPhone, signIn } from '../support/business';
import { createPhone } from '../support/phone';
import type { Entry, FormName, News } from './forms';
import { KINDS } from './kinds';
import { createLine } from './line';
import { startPageLife } from './pageLife';
import type { Application, StartApplication } from './start';

/** An entry as its user sees it. */
interface Wanted extends Entry {
  readonly form: FormName;
  /** What the phone last told about it; nothing while it has not spoken. */
  news?: Exclude<News, 'look'> | 'partly';
}

/** When a part is recorded, the user enters the rest as another entry. */
const isSettled = ({ news }: Wanted) => news === 'recorded' || news === 'partly';

const USERS = ['admin', 'chef'] as const;
const AMOUNTS = [500, 700] as const;

/** By then every request has ended, with its new sign-in and its second attempt. */
const CALM_MS = 600_000;

/** A whole phone, a business, and a user who wants each entry recorded once and believes what the phone says. */
export class Scene {
  /** Where the phone, its user and the server computer disagree. */
  readonly wrong: string[] = [];
  readonly phone = createPhone();
  private readonly clock = { now: this.phone.now, after: this.phone.platform.after };
  readonly business = createBusiness({ clock: this.clock });
  readonly line: ReturnType<typeof createLine>;
  private readonly wifi: { wifi: boolean } | undefined;
  private page!: ReturnType<typeof startPageLife>;
  private application!: Application;
  private clockError = 0;
  private hasLostItsDay = false;
  private hasRestarted = false;
  private clockChangedAt = Number.NEGATIVE_INFINITY;
  private user = 0;
  private readonly wanted: Wanted[] = [];

  constructor(
    private readonly startApplication: StartApplication,
    hasWifi: boolean,
    private readonly late: boolean,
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

  // What happens to them

  /** The page is loaded anew, or the phone has ended the application and its user starts it again. */
  async restart({ ended = false } = {}): Promise<void> {
    if (this.hasLostItsDay) return;
    this.hasRestarted = true;
    // The new start has only the clock to tell whether a request of the old one can still be under way.
    if (!this.late && this.phone.now() - this.clockChangedAt < CALM_MS) await this.phone.advance(CALM_MS);
    this.page.end();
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
    this.typeOthers();
    await this.signIn();
  }

  private async signIn(): Promise<void> {
    this.application.signIn(USERS[this.user]!, PRACTICE_SECRET).catch(() => {});
    await this.phone.advance(1000);
  }

  // What the user does

  async press(form: FormName): Promise<void> {
    if (!this.application.isSignedIn()) return this.signIn();
    // Records are told apart by their times: nobody presses twice at once.
    await this.phone.advance(1);
    const entry = this.entryIn(form);
    this.compare(entry);
    await this.makeRoom(entry);
    const { news } = entry;
    entry.news = undefined;
    if (this.application.press(form, entry, this.hear)) entry.wasPressed = true;
    else entry.news = news;
    await this.phone.settle();
  }

  /** The office has undone an earlier entry that stands in the way of this one. */
  private async makeRoom(entry: Wanted): Promise<void> {
    const { barred } = KINDS[entry.form];
    const since = barred?.since(this.business);
    // Undone while a press still asks whether it has done it, it would look as if it had not; and what arrives minutes after
    // a newer change is a known limit.
    if (!barred || !since || this.phone.now() - Date.parse(since) < 300_000) return;
    if (!this.recordsOf(entry).includes(0)) return;
    const [operation, body] = barred.undo;
    const office = await signIn(this.business);
    await office('POST', `/_operations/${operation}`, body);
  }

  /** What stands in the fields stays there until it is recorded. */
  private entryIn(form: FormName): Wanted {
    const last = this.lastOf(form);
    return last && !isSettled(last) ? last : this.type(form);
  }

  private lastOf = (form: FormName) => this.wanted.findLast((entry) => entry.form === form);

  private type(form: FormName): Wanted {
    const number = this.wanted.length + 1;
    const entry = { number, form, amount: AMOUNTS[number % AMOUNTS.length]!, wasPressed: false };
    this.wanted.push(entry);
    KINDS[form].begin?.(this.business, entry);
    return entry;
  }

  /** The user gives up what he could not record. */
  typeOthers(): void {
    for (const form of this.pressed()) this.type(form);
  }

  private pressed = () => new Set(this.wanted.map(({ form }) => form));

  closeSheets = () => this.application.closeSheets();

  private readonly hear = (number: unknown, news: News) => {
    const entry = this.wanted[Number(number) - 1];
    if (!entry) return void this.wrong.push(`"${news}" about an entry that nobody made: ${number}`);
    const known = news === 'look' ? this.look(entry) : news;
    // A later press that could not tell takes nothing back.
    if (!isSettled(entry) || known !== 'doubt') entry.news = known;
    this.compare(entry);
  };

  private look(entry: Wanted) {
    const records = this.recordsOf(entry);
    if (!records.includes(0)) return 'recorded';
    return records.some(Boolean) ? 'partly' : 'absent';
  }

  // What must hold

  private compare(entry: Wanted): void {
    const records = this.recordsOf(entry);
    const { form, number, news = 'doubt' } = entry;
    const allowed = { recorded: [1], absent: this.late ? [0, 1] : [0], partly: [0, 1], doubt: [0, 1] }[news];
    if (records.every((count) => allowed.includes(count))) return;
    if ((this.late || KINDS[form].isAlike === 'always') && news === 'recorded' && this.isShared(entry)) return;
    this.wrong.push(`${form} ${number} is recorded ${records.join(' and ')} times, and its user knows: ${news}`);
  }

  /**
   * Of equal entries, nobody can tell whose was recorded; of some kinds, not even which of several entries. But there has to be
   * a record for each entry that is believed recorded.
   */
  private isShared({ form, amount }: Wanted): boolean {
    const isAlike = this.late && KINDS[form].isAlike !== undefined;
    const alike = this.wanted.filter((other) => other.form === form && (isAlike || other.amount === amount));
    const believed = alike.filter(({ news }) => news === 'recorded').length;
    const records = alike.map((other) => this.recordsOf(other));
    return records[0]!.every((_, step) => {
      const counts = records.map((steps) => steps[step]!);
      return Math.max(...counts) <= 1 && counts.filter(Boolean).length >= believed;
    });
  }

  private recordsOf = (entry: Wanted) => KINDS[entry.form].records(this.business, entry);

  /** The storm passes: all that is under way ends, and an insistent user gets each last entry recorded. */
  async end(): Promise<void> {
    const { phone, line, business } = this;
    line.calm();
    line.land(true);
    business.levers.forget();
    Object.assign(business.levers, { host: 'online', mute: false });
    this.setWifi(true);
    await phone.setOnline(true);
    await phone.advance(CALM_MS);
    for (const entry of this.wanted) this.compare(entry);

    for (const form of this.pressed()) await this.insist(form);
    for (const entry of this.wanted) this.compare(entry);
    this.wrong.push(...line.strayed, ...contradictions(business));
    this.page.end();
  }

  private async insist(form: FormName): Promise<void> {
    const last = this.lastOf(form);
    if (!last) return;
    for (let presses = 0; presses < 5 && !isSettled(last); presses++) {
      await this.press(form);
      await this.phone.advance(10_000);
    }
    if (!isSettled(last)) this.wrong.push(`${form} ${last.number} cannot be recorded: ${last.news}`);
  }
}
