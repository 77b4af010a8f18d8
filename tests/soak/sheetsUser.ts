import { formatAriary } from '../../src/kit/formats';
import type { Platform } from '../../src/link/platform';
import { contradictions } from '../support/books';
import { signIn } from '../support/business';
import { type Seen, watchBalance } from './sheetsBalance';
import type { SheetKind } from './sheetsKinds';
import { collectedIn, namedIn, type Press, readNews, type Words } from './sheetsNews';
import { readable, screen } from './sheetsScreen';
import { type Sum, Wish } from './sheetsWish';
import { Surroundings } from './surroundings';

export type SheetsApplication = typeof import('./sheetsApplication');

/** What his eye and his thumb need until the next press. */
const MOMENT_MS = 300;

/** An honest, hurried user of one sheet: he wants one thing after the other recorded once, and believes what he reads. */
export class SheetUser extends Surroundings<SheetsApplication> {
  /** Where he, the phone and the server computer disagree. */
  readonly wrong: string[] = [];
  private readonly wishes: Wish[] = [];
  private amounts = 0;
  /** What was to leave with each press. */
  private readonly presses: Press[] = [];
  /** He has pressed, and the sheet has not gone since. */
  private waitsForSheet = false;
  private readonly words: Words;
  private readonly balance?: ReturnType<typeof watchBalance>;

  constructor(
    start: (platform: Platform) => SheetsApplication,
    private readonly kind: SheetKind,
    wifi: boolean,
  ) {
    super(start, wifi, false);
    this.words = { amount: kind.words ?? ((amount) => readable(formatAriary(amount))), fields: kind.fields };
    this.want();
    kind.prepare?.(this.business);
    // He has seen the sheet go before the sign-in screen comes.
    this.phone.platform.on('zuvi.session.cleared', () => this.look());
    this.balance = kind.balance && watchBalance(this.business, kind.balance, this.wrong);
  }

  // What he does

  /** The next thing that the screen offers to get his wish recorded. */
  async goOn(): Promise<void> {
    if (!this.application.isSignedIn()) return this.signIn();
    this.look();
    if (this.wish().open().length === 0) this.want();
    if (this.wish().open().length === 0) return;
    if (!screen.hasSheet() && !(await this.openSheet())) return;
    this.look();
    if (this.wish().open().length === 0) return;
    const typed = await this.type();
    // The sheet waits for the rest of an earlier entry. One that still travels may not be given up: a known limit.
    const isOther = typed.length === 0 && !this.presses.flat().some((sum) => this.wish().sums.includes(sum));
    if (isOther && !this.line.isBusy()) await this.tap('Ce n’est pas la suite');
    const button = screen.mainButton();
    if (!button || button.disabled) return;
    if (/^(Vérifier|Fermer)/.test(button.textContent!)) {
      this.waitsForSheet = false;
      await this.tap(button);
      return;
    }
    const begun = screen.notes().find((note) => note.startsWith('Saisie à reprendre'));
    const named = begun ? namedIn(begun, this.presses, this.words) : typed;
    const pressed = named.length > 0 ? named : this.pressed();
    this.presses.push(pressed);
    for (const sum of pressed) sum.news = undefined;
    this.waitsForSheet = true;
    this.balance?.press(this.readBalance(pressed));
    await this.tap(button);
  }

  private async openSheet(): Promise<boolean> {
    if (!screen.hasPage()) await this.openPage();
    for (const name of this.kind.way) {
      if (await this.tap(name)) continue;
      const { isOnce } = this.kind;
      if (isOnce instanceof RegExp && isOnce.test(screen.text())) this.lookAtRecords();
      if (!(await this.tap('Réessayer'))) await this.openPage();
      return false;
    }
    return screen.hasSheet();
  }

  async openPage(): Promise<void> {
    this.waitsForSheet = false;
    this.application.openPage(this.kind.path);
    await this.phone.advance(MOMENT_MS);
  }

  /** Fills in what is wanted. Gives the sums for which there is a field. */
  private async type(): Promise<Sum[]> {
    const { fields, others = {}, choices = {} } = this.kind;
    for (const [label, text] of Object.entries(others)) screen.type(label, text);
    const typed = this.wish()
      .open()
      .filter(({ part, amount }) => screen.type(fields[part]!, String(amount)));
    await this.phone.settle();
    for (const [empty, choice] of Object.entries(choices)) if (await this.tap(empty)) await this.tap(choice);
    return typed;
  }

  /** He has made a mistake, and corrects it before he presses again. */
  async correct(): Promise<void> {
    if (!screen.hasSheet()) return;
    this.wish().correct();
    await this.type();
  }

  /** A busy sheet refuses. */
  async closeSheet(): Promise<void> {
    this.look();
    const waited = this.waitsForSheet;
    this.waitsForSheet = false;
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    await this.phone.settle();
    this.waitsForSheet = waited && screen.hasSheet();
  }

  /** He is told that nobody knows what became of his entry, and goes on to the next one. */
  async giveUp(): Promise<void> {
    if (this.line.isBusy() || !/Peut-être enregistré/.test(screen.text())) return;
    if (!(await this.tap('Ce n’est pas la suite')) && !(await this.tap('Nouvelle saisie'))) return;
    this.want();
  }

  private want(): void {
    if (this.kind.isOnce && this.wishes.length > 0) return;
    this.wishes.at(-1)?.giveUp();
    this.wishes.push(new Wish(Object.keys(this.kind.fields), this.newAmount));
  }

  /** No two payments of both parts come to the same total: messages name them by it. */
  private newAmount = (part: string) => 1000 + ++this.amounts * (part === 'product' ? 100 : 1);

  private wish = () => this.wishes.at(-1)!;
  private pressed = () => this.presses.at(-1) ?? [];

  private async tap(button: string | HTMLButtonElement): Promise<boolean> {
    const found = typeof button === 'string' ? screen.button(button) : button;
    found?.click();
    await this.phone.advance(MOMENT_MS);
    return found !== undefined;
  }

  override async changeUser(): Promise<void> {
    this.want();
    await super.changeUser();
  }

  protected override async signIn(): Promise<void> {
    this.waitsForSheet = false;
    await super.signIn();
  }

  override endPage(): void {
    this.look();
    super.endPage();
    this.application.end();
    this.waitsForSheet = false;
  }

  /** Another station waits until it has the record for itself. What still travels from this phone is a known limit. */
  async changeElsewhere(): Promise<void> {
    const { elsewhere } = this.kind;
    if (!elsewhere || this.line.isBusy()) return;
    const office = await signIn(this.business);
    const [docType, docId] = elsewhere.lock ?? [];
    const station = { docType, docId, stationId: 'elsewhere' };
    const { body } = await office('POST', '/_locks/acquire', station);
    if (!(body as { acquired: boolean }).acquired) return;
    const change = () => elsewhere.change(office, this.newAmount('product'));
    await (this.balance?.changeElsewhere(change) ?? change());
    await office('POST', '/_locks/release', station);
  }

  // What he reads

  private readBalance(pressed: readonly Sum[]): Seen {
    const text = screen.text();
    const [, shown] = this.kind.balance?.shown.exec(text) ?? [];
    const inDoubt = this.wish().sums.filter(({ news }) => news !== 'recorded');
    return {
      balance: shown && !/peut être en retard|sans verrou/.test(text) ? Number(shown.replaceAll(' ', '')) : undefined,
      isRecorded: () => pressed.some((sum) => this.recordsOf(sum) > 0),
      inDoubt: () => inDoubt.reduce((total, sum) => total + sum.amount * this.recordsOf(sum), 0),
    };
  }

  look(): void {
    const isBusy = screen.mainButton()?.disabled;
    for (const note of screen.notes()) {
      if (collectedIn(note) > this.recorded()) this.wrong.push(`He reads of more than he has taken: ${note}`);
      for (const [sum, told] of readNews(note, this.presses, this.words)) {
        if (told === 'look') this.lookAtRecords();
        // A later press that could not tell takes nothing back.
        else if (told === 'recorded' || (sum.news !== 'recorded' && !isBusy)) sum.news = told;
      }
    }
    // A sheet that goes by itself has done what it is for.
    if (this.waitsForSheet && screen.hasPage() && !screen.hasSheet()) {
      for (const sum of this.pressed()) sum.news = 'recorded';
      this.waitsForSheet = false;
    }
    this.wrong.push(...this.wishes.flatMap((wish) => wish.contradictions(this.recordsOf)));
  }

  private lookAtRecords(): void {
    for (const sum of this.wish().sums) sum.news = this.recordsOf(sum) > 0 ? 'recorded' : 'absent';
  }

  private recorded = () =>
    this.wishes.flatMap(({ sums }) => sums).reduce((total, sum) => total + sum.amount * this.recordsOf(sum), 0);
  private recordsOf = (sum: Sum) => this.kind.records(this.business, sum);

  /** The storm passes. He opens the page again, and goes on until nothing is open. */
  async end(): Promise<void> {
    await this.calm();
    this.look();
    await this.openPage();
    for (let steps = 0; steps < 12 && this.wish().open().length > 0; steps++) {
      await this.goOn();
      await this.phone.advance(10_000);
      this.look();
    }
    if (this.wish().open().length > 0) this.wrong.push(`He cannot get it recorded: ${screen.text()}`);
    this.wrong.push(...this.line.strayed, ...contradictions(this.business));
  }
}
