import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { openSheet, WAITING_PRESS } from '../../tests/support/press';

type Journal = typeof import('./marker') &
  typeof import('./record') &
  typeof import('./recordSteps') &
  typeof import('./sendVerified') &
  typeof import('./useEnvoiPrecedent') &
  typeof import('../link/markerStorage') &
  typeof import('../link/session') & { ErreurApi: typeof import('../link/errors').ErreurApi };

let phone: TestPhone;
let journal: Journal;

/** The application starts on the same phone: after a reload of the page, or after the phone had ended it. */
async function start(after: 'reload' | 'end' = 'reload') {
  if (after === 'end') phone.session.clear();
  vi.resetModules();
  const { installPlatform } = await import('../link/platform');
  installPlatform(phone.platform);
  const { ErreurApi } = await import('../link/errors');
  journal = {
    ...(await import('./marker')),
    ...(await import('./record')),
    ...(await import('./recordSteps')),
    ...(await import('./sendVerified')),
    ...(await import('./useEnvoiPrecedent')),
    ...(await import('../link/markerStorage')),
    ...(await import('../link/session')),
    ErreurApi,
  };
}

beforeEach(async () => {
  phone = createPhone();
  await start();
});

const MINUTE = 60_000;
/** A request has left, and nobody knows what became of it. */
const markSent = (type: string, id: string) =>
  journal.majEcriture(type, id, { requests: { [journal.ONE]: { state: 'unanswered' } } });
const lost = () => new journal.ErreurApi(0, 'Réponse perdue', { peutEtreEnregistre: true });
const refused = () => new journal.ErreurApi(400, 'Caisse fermée');

describe('a marker', () => {
  test('is kept under the cleaned kind and id, for 12 hours, whatever the clock says', async () => {
    const { creeLe } = markSent('a b', 'x/y');
    expect([...phone.session.keys()]).toEqual(['zuvi.mobile.ecriture.a_b.x_y']);
    markSent('k', `${'x'.repeat(80)}1`);
    expect(journal.lireEcriture('k', `${'x'.repeat(80)}2`)).not.toBeNull();

    phone.jump(24 * 60 * MINUTE);
    expect(journal.lireEcriture('a b', 'x/y')).not.toBeNull();
    phone.jump(-24 * 60 * MINUTE);
    await phone.advance(creeLe + 12 * 60 * MINUTE - phone.now());
    expect(journal.lireEcriture('a b', 'x/y')).not.toBeNull();
    expect(journal.hasWriteInDoubt()).toBe(true);
    await phone.advance(1);
    expect(journal.hasWriteInDoubt()).toBe(false);
    expect(journal.lireEcriture('a b', 'x/y')).toBeNull();
    expect([...phone.session.keys(), ...phone.local.keys()]).toEqual(['zuvi.mobile.ecritures.seq']);
  });

  test('is read from its good copy when the other is damaged', () => {
    const { cle } = markSent('k', '1');
    phone.session.set('zuvi.mobile.ecriture.k.1', '{"envoye":');
    expect(journal.lireEcriture('k', '1')).toMatchObject({ cle });
    expect(journal.hasWriteInDoubt()).toBe(true);
  });

  test('in an unreadable form counts as none, and one without its creation time never expires', () => {
    const store = (text: string) => phone.session.set('zuvi.mobile.ecriture.k.1', text);
    const marker = { cle: 'x'.repeat(16), id: 'i', date: '2027-01-04T08:00:00.000Z', envoye: true, etapes: 'none' };
    for (const text of ['{', 'null', '[]', '{"envoye":true}', JSON.stringify({ ...marker, cle: 'short' })]) {
      store(text);
      expect(journal.lireEcriture('k', '1')).toBeNull();
      expect(phone.session.size).toBe(1);
    }
    store(JSON.stringify(marker));
    phone.jump(1000 * 60 * MINUTE);
    expect(journal.lireEcriture('k', '1')).toMatchObject({ id: 'i', etapes: [] });
    expect(journal.hasWriteInDoubt()).toBe(false);
  });

  test('of a sent write outlives the application; one never sent does not', async () => {
    const sent = markSent('paiement', 'BRD-1');
    journal.ecritureAEnvoyer('paiement', 'BRD-2');
    const ofAnotherPage = `${journal.PREFIXE_MARQUE_ECRITURE}bl.1`;
    journal.poserMarqueEcriture(ofAnotherPage, '{"envoye":true}');
    await start('end');
    expect(journal.lireMarqueEcriture(ofAnotherPage)).not.toBeNull();
    expect(journal.ecritureAEnvoyer('paiement', 'BRD-1')).toEqual(sent);
    expect(journal.lireEcriture('paiement', 'BRD-2')).toBeNull();

    // Not so the id of a write that was refused: nothing can arrive under it any more.
    journal.majEcriture('paiement', 'BRD-1', { requests: {} });
    await start('end');
    expect(journal.lireEcriture('paiement', 'BRD-1')).toBeNull();
  });

  test('is still there when the phone refuses its storages, in its latest form', () => {
    journal.ecritureAEnvoyer('k', '1');
    const refuse = () => {
      throw new Error('QuotaExceededError');
    };
    Object.assign(phone.platform.session, { write: refuse });
    Object.assign(phone.platform.local, { read: refuse, write: refuse, remove: refuse, keys: refuse });
    const { cle } = markSent('k', '1');
    expect(journal.lireEcriture('k', '1')).toMatchObject({ cle, envoye: true });
    expect(journal.hasWriteInDoubt()).toBe(true);
    journal.oublierEcriture('k', '1');
    expect(journal.lireEcriture('k', '1')).toBeNull();
  });
});

/** A cash box at the server computer, and a sheet that records movements in it as the pages do. */
function createCashBox() {
  const recorded: number[] = [];
  const keys: string[] = [];
  /** What becomes of the next request. */
  const answers: ((record: () => void) => Promise<void>)[] = [];
  const box = {
    recorded,
    keys,
    answers,
    reachable: true,
    count: async () => (box.reachable ? { n: recorded.length } : null),
    async enter(amount: number, press = WAITING_PRESS) {
      return journal.recordCashEntry(press, 'mouvement', 'T1', {
        entry: { amount },
        count: box.count,
        async find(_entry, { extra }) {
          const { n } = extra!.repere as { n: number };
          const count = await box.count();
          return count && count.n > n;
        },
        async send(key) {
          keys.push(key);
          const record = () => void recorded.push(amount);
          await (answers.shift() ?? (async () => record()))(record);
        },
      });
    },
    /** The next entry is recorded, and nobody can tell: its answer and the question about it are lost. */
    loseNextAnswer() {
      answers.push(async (record) => {
        record();
        box.reachable = false;
        throw lost();
      });
    },
  };
  return box;
}

const never = () => new Promise<void>(() => {});
const recordedAndLost = async (record: () => void) => {
  record();
  throw lost();
};
const lostBefore = async () => {
  throw lost();
};

describe('an entry without an id of its own', () => {
  test('is recorded once when its answer is lost, also after the phone ended the application', async () => {
    const box = createCashBox();
    box.loseNextAnswer();
    await expect(box.enter(500)).rejects.toMatchObject({ peutEtreEnregistre: true });
    await start('end');
    await expect(box.enter(500)).rejects.toThrow(journal.MSG_VERIFICATION_IMPOSSIBLE);
    box.reachable = true;
    expect(await box.enter(500)).toMatchObject({ outcome: 'same', earlier: { amount: 500 } });
    expect(await box.enter(500)).toEqual({ outcome: 'recorded' });
    expect(box.recorded).toEqual([500, 500]);
    expect(journal.lireEcriture('mouvement', 'T1')).toBeNull();
  });

  test('is asked about for 12 hours from its last send', async () => {
    const box = createCashBox();
    box.answers.push(lostBefore);
    await expect(box.enter(500)).rejects.toThrow('Réponse perdue');
    await start('end');
    phone.jump(11 * 60 * MINUTE);
    box.loseNextAnswer();
    await expect(box.enter(500)).rejects.toThrow('Réponse perdue');
    await start('end');
    phone.jump(11 * 60 * MINUTE);
    box.reachable = true;
    expect(await box.enter(500)).toMatchObject({ outcome: 'same' });
  });

  test('goes out again under its key when the first request never arrived: it may still do so', async () => {
    const box = createCashBox();
    box.answers.push(lostBefore);
    await expect(box.enter(500)).rejects.toThrow('Réponse perdue');
    const { id } = journal.lireEcriture('mouvement', 'T1')!;
    box.answers.push(lostBefore);
    await expect(box.enter(500)).rejects.toThrow('Réponse perdue');
    expect(journal.lireEcriture('mouvement', 'T1')!.id).toBe(id);
    expect(await box.enter(500)).toEqual({ outcome: 'recorded' });
    expect(new Set(box.keys).size).toBe(1);
    expect(box.recorded).toEqual([500]);
  });

  test('waits for a press of its own when the earlier one, found recorded, was another', async () => {
    const box = createCashBox();
    box.loseNextAnswer();
    await expect(box.enter(500)).rejects.toThrow();
    box.reachable = true;
    expect(await box.enter(700)).toMatchObject({ outcome: 'other', earlier: { amount: 500 } });
    expect(box.recorded).toEqual([500]);
    expect(await box.enter(700)).toEqual({ outcome: 'recorded' });
    expect(box.recorded).toEqual([500, 700]);
  });

  test('stays unsent when the server cannot count first', async () => {
    const box = createCashBox();
    box.reachable = false;
    await expect(box.enter(500)).rejects.toThrow(journal.MSG_ETAT_SERVEUR_ILLISIBLE);
    expect(journal.lireEcriture('mouvement', 'T1')!.envoye).toBe(false);
    expect(box.keys).toEqual([]);
  });

  test.each(['second press', 'reload', 'end'] as const)(
    'is not sent again while its first request is under way: %s',
    async (event) => {
      const box = createCashBox();
      let arrive = () => {};
      box.answers.push((record) => {
        arrive = record;
        return never();
      });
      void box.enter(500);
      await phone.advance(MINUTE);
      if (event !== 'second press') await start(event);
      await expect(box.enter(500)).rejects.toBeInstanceOf(journal.NothingSent);
      arrive();
      expect(await box.enter(500)).toMatchObject({ outcome: 'same' });
      expect(box.recorded).toEqual([500]);
    },
  );

  test('can be sent again once a request of the ended application cannot be under way any more', async () => {
    const box = createCashBox();
    box.answers.push(never);
    void box.enter(500);
    // It may have waited until now for a link or a new sign-in, and only just left.
    await phone.advance(3 * MINUTE);
    await start('end');
    phone.jump(94_999);
    await expect(box.enter(500)).rejects.toBeInstanceOf(journal.NothingSent);
    phone.jump(5_001);
    expect(await box.enter(500)).toEqual({ outcome: 'recorded' });
  });

  test('is sent by one of two presses that prepare at the same time', async () => {
    const box = createCashBox();
    const [first, second] = await Promise.allSettled([box.enter(500), box.enter(500)]);
    expect(first).toMatchObject({ reason: { message: journal.MSG_VERIFICATION_IMPOSSIBLE } });
    expect(second).toMatchObject({ value: { outcome: 'recorded' } });
    expect(box.recorded).toEqual([500]);
  });

  test('stays in doubt when its form has gone before the answer: the next form tells that it is recorded', async () => {
    const box = createCashBox();
    let answer = () => {};
    box.answers.push((record) => {
      record();
      return new Promise((resolve) => {
        answer = resolve;
      });
    });
    const { press, close } = openSheet();
    const first = box.enter(500, press());
    await phone.advance(MINUTE);
    close();
    answer();
    expect(await first).toEqual({ outcome: 'recorded' });
    expect(await box.enter(500)).toMatchObject({ outcome: 'same' });
    expect(await box.enter(500)).toEqual({ outcome: 'recorded' });
    expect(box.recorded).toEqual([500, 500]);
  });

  test('keeps its marker when the late answer of an earlier entry arrives', async () => {
    const box = createCashBox();
    let answer = () => {};
    box.answers.push((record) => {
      record();
      return new Promise((resolve) => {
        answer = resolve;
      });
    }, never);
    const first = box.enter(500);
    await phone.advance(MINUTE);
    expect(await box.enter(700)).toMatchObject({ outcome: 'other' });
    void box.enter(700);
    await phone.settle();
    answer();
    expect(await first).toEqual({ outcome: 'recorded' });
    expect(journal.lireEcriture('mouvement', 'T1')).toMatchObject({
      envoye: true,
      extra: { contenu: { amount: 700 } },
    });
  });
});

test('documents are compared by their signature', async () => {
  const record = (signature: string, found: boolean | null, send = async () => {}) =>
    journal.recordDocument(WAITING_PRESS, 'avoir', '1', {
      entry: { libelle: 'new', signature },
      find: async () => found,
      send,
    });
  const lose = async () => {
    await expect(record('a', null, lostBefore)).rejects.toThrow('Réponse perdue');
    phone.jump(2 * MINUTE);
  };
  await lose();
  await expect(record('a', null)).rejects.toThrow(journal.MSG_VERIFICATION_IMPOSSIBLE);
  expect(await record('a', true)).toMatchObject({ outcome: 'same' });
  await lose();
  const { id } = journal.lireEcriture('avoir', '1')!;
  expect(await record('b', true)).toMatchObject({ outcome: 'other', earlier: { signature: 'a' } });
  expect(journal.ecritureAEnvoyer('avoir', '1').id).not.toBe(id);
});

/** A write of several steps, whose requests the test answers. */
function createSteps(...names: string[]) {
  const sent: string[] = [];
  const recorded = new Set<string>();
  const answers: Record<string, ((record: () => void) => Promise<void>)[]> = {};
  const steps = names.map((name) => ({
    name,
    async send(key: string) {
      sent.push(key.slice(key.lastIndexOf('-') + 1));
      const record = () => void recorded.add(name);
      await (answers[name]?.shift() ?? (async () => record()))(record);
    },
  }));
  const server = {
    /** Which of the steps it holds; null when it does not tell. */
    find: async (): Promise<string[] | null> => [...recorded],
  };
  const run = async (sheet = openSheet(journal.watchSignIn)) => {
    return journal.recordSteps(sheet.press(), 'paie', 'E1', {
      entry: undefined,
      find: () => server.find(),
      steps: () => steps,
    });
  };
  return { sent, recorded, answers, server, run };
}

describe('a write of several steps', () => {
  test('resumes after a refusal at the refused step, under a new key', async () => {
    const { run, answers, sent } = createSteps('a', 'b', 'c');
    answers.b = [
      async () => {
        throw refused();
      },
    ];
    const failure = await run().catch((error) => error);
    expect(failure).toBeInstanceOf(journal.ErreurEtapes);
    expect(failure).toMatchObject({
      message: 'Caisse fermée — 1 étape sur 3 enregistrée : appuyez sur Reprendre pour finir.',
      faites: 1,
      total: 3,
      peutEtreEnregistre: false,
    });
    expect(journal.repriseEnAttente('paie', 'E1')).toMatchObject({ plan: ['a', 'b', 'c'], etapes: ['a'] });
    expect(await run()).toEqual({ found: [], sent: ['b', 'c'] });
    expect(sent).toEqual(['1', '2', '2f1', '3']);
    expect(journal.lireEcriture('paie', 'E1')).toBeNull();
  });

  test.each([
    ['found', recordedAndLost, { found: ['b'], sent: [] }, ['1', '2']],
    ['absent', lostBefore, { found: [], sent: ['b'] }, ['1', '2', `2r${Date.UTC(2027, 0, 4, 8).toString(36)}`]],
  ])('checks the step whose answer was lost before it goes on: %s', async (_, answer, outcome, keys) => {
    const { run, answers, sent, server } = createSteps('a', 'b');
    answers.b = [answer];
    const { find } = server;
    server.find = async () => null;
    await expect(run()).rejects.toThrow();
    await start('end');
    await expect(run()).rejects.toMatchObject({ peutEtreEnregistre: true, faites: 1 });
    server.find = find;
    expect(await run()).toEqual(outcome);
    expect(sent).toEqual(keys);
  });

  test('sends nothing twice when it is pressed again, or the page reloaded, while a step is under way', async () => {
    const { run, answers, sent, recorded } = createSteps('a', 'b');
    let answer = () => {};
    answers.a = [
      (record) =>
        new Promise((resolve) => {
          answer = () => {
            record();
            resolve();
          };
        }),
    ];
    const first = run();
    await phone.advance(MINUTE);
    const second = await run().catch((error) => error);
    expect(second).toMatchObject({ peutEtreEnregistre: true });
    expect(journal.repriseEnAttente('paie', 'E1')).toMatchObject({ incertaine: 'a' });
    answer();
    expect(await first).toEqual({ found: [], sent: ['a', 'b'] });
    expect(sent).toEqual(['1', '2']);
    expect([...recorded]).toEqual(['a', 'b']);
  });

  test('does not trust a check that began before another press sent the step', async () => {
    const { run, answers, sent, server } = createSteps('a');
    answers.a = [lostBefore, lostBefore];
    await expect(run()).rejects.toThrow();
    const { find } = server;
    let answer = (_held: string[]) => {};
    server.find = () =>
      new Promise((resolve) => {
        answer = resolve;
      });
    const slow = run();
    server.find = find;
    await phone.advance(MINUTE);
    await expect(run()).rejects.toThrow('Réponse perdue');
    answer([]);
    await expect(slow).rejects.toMatchObject({ peutEtreEnregistre: true });
    expect(sent).toHaveLength(2);
  });

  test('given up while a step is under way leaves the next entry alone', async () => {
    const { run, answers, sent } = createSteps('a', 'b');
    let answer = () => {};
    answers.a = [
      () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    ];
    const first = run();
    journal.oublierEcriture('paie', 'E1');
    const next = journal.ecritureAEnvoyer('paie', 'E1');
    answer();
    await expect(first).rejects.toMatchObject({ peutEtreEnregistre: true });
    expect(sent).toEqual(['1']);
    expect(journal.lireEcriture('paie', 'E1')).toEqual(next);
  });

  test('whose form has gone is told by the next form, and does not stand for the next entry', async () => {
    const { run, answers, sent } = createSteps('a', 'b');
    let answer = () => {};
    answers.b = [
      (record) =>
        new Promise((resolve) => {
          record();
          answer = resolve;
        }),
    ];
    const sheet = openSheet();
    const first = run(sheet);
    await phone.settle();
    sheet.close();
    answer();
    await first;
    expect(journal.repriseEnAttente('paie', 'E1')).toMatchObject({ etapes: ['a'], incertaine: 'b' });
    expect(await run()).toEqual({ found: ['b'], sent: [] });
    await run();
    expect(sent).toEqual(['1', '2', '1', '2']);
  });

  test.each(['answer', 'check'] as const)('stops when another user signs in before the %s of a step', async (late) => {
    const { run, answers, sent, server } = createSteps('a', 'b');
    let answer = () => {};
    if (late === 'answer') {
      answers.a = [
        () =>
          new Promise((resolve) => {
            answer = resolve;
          }),
      ];
    } else {
      answers.a = [lostBefore];
      server.find = async () => null;
      await expect(run()).rejects.toThrow();
      server.find = () =>
        new Promise((resolve) => {
          answer = () => resolve([]);
        });
    }
    const write = run();
    await phone.settle();
    journal.openSession(
      { id: 'U2', username: 'b', fullName: 'B', role: 'cashier', warehouseIds: [], modules: null },
      'b',
    );
    answer();
    await expect(write).rejects.toMatchObject({ peutEtreEnregistre: true });
    expect(sent).toEqual(['1']);
    expect(journal.repriseEnAttente('paie', 'E1')).not.toBeNull();
  });

  test('starts anew when nothing can have been recorded', async () => {
    const { run, answers, server } = createSteps('a');
    const { find } = server;
    server.find = async () => null;
    const reject = (error: () => Error) => async () => {
      throw error();
    };
    answers.a = [reject(lost), reject(refused)];
    await expect(run()).rejects.toBeInstanceOf(journal.ErreurEtapes);
    expect(journal.lireEcriture('paie', 'E1')).toMatchObject({ envoye: true, incertaine: 'a' });
    server.find = find;
    await expect(run()).rejects.toBeInstanceOf(journal.ErreurEtapes);
    expect(journal.lireEcriture('paie', 'E1')).toMatchObject({ envoye: false });
    expect(journal.repriseEnAttente('paie', 'E1')).toBeNull();
  });
});

test('a sheet closes after a check as after a success, and never while it writes', () => {
  const calls: string[] = [];
  const close = (busy: boolean, trouve: boolean) =>
    journal.fermerApresVerification({
      busy,
      trouve,
      onSuccess: () => void calls.push('success'),
      onClose: () => void calls.push('close'),
    });
  expect([close(true, true), close(false, true), close(false, false)]).toEqual([false, true, true]);
  expect(calls).toEqual(['success', 'close']);
});
