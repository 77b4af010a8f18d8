import { beforeEach, describe, expect, test } from 'vitest';
import type { Movement, Receipt, Treasury } from '../../dev-server/areas/cashBook';
import type { Transfer } from '../../dev-server/areas/transfers';
import type { Levers } from '../../dev-server/levers';
import { contradictions } from '../../tests/support/books';
import { signIn } from '../../tests/support/business';
import { startCollector } from '../../tests/support/collector';
import { WAITING_PRESS } from '../../tests/support/press';
import { MSG_VERIFICATION_IMPOSSIBLE } from '../journal/record';

let office: Awaited<ReturnType<typeof startOffice>>;
beforeEach(async () => {
  office = await startOffice();
});

/** An administrator's phone, the business that it is signed in to, and each write of a cash box. */
async function startOffice() {
  const load = async () => ({
    ...(await import('./treasuryWrites')),
    ...(await import('./cash-entries/cashEntries')),
    ...(await import('../journal/marker')),
  });
  const { phone, business, app, answerTo } = await startCollector(load, 'admin');
  const { openTreasury, closeTreasury, decideTransfer, redirectTransfer, checkDestination, checkBalance } = app();
  const { recordEntry, CASH_MOVEMENT, TRANSFER } = app();
  const treasury = (id: string) => ({ ...business.collection<Treasury>('treasuries').get(id)! });
  const transfer = (id: string) => ({ ...business.collection<Transfer>('treasury_transfers').get(id)! });
  const movements = (wanted: Partial<Movement>) => business.collection<Movement>('treasury_movements').count(wanted);
  /** `path` and `check`: where the phone sends it, and where it asks what became of it. `times`: how often it was recorded. */
  const write = (
    path: string,
    check: string | undefined,
    press: (isOther?: boolean) => Promise<unknown>,
    times: () => number,
  ) => ({ path: `/_operations/treasury-${path}`, check, press, times });
  const [closed, open] = [treasury('T4'), treasury('T8')];
  const before = { sent: movements({ treasuryId: 'T2' }), arrived: movements({ treasuryId: 'T5' }) };

  return {
    phone,
    business,
    treasury,
    transfer,
    checkDestination,
    checkBalance,
    close: closeTreasury,
    answerTo,
    /** `press(true)` sends another content. */
    writes: {
      opening: write(
        'open',
        '/treasuries/T4',
        (isOther) => openTreasury(WAITING_PRESS, closed, isOther ? 60_000 : 45_000),
        () => movements({ treasuryId: 'T4', documentType: 'opening' }) - 1,
      ),
      closing: write(
        'close',
        '/treasuries/T8',
        (isOther) =>
          closeTreasury(WAITING_PRESS, open, {
            treasuryId: 'T8',
            actualBalance: isOther ? 1 : 900_000,
            destTreasuryId: 'T5',
          }),
        () => business.collection<Receipt>('treasury_receipts').count({ treasuryId: 'T8' }),
      ),
      decision: write(
        'transfer-validate',
        '/treasury_transfers/TR1',
        () => decideTransfer(WAITING_PRESS, transfer('TR1'), 'validate'),
        () => movements({ treasuryId: 'T5' }) - before.arrived,
      ),
      redirection: write(
        'transfer-update-destination',
        undefined,
        (isOther) => redirectTransfer(WAITING_PRESS, transfer('TR2'), isOther ? 'T5' : 'T1'),
        () => Number(transfer('TR2').toTreasuryId === 'T1'),
      ),
      movement: write(
        'movement',
        '/treasury_movements/count',
        (isOther) =>
          recordEntry(WAITING_PRESS, CASH_MOVEMENT, 'T10:in', {
            treasuryId: 'T10',
            type: 'in',
            amount: isOther ? 7_000 : 5_000,
            description: 'Apport',
          }),
        () => movements({ treasuryId: 'T10', description: 'Apport' }),
      ),
      transfer: write(
        'transfer-create',
        '/treasury_transfers/count',
        (isOther) =>
          recordEntry(WAITING_PRESS, TRANSFER, 'T2', {
            fromTreasuryId: 'T2',
            toTreasuryId: 'T1',
            amount: isOther ? 7_000 : 5_000,
          }),
        () => movements({ treasuryId: 'T2' }) - before.sent,
      ),
    },
  };
}

/** The next write is recorded, and nobody can tell. */
function hideNext(levers: Levers, path: string, check: string | undefined): void {
  levers.loseNextAnswer({ path });
  levers.changeNextAnswer(
    () => {
      if (check) levers.refuseNext({ path: check, status: 503 });
      return {};
    },
    { path },
  );
}

const WRITES = ['opening', 'closing', 'decision', 'redirection', 'movement', 'transfer'] as const;

describe.each(WRITES)('%s', (name) => {
  const once = () => {
    expect(office.writes[name].times()).toBe(1);
    expect(contradictions(office.business)).toEqual([]);
  };

  test('is recorded once whether its answer, its check or the request is lost, and after a refusal', async () => {
    const { business, answerTo, writes } = office;
    const { path, check, press, times } = writes[name];
    business.levers.refuseNext({ path, error: 'Caisse occupée.' });
    await expect(answerTo(press())).rejects.toThrow('Caisse occupée.');
    business.levers.loseNextAnswer({ path, after: false });
    // Nothing tells a lost redirection from one that has arrived.
    const isChecked = name !== 'redirection';
    await expect(answerTo(press())).rejects.toThrow(isChecked ? 'Le serveur n’a pas reçu' : 'La réponse s');
    expect(times()).toBe(0);

    hideNext(business.levers, path, check);
    await expect(answerTo(press())).rejects.toThrow('La réponse s');
    await answerTo(press());
    once();
  });

  test('is recorded once when it arrives after a second press; another content waits', async () => {
    const { business, phone, answerTo, writes } = office;
    const { path, press } = writes[name];
    business.levers.delayNext({ path, ms: 70_000, before: true });
    const first = press();
    await phone.advance(61_000);
    if (name !== 'decision') await expect(answerTo(press(true))).rejects.toThrow(MSG_VERIFICATION_IMPOSSIBLE);
    await answerTo(Promise.allSettled([press(), first]));
    once();
  });
});

test.each([
  ['opening', 'open', { treasuryId: 'T4', initialBalance: 25_000 }, 'Cette caisse est déjà ouverte.'],
  ['closing', 'close', { treasuryId: 'T8', actualBalance: 1, destTreasuryId: 'T5' }, 'Cette caisse est déjà fermée.'],
  ['decision', 'transfer-reject', { transferId: 'TR1' }, 'Ce transfert a déjà été traité.'],
] as const)(
  '%s: where a colleague was faster, and did it otherwise, the user is told so',
  async (name, path, other, text) => {
    const { business, answerTo, writes } = office;
    const colleague = await signIn(business);
    await colleague('POST', `/_operations/treasury-${path}`, other);
    business.levers.loseNextAnswer({ path: writes[name].path });
    await expect(answerTo(writes[name].press())).rejects.toThrow(text);
  },
);

test('a cash box is not opened with money that has left it since it was shown', async () => {
  const { answerTo, treasury, checkBalance } = office;
  const now = treasury('T4');
  await answerTo(checkBalance(now, async () => now));
  const check = checkBalance({ ...now, balance: now.balance + 5_000 }, async () => now);
  await expect(answerTo(check)).rejects.toThrow('Le solde de la caisse a changé : rien n’a été enregistré.');
});

test('a closing whose answer was lost does not stand in for the next one', async () => {
  const { business, answerTo, treasury, close } = office;
  const { path, check, press } = office.writes.closing;
  hideNext(business.levers, path, check);
  await expect(answerTo(press())).rejects.toThrow('La réponse s');
  business.collection<Treasury>('treasuries').update('T8', { isOpen: true });
  const same = { treasuryId: 'T8', actualBalance: 900_000, destTreasuryId: 'T5' };
  await answerTo(close(WAITING_PRESS, treasury('T8'), same));
  expect(treasury('T8').isOpen).toBe(false);
});

test('a transfer is validated only where the screen says that it goes', async () => {
  const { business, answerTo, transfer, checkDestination } = office;
  const { path, press } = office.writes.redirection;
  hideNext(business.levers, path, undefined);
  await expect(answerTo(press())).rejects.toThrow('La réponse s');
  for (const past of [{ holdsButton: () => false }, { isOpen: () => false }]) {
    const press = { ...WAITING_PRESS, ...past };
    await expect(checkDestination(press, transfer('TR2'), async () => false)).rejects.toThrow();
  }
  const unreadable = () => Promise.reject(new Error());
  await expect(checkDestination(WAITING_PRESS, transfer('TR2'), unreadable)).rejects.toThrow(
    MSG_VERIFICATION_IMPOSSIBLE,
  );
  await expect(checkDestination(WAITING_PRESS, transfer('TR2'), async () => true)).rejects.toThrow();
  await checkDestination(WAITING_PRESS, transfer('TR2'), unreadable);
});
