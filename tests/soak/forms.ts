import type { Treasury } from '../../dev-server/areas/cashBook';
import { PAYMENT_PARTS, type PartSums } from '../../src/collection/paymentParts';
import { openPayment } from '../../src/collection/paymentSession';
import { watchEarlierSend } from '../../src/journal/earlierSend';
import { holdEcriture } from '../../src/journal/marker';
import {
  entryOf,
  findOne,
  MSG_VERIFICATION_IMPOSSIBLE,
  type RecordOutcome,
  recordCashEntry,
  recordDocument,
} from '../../src/journal/record';
import { recordSteps } from '../../src/journal/recordSteps';
import { sendVerified } from '../../src/journal/sendVerified';
import { envoiPrecedentControl } from '../../src/journal/useEnvoiPrecedent';
import { documentPresent } from '../../src/journal/verifierEnregistrement';
import { roundToCent } from '../../src/kit/cents';
import { apiRequest } from '../../src/link/apiRequest';
import { currentUser } from '../../src/link/session';
import type { SettlementSlip } from '../../src/slips/slipRecord';
import {
  caisseOuverteDepuis,
  mouvementCaisseEnregistre,
  mouvementDeDocumentExiste,
  repereMouvementCaisse,
} from '../../src/treasury/earlierEntries';

/** The writing sheets of the pages without their fields: each kind of guarded write once. */
export const forms = { cash, invoice, advance, payment, opening } satisfies Record<string, OpenForm>;
export type FormName = keyof typeof forms;

/** `tellOfEarlier`: what the sheet finds out about an earlier send. `typed`: what stands in the fields. */
type OpenForm = (tell: Tell, tellOfEarlier: Tell, typed: () => Entry) => Form;

export interface Form {
  /**
   * The main button, with this entry in the fields. Tells whether the sheet has nothing left to say; fails with the
   * sentence to show.
   */
  press(entry: Entry): Promise<boolean>;
  /** The button is disabled until it is known what became of an earlier send. */
  isBlocked?(): boolean;
  checkAgain?(): void;
  /** The sheet goes. */
  end(): void;
}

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

/** Each record says who entered it. */
const post = (path: string, idempotencyKey: string, record: object) =>
  apiRequest(path, { method: 'POST', body: { ...record, enteredBy: currentUser()?.username }, idempotencyKey });

const OTHER_ENTRY = 'Ce que vous venez de saisir est une AUTRE opération : elle n’a PAS été envoyée.';
const NOT_RECEIVED = 'Le serveur ne l’a pas reçu : rien n’est enregistré.';

/** What a sheet says of an outcome. Tells whether the entry in its fields is dealt with. */
function say(tell: Tell, number: number, done: RecordOutcome<{ number: number }>): boolean {
  if (done.outcome === 'recorded' || done.outcome === 'sameId') {
    tell(number, done.outcome === 'recorded' ? 'recorded' : 'look');
    return true;
  }
  tell(done.earlier?.number, 'recorded');
  if (done.outcome === 'other') throw new Error(OTHER_ENTRY);
  return false;
}

/** Cash without a document. The server computer makes the record's id: only a count tells whether one more is there. */
function cash(tell: Tell, tellOfEarlier: Tell): Form {
  const marker = { type: 'mouvement', id: 'T2:in' };
  const { type, id } = marker;
  const release = holdEcriture(marker);
  const movement = { treasuryId: 'T2', type: 'in', description: 'Vente comptoir' } as const;
  const { description } = movement;
  const { check, drop } = watchEarlierSend(
    type,
    id,
    findOne((sent) =>
      mouvementCaisseEnregistre('T2', 'in', entryOf<Entry>(sent)!.amount, { description, repere: sent.extra?.repere }),
    ),
    (earlier) => {
      if (earlier?.state !== 'recorded' && earlier?.state !== 'absent') return;
      tellOfEarlier(entryOf<Entry>(earlier.marker)?.number, earlier.state);
    },
  );
  void check();

  return {
    async press({ number, amount }) {
      const done = await recordCashEntry(type, id, {
        entry: { number, amount },
        same: (earlier, entry) => earlier.amount === entry.amount,
        count: () => repereMouvementCaisse('T2', 'in', amount, description),
        find: (entry, { extra }) =>
          mouvementCaisseEnregistre('T2', 'in', entry.amount, { description, repere: extra?.repere }),
        send: (key) => post('/_operations/treasury-movement', key, { ...movement, amount, reference: String(number) }),
        neverReceived: NOT_RECEIVED,
      });
      return say(tell, number, done);
    },
    end() {
      drop();
      release();
    },
  };
}

/** A document. The id of its record is made from the write marker. */
function invoice(tell: Tell, tellOfEarlier: Tell): Form {
  const marker = { type: 'facture-fournisseur', id: 'SUP-1' };
  const { type, id } = marker;
  const release = holdEcriture(marker);
  let isBlocked = false;
  const find = (sent: { id: string }) => documentPresent('supplier_documents', `INV${sent.id}`);
  const check = async (sent: { id: string }) => (await find(sent)) && { message: 'Déjà enregistrée.' };
  const { reverifier, fermer } = envoiPrecedentControl(type, id, check, (previous) => {
    isBlocked = previous?.etat === 'verification' || previous?.etat === 'inconnu';
    if (previous?.etat === 'retrouve') {
      tellOfEarlier(previous.libelle, /même identifiant/.test(previous.message) ? 'look' : 'recorded');
    }
    if (previous?.etat === 'absent') tellOfEarlier(previous.libelle, 'absent');
  });
  void reverifier();

  return {
    isBlocked: () => isBlocked,
    checkAgain: () => void reverifier(),
    async press({ number, amount }) {
      const done = await recordDocument(type, id, {
        entry: { number, libelle: String(number), signature: String(amount) },
        find: (_, sent) => find(sent),
        send: (key, sent) => post('/supplier_documents', key, { id: `INV${sent.id}`, type: 'invoice', amount, number }),
        neverReceived: NOT_RECEIVED,
      });
      return say(tell, number, done);
    },
    end() {
      fermer();
      release();
    },
  };
}

/** A document and the movement that pays it, each a request of its own. What was begun is finished first. */
function advance(tell: Tell): Form {
  const marker = { type: 'avance', id: 'EMP-1' };
  const { type, id } = marker;
  const release = holdEcriture(marker);
  return {
    async press(entered) {
      let begun = entered;
      await recordSteps(type, id, {
        entry: entered,
        async find(sent) {
          const held = [
            await documentPresent('salary_advances', `ADV${sent.id}`),
            await mouvementDeDocumentExiste(`ADV${sent.id}`),
          ];
          return held.includes(null) ? null : ['avance', 'mouvement'].filter((_, index) => held[index]);
        },
        steps(entry) {
          begun = entry;
          const { number, amount } = entry;
          const movement = { treasuryId: 'T2', type: 'out', description: 'Avance', documentNumber: number, amount };
          return [
            {
              name: 'avance',
              send: (key, sent) => post('/salary_advances', key, { id: `ADV${sent.id}`, amount, number }),
            },
            {
              name: 'mouvement',
              keepsKey: true,
              send: (key, sent) =>
                post('/_operations/treasury-movement', key, { ...movement, documentId: `ADV${sent.id}` }),
            },
          ];
        },
      });
      tell(begun.number, 'recorded');
      return begun === entered;
    },
    end: release,
  };
}

/** A cash box is opened: its record shows whether it was. The cents of the fund are the number of the entry. */
function opening(tell: Tell): Form {
  const marker = { type: 'ouverture', id: 'T4' };
  const { type, id } = marker;
  const release = holdEcriture(marker);
  return {
    async press({ number, amount }) {
      const box = await apiRequest<Treasury>('/treasuries/T4').catch(() => {
        throw new Error(MSG_VERIFICATION_IMPOSSIBLE);
      });
      const { openedAt = null, isOpen, balance } = box;
      if (!isOpen) {
        await sendVerified(type, id, {
          content: { amount },
          before: openedAt,
          renewsKey: true,
          isDone: ({ extra }) => caisseOuverteDepuis('T4', extra?.avantLe),
          send: (key) =>
            post('/_operations/treasury-open', key, {
              treasuryId: 'T4',
              initialBalance: roundToCent(balance + amount + number / 100),
            }),
          neverReceived: NOT_RECEIVED,
        });
      }
      tell(number, isOpen ? 'look' : 'recorded');
      return true;
    },
    end: release,
  };
}

/** A customer's payment for both parts of a slip, as its own sheet makes it. */
function payment(tell: Tell, tellOfEarlier: Tell, typed: () => Entry): Form {
  const customer = { clientId: 'C1', clientName: 'Épicerie Voahirana' };
  const slip = { id: 'S04', number: 'BRD-4', documents: [customer] } as unknown as SettlementSlip;
  const session = openPayment(slip, 'paiement', () => {});
  const end = session.start();
  session.subscribe(() => {
    if (session.state().news) tellOfEarlier(typed().number, 'look');
  });
  void session.verifierEnvoiPaiementPrecedent();
  return {
    isBlocked: () => session.state().doubt !== null,
    checkAgain: () => void session.verifierEnvoiPaiementPrecedent(),
    async press({ number, wasPressed }) {
      // Its own amounts tell the user whether a recorded part belongs to this payment. What he has begun he finishes: another
      // part of it may still be on its way.
      const amount = 1000 + number;
      const isOther = Object.values(session.state().recorded).some((earlier) => earlier !== amount);
      if (isOther && !wasPressed) session.startAnew();
      const amounts: PartSums = { product: amount, packaging: amount };
      for (const part of PAYMENT_PARTS) if (session.state().recorded[part]) delete amounts[part];
      const order = { method: 'cash', treasuryId: 'T2', reference: String(number), plan: null, remainder: 0 } as const;
      const isDone = await session.pay({ ...order, amounts });
      tell(number, isDone && !(isOther && wasPressed) ? 'recorded' : 'look');
      return isDone;
    },
    end,
  };
}
