import { contradictions } from '../support/books';
import { signIn } from '../support/business';
import type { Entry, FormName, News } from './forms';
import { KINDS } from './kinds';
import type { Application } from './start';
import { Surroundings } from './surroundings';

/** An entry as its user sees it. */
interface Wanted extends Entry {
  readonly form: FormName;
  /** What the phone last told about it; nothing while it has not spoken. */
  news?: Exclude<News, 'look'> | 'partly';
}

/** When a part is recorded, the user enters the rest as another entry. */
const isSettled = ({ news }: Wanted) => news === 'recorded' || news === 'partly';

const AMOUNTS = [500, 700] as const;

/** A user who wants each entry recorded once and believes what the phone says. */
export class Scene extends Surroundings<Application> {
  /** Where the phone, its user and the server computer disagree. */
  readonly wrong: string[] = [];
  private readonly wanted: Wanted[] = [];

  override async changeUser(): Promise<void> {
    this.typeOthers();
    await super.changeUser();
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

  /** The storm passes, and an insistent user gets each last entry recorded. */
  async end(): Promise<void> {
    await this.calm();
    for (const entry of this.wanted) this.compare(entry);

    for (const form of this.pressed()) await this.insist(form);
    for (const entry of this.wanted) this.compare(entry);
    this.wrong.push(...this.line.strayed, ...contradictions(this.business));
    this.endPage();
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
