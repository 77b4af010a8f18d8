import { apiRequest } from '../../src/link/apiRequest';
import {
  AGE_MAX_ENVOI_SIMPLE,
  erreurPeutEtreEnregistree,
  estInchangee,
  lireEcriture,
  type MarqueEcriture,
  noterContenu,
  noterExtra,
  oublierEcriture,
  tenirEcriture,
  verifierMarque,
} from '../../src/link/ecriture';
import { apresEchecEtapes, envoyerEtapes, repriseEnAttente } from '../../src/link/envoyerEtapes';
import { envoyerUneFois, verifierEnvoiPrecedentSigne } from '../../src/link/envoyerUneFois';
import type { ErreurApi } from '../../src/link/erreurs';
import { currentUser } from '../../src/link/session';
import { poigneeEcriture } from '../../src/link/useEcriture';
import { controlerEnvoiPrecedent } from '../../src/link/useEnvoiPrecedent';
import {
  documentPresent,
  mouvementCaisseEnregistre,
  mouvementDeDocumentExiste,
  repereMouvementCaisse,
} from '../../src/link/verifierEnregistrement';
import { PAYMENT_PARTS, type PartSums } from '../../src/slips/paymentForm';
import { openPayment } from '../../src/slips/paymentSession';
import type { SettlementSlip } from '../../src/slips/slipRecord';

/**
 * The writing sheets of the pages without their fields: each kind of guarded write once, in the order in which the pages
 * call the write journal.
 */
export const forms = { cash, invoice, advance, payment } satisfies Record<string, OpenForm>;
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
}

/** What a sheet lets its user conclude about an entry. "look": he has to look at what is recorded. */
export type News = 'recorded' | 'absent' | 'doubt' | 'look';
export type Tell = (entry: unknown, news: News) => void;

/** Each record says who entered it. */
const post = (path: string, idempotencyKey: string, record: object) =>
  apiRequest(path, { method: 'POST', body: { ...record, enteredBy: currentUser()?.username }, idempotencyKey });

const OTHER_ENTRY = 'Ce que vous venez de saisir est une AUTRE opération : elle n’a PAS été envoyée.';
const NOT_RECEIVED = 'Le serveur ne l’a pas reçu : rien n’est enregistré.';

interface CashEntry {
  amount: number;
  reference: string;
}

/** Cash without a document. The server computer makes the record's id: only a count tells whether one more is there. */
function cash(tell: Tell, tellOfEarlier: Tell): Form {
  const marker = { type: 'mouvement', id: 'T2:in' };
  const { type, id } = marker;
  const release = tenirEcriture(marker);
  const write = poigneeEcriture(marker);
  const movement = { treasuryId: 'T2', type: 'in', description: 'Vente comptoir' } as const;
  const find = ({ amount }: CashEntry, { extra }: MarqueEcriture) =>
    mouvementCaisseEnregistre('T2', 'in', amount, { description: movement.description, repere: extra?.repere });
  /** Null: nobody can tell. */
  const findSent = async () => {
    const sent = lireEcriture(type, id);
    const content = sent?.envoye && (sent.extra?.contenu as CashEntry | undefined);
    if (!content) return null;
    const isRecorded = await verifierMarque(type, id, sent, () => find(content, sent));
    return isRecorded === null ? null : { sent, content, isRecorded };
  };

  let isOpen = true;
  void findSent().then((found) => {
    if (!isOpen || !found) return;
    if (estInchangee(type, id, found.sent)) oublierEcriture(type, id);
    tellOfEarlier(found.content.reference, found.isRecorded ? 'recorded' : 'absent');
  });

  return {
    async press({ number, amount }) {
      const contenu: CashEntry = { amount, reference: String(number) };
      const outcome = await envoyerUneFois(type, id, {
        contenu,
        identique: (previous, current) => previous.amount === current.amount,
        repere: () => repereMouvementCaisse('T2', 'in', amount, movement.description),
        verifier: find,
        envoyer: (key) => post('/_operations/treasury-movement', key, { ...movement, ...contenu }),
      }).catch(async (error) => {
        if (!erreurPeutEtreEnregistree(error)) {
          write.refus();
          throw error;
        }
        const found = await findSent();
        if (!found) throw error;
        if (!found.isRecorded) throw new Error(NOT_RECEIVED);
        write.reussi();
        return { issue: 'deja-ecrite', contenu: found.content } as const;
      });
      if (outcome.issue === 'impossible') throw new Error(outcome.message);
      tell(outcome.issue === 'envoye' ? number : outcome.contenu?.reference, 'recorded');
      if (outcome.issue === 'precedente-ecrite') throw new Error(OTHER_ENTRY);
      return outcome.issue === 'envoye';
    },
    end() {
      isOpen = false;
      release();
    },
  };
}

/** A document. The id of its record is made from the write marker. */
function invoice(tell: Tell, tellOfEarlier: Tell): Form {
  const marker = { type: 'facture-fournisseur', id: 'SUP-1' };
  const { type, id } = marker;
  const release = tenirEcriture(marker);
  const write = poigneeEcriture(marker);
  const recordId = (sent: MarqueEcriture) => `INV${sent.id}`;
  const find = (sent: MarqueEcriture) => documentPresent('supplier_documents', recordId(sent));

  let isBlocked = false;
  const verifier = async (sent: MarqueEcriture) => (await find(sent)) && { message: 'Déjà enregistrée.' };
  const { reverifier, fermer } = controlerEnvoiPrecedent(type, id, verifier, (previous) => {
    isBlocked = previous?.etat === 'verification' || previous?.etat === 'inconnu';
    if (previous?.etat === 'retrouve') tellOfEarlier(previous.libelle, 'recorded');
    if (previous?.etat === 'absent') tellOfEarlier(previous.libelle, 'absent');
  });
  void reverifier();

  return {
    isBlocked: () => isBlocked,
    checkAgain: () => void reverifier(),
    async press({ number, amount }) {
      const contenu = { libelle: String(number), signature: String(amount) };
      const previous = await verifierEnvoiPrecedentSigne(type, id, { courant: contenu, verifier: find });
      if (previous.suite === 'impossible') throw new Error(previous.message);
      if (previous.suite === 'deja-ecrite' || previous.precedenteEcrite) {
        tell(previous.contenu?.libelle, 'recorded');
        if (previous.suite === 'deja-ecrite') return false;
        throw new Error(OTHER_ENTRY);
      }

      const sent = write.envoi(undefined, AGE_MAX_ENVOI_SIMPLE);
      noterContenu(type, id, contenu);
      const record = { id: recordId(sent), type: 'invoice', amount, number };
      let news: News = 'recorded';
      try {
        await write.suivre(() => post('/supplier_documents', sent.cle, record));
      } catch (error) {
        if (!erreurPeutEtreEnregistree(error)) {
          write.refus(sent);
          throw error;
        }
        const isRecorded = await verifierMarque(type, id, write.etat(sent), find);
        if (isRecorded === null) throw error;
        if (!isRecorded) {
          write.nouvelleCle(sent);
          throw new Error(NOT_RECEIVED);
        }
        // A record with this id was there before: it may hold an earlier entry.
        if ((error as ErreurApi).dejaEnregistre) news = 'look';
      }
      write.reussi(sent);
      tell(number, news);
      return true;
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
  const release = tenirEcriture(marker);
  const write = poigneeEcriture(marker);
  return {
    async press(entered) {
      const begun = repriseEnAttente(type, id)?.extra?.requetes as Entry | undefined;
      const entry = begun ?? entered;
      const { number, amount } = entry;
      const documentId = `ADV${write.id()}`;
      const movement = { treasuryId: 'T2', type: 'out', description: 'Avance', documentId, documentNumber: number };
      noterExtra(type, id, 'requetes', entry);
      try {
        await envoyerEtapes(type, id, [
          {
            nom: 'avance',
            executer: (key) => post('/salary_advances', key, { id: documentId, amount, number }),
            verifier: () => documentPresent('salary_advances', documentId),
          },
          {
            nom: 'mouvement',
            executer: (key) => post('/_operations/treasury-movement', key, { ...movement, amount }),
            verifier: () => mouvementDeDocumentExiste(documentId),
          },
        ]);
      } catch (error) {
        apresEchecEtapes(type, id, error);
        throw error;
      }
      tell(number, 'recorded');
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
    async press({ number }) {
      // Its own amounts tell the user whether a recorded part belongs to this payment.
      const amount = 1000 + number;
      if (Object.values(session.state().recorded).some((earlier) => earlier !== amount)) session.startAnew();
      const amounts: PartSums = { product: amount, packaging: amount };
      for (const part of PAYMENT_PARTS) if (session.state().recorded[part]) delete amounts[part];
      const order = { method: 'cash', treasuryId: 'T2', reference: String(number), plan: null, remainder: 0 } as const;
      const isDone = await session.pay({ ...order, amounts });
      tell(number, isDone ? 'recorded' : 'look');
      return isDone;
    },
    end,
  };
}
