import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';
import { costOfPress, MARK_PRESSES } from './presses';

const ROUNDS = 15;
const ROWS = 330;

const LEFT_LIST = { state: { visibleCount: ROWS }, scrollY: 30_000 };

/** What a press costs once somebody has scrolled through hundreds of slips, in a business with 5,000 of them. */
export async function measureDrawnRows(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES);
  await open();
  await phone.run(`new Promise((done) => setTimeout(done, 3_000))`);

  /** Shows the list as if it had just been scrolled that far. */
  const scrollFar = async () => {
    await phone.run(`location.hash = '#/profil'`);
    await phone.rest();
    const left = `JSON.stringify({ ...${JSON.stringify(LEFT_LIST)}, ts: Date.now() })`;
    await phone.run(
      `sessionStorage.setItem('zuvi.mobile.bordereaux.list.v1', ${left}), location.hash = '#/bordereaux'`,
    );
    await phone.rest();
    await phone.rest();
  };
  const cost = (shows: string, press: () => Promise<unknown>) => costOfPress(phone, shows, press);

  const times = { open: [], back: [], search: [], letter: [] } as Record<string, number[]>;
  for (let round = 0; round < ROUNDS; round++) {
    await scrollFar();
    const middle = `document.elementFromPoint(180, 500).closest('.row-card').querySelector('button').click()`;
    times.open!.push(await cost('.header--back', () => phone.run(middle)));
    times.back!.push(await cost('.row-card', () => phone.run('history.back()')));
    times.search!.push(await cost('.header__search', () => phone.tap('[aria-label="Rechercher"]')));
    times.letter!.push(await cost('.row-card', () => phone.type('r')));
    await phone.tap('[aria-label="Effacer la recherche"]');
  }
  await stop();
  const row = (what: string, name: string) => answerTime(`${what}, ${ROWS} rows drawn before`, times[name]!);
  return [
    row('Opening a slip', 'open'),
    row('Back to the list', 'back'),
    row('Opening the search over 5,000 slips', 'search'),
    row('A letter typed in it', 'letter'),
  ];
}
