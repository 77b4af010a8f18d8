import type { Treasury } from '../../dev-server/areas/cashBook';
import { changeDispute, disputeKind } from '../../src/collection/changes/changeDispute';
import { attachNote } from '../../src/collection/changes/deliveryNotes';
import { RESCHEDULE, rescheduleSlip } from '../../src/collection/changes/rescheduleSlip';
import { readSlipToChange } from '../../src/collection/changes/slipChange';
import { openPayment } from '../../src/collection/payments/paymentSession';
import {
  creditNoteId,
  type ReturnKind,
  returnedLine,
  returnWrite,
  THIS_RETURN,
} from '../../src/collection/returns/returnWrite';
import { watchEarlierSend } from '../../src/journal/earlierSend';
import type { MarqueEcriture } from '../../src/journal/marker';
import {
  entryOf,
  findOne,
  MSG_VERIFICATION_IMPOSSIBLE,
  type RecordOutcome,
  recordDocument,
} from '../../src/journal/record';
import { envoiPrecedentControl } from '../../src/journal/useEnvoiPrecedent';
import type { Press } from '../../src/journal/useGuardedSend';
import { type ConstatVerification, documentPresent, verifierDocument } from '../../src/journal/verifierEnregistrement';
import { roundToCent } from '../../src/kit/cents';
import { apiRequest } from '../../src/link/apiRequest';
import { currentUser } from '../../src/link/session';
import { verifierDansBordereau } from '../../src/slips/documentsOnSlip';
import { type PartSums, SLIP_PARTS } from '../../src/slips/slipParts';
import type { SettlementSlip } from '../../src/slips/slipRecord';
import { createBreakageEntry, readBreakageFiche } from '../../src/stock/breakage/breakageEntry';
import { createCountEntry } from '../../src/stock/counts/countEntry';
import { CASH_MOVEMENT, type CashEntryKind, recordEntry, TRANSFER } from '../../src/treasury/cash-entries/cashEntries';
import { closeTreasury, decideTransfer, openTreasury } from '../../src/treasury/treasuryWrites';
import { advance, payslip } from './payrollForms';
import { supplierPayment } from './supplierPayment';

/** What a user wants recorded once. Amounts repeat; the number is unique, and the phone never looks at it. */
export interface Entry {
  readonly number: number;
  readonly amount: number;
  /** Its button was pressed before. */
  wasPressed: boolean;
}

/** What a sheet lets its user conclude about an entry. "look": he has to look at what is recorded. */
export type News = 'recorded' | 'absent' | 'doubt' | 'look';
export type Tell = (entry: unknown, news: News) => void;

export interface Form {
  /**
   * The main button, with this entry in the fields. Tells whether the sheet has nothing left to say; fails with the
   * sentence to show.
   */
  press(entry: Entry, press: Press): Promise<boolean>;
  /** The button is disabled until it is known what became of an earlier send. */
  isBlocked?(): boolean;
  checkAgain?(): void;
  /** It stands on a page, which its user can leave while the button is busy. */
  isOnPage?: true;
  /** The sheet goes. */
  end(): void;
}

/** `tellOfEarlier`: what the sheet finds out about an earlier send. `typed`: what stands in the fields. */
type OpenForm = (tell: Tell, tellOfEarlier: Tell, typed: () => Entry) => Form;

const SLIP = 'S23';
const readBox = (id: string) => () => apiRequest<Treasury>(`/treasuries/${id}`);
const dayOf = (number: number) => new Date(Date.UTC(2027, 1, number)).toISOString().slice(0, 10);

/** The writing sheets of the pages without their fields: each kind of guarded write once. */
export const forms = {
  cash: cashEntry(
    CASH_MOVEMENT,
    'T2:in',
    ({ number, amount }) => ({
      ...({ treasuryId: 'T2', type: 'in', description: 'Vente comptoir' } as const),
      amount,
      reference: String(number),
    }),
    ({ reference }) => Number(reference),
  ),
  transfer: cashEntry(
    TRANSFER,
    'T5',
    ({ number }) => ({ fromTreasuryId: 'T5', toTreasuryId: 'T8', amount: 100 + number }),
    ({ amount }) => amount - 100,
  ),
  invoice: document(
    { type: 'facture-fournisseur', id: 'SUP-1' },
    ({ id }) => verifierDocument('supplier_documents', `INV${id}`, 'Déjà enregistrée.'),
    pressInvoice,
  ),
  goods: returnOf('retour-marchandise'),
  empties: returnOf('retour-emballages'),
  advance,
  payslip,
  payment,
  'supplier payment': supplierPayment,
  // The cents of the fund are the number of the entry.
  opening: change(
    readBox('T4'),
    (press, box, { number, amount }) =>
      !box.isOpen && openTreasury(press, box, roundToCent(box.balance + amount + number / 100)),
  ),
  closing: change(
    readBox('T10'),
    (press, box, { number }) =>
      box.isOpen &&
      closeTreasury(press, box, { treasuryId: 'T10', actualBalance: 1_000 + number, destTreasuryId: 'T8' }),
  ),
  decision: change(
    async () => {},
    (press, _, { number }) =>
      decideTransfer(press, { id: `TRX${number}` } as Parameters<typeof decideTransfer>[1], 'validate'),
  ),
  'delivery note': change(
    async () => {},
    (press, _, { number }) => attachNote(press, SLIP, `BLX${number}`),
  ),
  dispute: change(
    () => readSlipToChange(SLIP, disputeKind('set')),
    (press, slip, { number }) => changeDispute(press, slip, 'set', `Motif ${number}`),
  ),
  day: change(
    () => readSlipToChange(SLIP, RESCHEDULE),
    (press, slip, { number }) => rescheduleSlip(press, slip, { date: dayOf(number), note: `Motif ${number}` }),
  ),
  breakage,
  count,
} satisfies Record<string, OpenForm>;
export type FormName = keyof typeof forms;

/** Each record says who entered it. */
const post = (path: string, idempotencyKey: string, record: object) =>
  apiRequest(path, { method: 'POST', body: { ...record, enteredBy: currentUser()?.username }, idempotencyKey });

const OTHER_ENTRY = 'Ce que vous venez de saisir est une AUTRE opération : elle n’a PAS été envoyée.';

/** What a sheet says of an outcome. Tells whether the entry in its fields is dealt with. */
function say<E>(tell: Tell, number: number, done: RecordOutcome<E>, numberOf: (entry: E) => number): boolean {
  if (done.outcome === 'recorded' || done.outcome === 'sameId') {
    tell(number, done.outcome === 'recorded' ? 'recorded' : 'look');
    return true;
  }
  tell(done.earlier && numberOf(done.earlier), 'recorded');
  if (done.outcome === 'other') throw new Error(OTHER_ENTRY);
  return false;
}

/** Cash without a document. The server computer makes the record's id: only a count tells whether one more is there. */
function cashEntry<E extends object>(
  kind: CashEntryKind<E>,
  id: string,
  entryFor: (entry: Entry) => E,
  numberOf: (entry: E) => number,
): OpenForm {
  return (tell, tellOfEarlier) => {
    const find = findOne((sent) => kind.find(entryOf<E>(sent)!, sent));
    const { open } = watchEarlierSend(kind.type, id, find, (earlier) => {
      if (earlier?.state !== 'recorded' && earlier?.state !== 'absent') return;
      tellOfEarlier(numberOf(entryOf<E>(earlier.marker)!), earlier.state);
    });
    const end = open();
    return {
      press: async (entry, press) =>
        say(tell, entry.number, await recordEntry(press, kind, id, entryFor(entry)), numberOf),
      end,
    };
  };
}

/** A document. The id of its record is made from the write marker. */
function document(
  marker: { type: string; id: string },
  find: (sent: MarqueEcriture) => Promise<ConstatVerification>,
  record: (press: Press, tell: Tell, entry: Entry) => Promise<boolean>,
): OpenForm {
  return (tell, tellOfEarlier) => {
    let isBlocked = false;
    const { ouvrir, reverifier, fermer } = envoiPrecedentControl(marker.type, marker.id, find, (previous) => {
      isBlocked = previous?.etat === 'verification' || previous?.etat === 'inconnu';
      if (previous?.etat === 'retrouve') {
        tellOfEarlier(previous.libelle, /même identifiant/.test(previous.message) ? 'look' : 'recorded');
      }
      if (previous?.etat === 'absent') tellOfEarlier(previous.libelle, 'absent');
    });
    const close = ouvrir();
    return {
      isBlocked: () => isBlocked,
      checkAgain: () => void reverifier(),
      press: (entry, press) => record(press, tell, entry),
      end() {
        fermer();
        close();
      },
    };
  };
}

async function pressInvoice(press: Press, tell: Tell, { number, amount }: Entry): Promise<boolean> {
  const done = await recordDocument(press, 'facture-fournisseur', 'SUP-1', {
    entry: { number, libelle: String(number), signature: String(amount) },
    find: (_, { id }) => documentPresent('supplier_documents', `INV${id}`),
    send: (key, { id }) => post('/supplier_documents', key, { id: `INV${id}`, type: 'invoice', amount, number }),
    neverReceived: 'Le serveur ne l’a pas reçu : rien n’est enregistré.',
  });
  return say(tell, number, done, (earlier) => earlier.number);
}

function returnOf(kind: ReturnKind): OpenForm {
  const find = (sent: MarqueEcriture) => verifierDansBordereau(SLIP, creditNoteId(kind, sent), THIS_RETURN);
  return document({ type: kind, id: SLIP }, find, async (press, tell, { number }) => {
    const slip = { id: SLIP, documents: [{ id: 'F1', clientId: 'C1' }] } as unknown as SettlementSlip;
    const libelle = String(number);
    const lines = [returnedLine(1, 10, { type: 'packaging', bottleId: 'B1', designation: libelle })];
    const told = await returnWrite(press, kind, slip, { libelle, signature: libelle, warehouseId: '3', lines });
    const earlier = /précédent \(« (\d+) »/.exec(told?.text ?? '')?.[1];
    if (earlier) tell(earlier, 'recorded');
    tell(number, earlier ? 'absent' : told?.attention ? 'look' : 'recorded');
    return true;
  });
}

/** A change that its record shows. It rests on what is read just before; false when there is nothing to change any more. */
function change<R>(
  read: () => Promise<R>,
  write: (press: Press, read: R, entry: Entry) => false | Promise<void>,
): OpenForm {
  return (tell) => ({
    async press(entry, press) {
      const found = await read().catch(() => {
        throw new Error(MSG_VERIFICATION_IMPOSSIBLE);
      });
      if (!press.isLatest() || !press.isOpen()) return false;
      const written = write(press, found, entry);
      await written;
      tell(entry.number, written ? 'recorded' : 'look');
      return true;
    },
    end() {},
  });
}

/** A customer's payment for both parts of a slip, as its own sheet makes it. */
function payment(tell: Tell, tellOfEarlier: Tell, typed: () => Entry): Form {
  const customer = { clientId: 'C1', clientName: 'Épicerie Voahirana' };
  const slip = { id: 'S04', number: 'BRD-4', documents: [customer] } as unknown as SettlementSlip;
  const session = openPayment(slip, 'paiement', () => {});
  session.subscribe(() => {
    if (session.state().news) tellOfEarlier(typed().number, 'look');
  });
  const end = session.start();
  return {
    isBlocked: () => session.state().doubt !== null,
    checkAgain: () => void session.verifierEnvoiPaiementPrecedent(),
    async press({ number, wasPressed }, press) {
      // Its own amounts tell the user whether a recorded part belongs to this payment. What he has begun he finishes: another
      // part of it may still be on its way.
      const amount = 1000 + number;
      const isOther = Object.values(session.state().recorded).some((earlier) => earlier !== amount);
      if (isOther && !wasPressed) session.startAnew();
      const amounts: PartSums = { product: amount, packaging: amount };
      for (const part of SLIP_PARTS) if (session.state().recorded[part]) delete amounts[part];
      const order = { method: 'cash', treasuryId: 'T2', reference: String(number), plan: null, remainder: 0 } as const;
      const isDone = await session.pay(press, { ...order, amounts });
      tell(number, isDone && !(isOther && wasPressed) ? 'recorded' : 'look');
      return isDone;
    },
    end,
  };
}

/** The page shows the lines of the sheet, and its user enters none that he sees. */
function breakage(tell: Tell, _: Tell, typed: () => Entry): Form {
  let isRead = false;
  const read = () =>
    readBreakageFiche('FC12').then(
      ({ lines }) => {
        if (isRead) return;
        isRead = true;
        if (lines.some(({ quantity }) => quantity === 100 + typed().number)) tell(typed().number, 'recorded');
      },
      () => {},
    );
  void read();
  let end = (_isDone: boolean) => {};
  const entry = createBreakageEntry({
    sheetId: 'FC12',
    onSend: (state) => state !== 'running' && end(state === 'done'),
    onDone: () => {},
  });
  return {
    isOnPage: true,
    isBlocked: () => !isRead,
    checkAgain: () => void read(),
    async press({ number }) {
      const article = { itemType: 'product', itemId: 'P1', itemName: 'P1' };
      const quantity = 100 + number;
      if (entry.screen.read().quantity !== quantity) entry.enter({ quantity, employeeId: 'E1', article });
      const isDone = new Promise<boolean>((answer) => {
        end = answer;
      });
      entry.save();
      if (!(await isDone)) throw new Error(entry.screen.read().error);
      tell(number, 'recorded');
      return true;
    },
    end: () => {},
  };
}

/** One line of an inventory, whose keeper answers whatever he is asked. */
function count(tell: Tell): Form {
  let isRecorded = false;
  let end = () => {};
  const entry = createCountEntry({
    sheetId: 'FI42',
    line: { itemType: 'bottle', itemId: 'B1' },
    version: () => 0,
    onOpened: () => {},
    onDone() {
      isRecorded = true;
    },
    onSend: (state) => state !== 'running' && end(),
  });
  const opened = entry.open();
  return {
    isOnPage: true,
    async press({ number }) {
      await opened;
      const { openingState, quantity, notice, question } = entry.screen.read();
      if (openingState !== 'ok' && !(await entry.open())) throw new Error(MSG_VERIFICATION_IMPOSSIBLE);
      const ended = new Promise<void>((answer) => {
        end = answer;
      });
      if (quantity === number && notice && notice.kind !== 'autre') void entry.confirm();
      else if (quantity === number && question) void entry.answer('compte_avant');
      else {
        if (quantity !== number) entry.enter({ quantity: number });
        entry.next();
      }
      await ended;
      const { error } = entry.screen.read();
      if (error) throw new Error(error);
      // Asked something, he looks what stands on the line before he answers.
      tell(number, isRecorded ? 'recorded' : 'look');
      return isRecorded;
    },
    end: () => {},
  };
}
