import { startPracticeBusiness } from '../../dev-server/server';
import { answerTime, type Measurement } from './measurement';
import { startPhone } from './phone';

const ROUNDS = 15;

const MARK_TOUCHES = `
  addEventListener('click', () => performance.mark('tapped'), true);
  addEventListener('beforeinput', () => performance.mark('typed'), true);
`;

/** What a tap and a typed letter cost over a list of 300 cards, on the gallery page of the kit. */
export async function measureTaps(client: string): Promise<Measurement[]> {
  const practice = await startPracticeBusiness({ client });
  const phone = await startPhone();
  await phone.prepare(MARK_TOUCHES);
  await phone.open(`${practice.url}/gallery/kit/gallery.html#/liste`);

  const cost = async (mark: string, action: () => Promise<unknown>) => {
    const recording = await phone.record(async () => {
      await action();
      await phone.rest();
    });
    const start = recording.last(mark);
    return recording.paintedAfter(start).used - start.used;
  };
  const sheets: number[] = [];
  const letters: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    sheets.push(await cost('tapped', () => phone.tap('.fab')));
    await phone.tap('.sheet .action');
    await phone.rest();
    await phone.tap('[aria-label="Rechercher"]');
    await phone.rest();
    letters.push(await cost('typed', () => phone.type('a')));
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
  }
  await phone.stop();
  await practice.stop();
  return [
    answerTime('Opening a sheet over 300 cards', sheets),
    answerTime('A letter typed in the search over 300 cards', letters),
  ];
}
