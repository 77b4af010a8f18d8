import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfPress, MARK_PRESSES } from './presses';

const ROUNDS = 15;

/** What a press costs on the agenda of a business with 5,000 slips, most of them late. */
export async function measureAgenda(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES);
  await open();
  await phone.run(`new Promise((done) => setTimeout(done, 3_000))`);

  const times: Record<string, number[]> = {};
  /** `shows`: what the press brings, and was not there before. */
  const press = async (what: string, shows: string, action: () => Promise<unknown>) => {
    const cost = await costOfPress(phone, shows, action);
    times[what] = [...(times[what] ?? []), cost];
  };
  const tab = (place: number) => () => phone.tap(`.filters .filter:nth-child(${place})`);
  /** The filters and the day's figures stand above the list. */
  const tapAbove = async (selector: string) => {
    await phone.run(`void (document.querySelector('.scroll').scrollTop = 0)`);
    await phone.rest();
    await phone.tap(selector);
    await phone.rest();
  };
  for (let round = 0; round < ROUNDS; round++) {
    await press('Opening the agenda', '.skeletons', () => phone.tap('[aria-label="Agenda"]'));
    await press('Its late slips', '.agenda-card .chip', tab(2));
    await tapAbove('.scroll .filters .filter:last-child');
    await press('A letter typed in its search', '.agenda-card', () => phone.type('r'));
    await phone.tap('[aria-label="Effacer la recherche"]');
    await tapAbove('.agenda-zone button');
    await phone.tap('.sheet [role="checkbox"]');
    await press('A zone', '.agenda-zone.is-active', () => phone.tap('.sheet__footer .button--accent'));
    await tapAbove('.agenda-zone__clear');
    await press('Its calendar', '.agenda-head', tab(1));
    await phone.rest();
    await press('The week before', '.agenda-head', () => phone.tap('[aria-label="-7j"]'));
    await phone.tap('[aria-label="Liste"]');
    await phone.rest();
  }
  await stop();
  return Object.entries(times).map(([what, costs]) => answerTime(`${what}, over 5,000 slips`, costs));
}
