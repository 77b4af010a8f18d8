import fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Business } from '../../../dev-server/core';
import { createBusiness } from '../../../dev-server/core';
import { signIn } from '../../../tests/support/business';
import { createPhone } from '../../../tests/support/phone';
import { ErreurApi } from '../../link/errors';
import { installPlatform } from '../../link/platform';
import type { GapEntry, SaisieComptage } from './comptageApi';
import type { CountOutcome } from './countEntry';
import { createCountEntry, isComplete } from './countEntry';

/** The requests of the entries go straight to a practice business, and meet what is planned for them. */
let ask: Awaited<ReturnType<typeof signIn>>;
let fates: Fate[] = [];
/** What the entries have sent. */
let sent: (SaisieComptage & GapEntry)[] = [];
vi.mock('../../link/apiRequest', () => ({
  async apiRequest(path: string, { method = 'GET', body = null as unknown } = {}) {
    if (method === 'POST') sent.push((body as { lignes: (SaisieComptage & GapEntry)[] }).lignes[0]!);
    const fate = fates.shift();
    if (fate === 'sale before') sell();
    if (fate === 'tokens forgotten') business.areas.counts.forgetTokens();
    if (fate === 'request lost') throw new ErreurApi(0, 'Pas de réseau.');
    const answer = await ask(method, path, JSON.parse(JSON.stringify(body)));
    if (fate === 'sale after') sell();
    if (fate === 'answer lost') throw new ErreurApi(0, 'La réponse s’est perdue.', { peutEtreEnregistre: true });
    if (answer.status >= 400) throw new ErreurApi(answer.status, (answer.body as { error: string }).error);
    return answer.body;
  },
}));

type Fate = (typeof FATES)[number];
const FATES = ['fine', 'sale before', 'sale after', 'request lost', 'answer lost', 'tokens forgotten'] as const;

const ITEM = { itemType: 'bottle', itemId: 'B3' };
let business: Business;
const sell = () => business.areas.stock.sell('B3', 6);
const stock = () => Number(business.collection('warehouse_stock').get('3-B3')?.quantity);
const sold = () => (900 - stock()) / 6;

beforeEach(async () => {
  await startBusiness();
});

async function startBusiness() {
  const phone = createPhone();
  installPlatform(phone.platform);
  business = createBusiness({ clock: { now: phone.now, after: phone.platform.after } });
  ask = await signIn(business);
  fates = [];
  sent = [];
}

function startEntry(onDone: (outcome: CountOutcome) => void = () => {}) {
  const nothing = () => {};
  return createCountEntry({
    sheetId: 'FI42',
    line: ITEM,
    version: () => 0,
    onOpened: nothing,
    onSend: nothing,
    onDone,
  });
}

/** Counts one article over and over, and tells the phone the truth about when he looked at the shelf. */
function startKeeper() {
  let done: CountOutcome | undefined;
  let entry = startEntry();
  /** What he saw on the shelf, and how many sales and moves of the opening he knew of by then. */
  let seen: { quantity: number; sales: number; moves: number } | undefined;
  const wrong: CountOutcome[] = [];

  const begin = () => {
    entry = startEntry((outcome) => {
      done = outcome;
    });
    seen = undefined;
    return entry.open();
  };

  return {
    begin,
    wrong,
    async step(hasMispressed: boolean) {
      const state = entry.screen.read();
      const { question, notice, quantity } = state;
      let lied = false;
      if (state.openingState !== 'ok') await entry.open();
      else if (question) {
        const first = question.repereVu - question.movements.length;
        if (notice || !seen || (seen.sales > first && seen.sales < question.repereVu)) entry.recount();
        else {
          const truth = seen.sales <= first ? 'compte_avant' : 'compte_apres';
          lied = hasMispressed;
          await entry.answer(lied === (truth === 'compte_avant') ? 'compte_apres' : 'compte_avant');
        }
      } else if (notice) {
        const isStillRight = notice.kind === 'deja' || (notice.kind === 'jeton' && seen?.sales === sold());
        // Nobody can tell of a sale between "C’est la quantité de maintenant" and the opening that follows at once.
        if (notice.kind === 'jeton' && fates[0] === 'sale before') fates.shift();
        if (isStillRight) await entry.confirm();
        else entry.recount();
      } else if (quantity !== '') await pressNext();
      else if (!seen || state.moves !== seen.moves) seen = { quantity: stock(), sales: sold(), moves: state.moves };
      else entry.enter({ quantity: seen.quantity });
      await settle();

      if (entry.screen.read().quantity === '' && quantity !== '') seen = undefined;
      if (!done) return;
      if (!lied && done.ligne?.comptage?.ecart !== 0) wrong.push(done);
      done = undefined;
      await begin();
    },
    /** The timer of an open line. */
    check: () => entry.check(),
  };

  async function pressNext() {
    entry.next();
    while (entry.screen.read().busy) await settle();
  }
}

const settle = () => new Promise<void>((done) => setImmediate(done));

test('whatever is sold, lost or counted by a colleague meanwhile, an honest count freezes no difference', async () => {
  const step = fc.record({
    who: fc.constantFrom(0, 1),
    does: fc.constantFrom('goes on', 'goes on', 'goes on', 'is told of moves', 'presses the wrong answer'),
    planned: fc.array(fc.constantFrom('fine' as Fate, 'fine' as Fate, ...FATES), { maxLength: 3 }),
    sale: fc.boolean(),
  });
  await fc.assert(
    fc.asyncProperty(fc.array(step, { minLength: 10, maxLength: 60 }), async (steps) => {
      await startBusiness();
      const keepers = [startKeeper(), startKeeper()];
      for (const keeper of keepers) await keeper.begin();
      for (const { who, does, planned, sale } of steps) {
        fates = [...planned];
        if (sale) sell();
        if (does === 'is told of moves') await keepers[who]!.check();
        else await keepers[who]!.step(does === 'presses the wrong answer');
      }
      expect(keepers.flatMap(({ wrong }) => wrong)).toEqual([]);
    }),
    { numRuns: 50 },
  );
});

/** Opens the line, counts what lies there, and presses "Suivant". */
async function countAndPress() {
  const done = vi.fn();
  const entry = startEntry(done);
  await entry.open();
  entry.enter({ quantity: stock() });
  const press = async () => {
    entry.next();
    await vi.waitFor(() => expect(entry.screen.read().busy).toBe(false));
    return entry.screen.read();
  };
  return { entry, done, press, first: await press() };
}

test('a lost answer keeps the entry id, whatever is typed anew draws another one', async () => {
  fates = ['fine', 'answer lost'];
  const { entry, done, press, first } = await countAndPress();
  expect(first.error).toBe("La réponse s'est perdue en route. Appuyez de nouveau : rien ne sera enregistré en double.");
  fates = ['request lost'];
  expect((await press()).error).toMatch(/^Impossible de vérifier/);
  entry.enter({ quantity: '' });
  entry.enter({ quantity: 900 });
  // The fiche holds the first one: the new one asks whether to replace it.
  expect(await press()).toMatchObject({ notice: { kind: 'deja' } });
  await entry.confirm();
  const [lost, again, typed, replaced] = sent.map(({ saisieId }) => saisieId);
  expect([again, replaced]).toEqual([lost, typed]);
  expect(typed).not.toBe(lost);
  expect(done).toHaveBeenCalledOnce();
});

test('a line that cannot be opened after a lost answer says why, and denies nothing', async () => {
  fates = ['fine', 'answer lost'];
  const { entry } = await countAndPress();
  fates = ['request lost'];
  entry.recount();
  await vi.waitFor(() =>
    expect(entry.screen.read()).toMatchObject({ openingState: 'erreur', error: 'Pas de réseau.' }),
  );
});

test('"Après" in place of an "Avant" whose answer was lost never passes for recorded', async () => {
  fates = ['fine', 'sale before'];
  const { entry, done, first } = await countAndPress();
  expect(first.question?.movements).toMatchObject([{ sens: 'sortie', quantite: 6 }]);
  fates = ['answer lost'];
  await entry.answer('compte_avant');
  await entry.answer('compte_apres');
  expect(done).not.toHaveBeenCalled();
  expect(entry.screen.read()).toMatchObject({ question: {}, notice: { kind: 'deja' } });
});

test('a quantity is judged by the opening under which it was typed, however often the line was opened since', async () => {
  business.areas.counts.countElsewhere('FI42', 'B3', 1);
  const entry = startEntry();
  await entry.open();
  entry.enter({ quantity: 900 });
  business.areas.counts.countElsewhere('FI42', 'B3', 2);
  sell();
  entry.next();
  await vi.waitFor(() => expect(entry.screen.read().notice?.kind).toBe('deja'));
  fates = ['request lost'];
  await entry.confirm();
  expect(entry.screen.read()).toMatchObject({
    openingState: 'erreur',
    error: expect.stringMatching(/pas été ouverte/),
  });
  await entry.open();
  entry.next();
  await vi.waitFor(() => expect(entry.screen.read().notice?.kind).toBe('deja'));
  await entry.confirm();
  expect(entry.screen.read().question?.movements).toHaveLength(1);
});

test('a known difference needs a reason, and nothing about the stock', async () => {
  const entry = startEntry();
  await entry.open();
  const can = (gap: number | '', reason = ' vol ') => {
    entry.enter({ byGap: true, gap, reason });
    return isComplete(entry.screen.read());
  };
  expect([can(0), can(''), can(10_000_001), can(5, ' ab ')]).toEqual([false, false, false, false]);
  expect([can(10_000_000), can(-10_000_000)]).toEqual([true, true]);
  sell();
  can(-12);
  entry.next();
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect(sent[0]).toEqual({ ...ITEM, saisieId: sent[0]!.saisieId, vVu: 0, ecart: -12, motif: 'vol' });
});
