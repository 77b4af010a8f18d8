import { joinLargeBusiness } from './largeBusiness';
import { answerTime, type Measurement } from './measurement';

const ROUNDS = 15;

const MARK_PRESSES = `
  for (const event of ['click', 'beforeinput']) addEventListener(event, () => performance.mark('pressed'), true);
  const { parse } = JSON;
  JSON.parse = (text, revive) => {
    if (text?.includes('lignesChangees')) performance.mark('recorded');
    return parse(text, revive);
  };
  /** Marks when another line is open than before. */
  const markNextLine = () => {
    const nameOf = () => document.querySelector('.count-editor h2')?.textContent;
    const before = nameOf();
    new MutationObserver((_, observer) => {
      if (!nameOf() || nameOf() === before) return;
      observer.disconnect();
      performance.mark('next line');
    }).observe(document.body, { childList: true, subtree: true });
  };
`;

/** An inventory sheet of 2,000 lines, and the history of an article that moved 100,000 times. */
export async function measureStock(client: string): Promise<Measurement[]> {
  const { open, phone, stop } = await joinLargeBusiness(client, MARK_PRESSES, { username: 'comptage2' });

  const times = new Map<string, number[]>();
  const note = (what: string, ms: number) => times.set(what, [...(times.get(what) ?? []), ms]);
  /** Notes the processor time from the press to the frame that answers it. */
  const measure = async (what: string, press: () => Promise<unknown>) => {
    const recording = await phone.record(async () => {
      await press();
      await phone.rest();
    });
    const pressed = recording.last('pressed');
    note(what, recording.paintedAfter(pressed).used - pressed.used);
    return recording;
  };

  await open('/inventaire/FI99');
  await phone.tap('.entry-card');
  await phone.rest();
  for (let round = 0; round < ROUNDS; round++) {
    await phone.type('12');
    await phone.rest();
    await phone.run('markNextLine()');
    const recording = await measure('A press that sends a count', () => phone.tap('.count-editor .button--accent'));
    const next = recording.last('next line');
    const recorded = recording.last('recorded', next);
    note('The next line once the count is recorded', recording.paintedAfter(next).used - recorded.used);
  }
  for (let round = 0; round < ROUNDS; round++) {
    await measure('Another tab', () => phone.tap('[role="tab"][aria-selected="false"]'));
    await phone.tap('.count-tools input');
    await phone.rest();
    await measure('A letter in the search', () => phone.type('r'));
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
  }

  const followed = JSON.stringify({ id: 'P1', type: 'product', name: 'Limonade Ranomamy' });
  await phone.run(`sessionStorage.setItem('mobile.state.stock_movements.selectedItem', ${JSON.stringify(followed)})`);
  await phone.run(`location.hash = '#/mouvements-stock'`);
  await phone.rest();
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap('[aria-label="Rechercher"]');
    await phone.rest();
    await measure('A letter in the search of a history of 100,000 movements', () => phone.type('9'));
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
    await measure('Another tab above it', () => phone.tap('[role="tab"][aria-selected="false"]'));
  }
  await stop();
  return [...times].map(([what, measured]) => answerTime(what, measured));
}
