import type { MarqueEcriture } from '../../journal/marker';
import { recordDocument } from '../../journal/record';
import { texteAutreSaisie, texteMemeIdentifiant } from '../../journal/sentences';
import type { DocumentMessage } from '../../journal/useDocumentSend';
import type { Press } from '../../journal/useGuardedSend';
import { type ConstatVerification, documentPresent, verifierDocument } from '../../journal/verifierEnregistrement';
import { creditNoteId, type EntryContent, invoiceId } from './documentEntry';

/** An invoice or a credit note enters a settlement once, whatever becomes of its answer. */

interface DocumentKind {
  /** Of the write marker. */
  type: string;
  idOf: (marker: Pick<MarqueEcriture, 'id'>) => string;
  found: string;
  /** Found when the user has just pressed again. */
  same: string;
  neverReceived: string;
  /** As subjects of a sentence. */
  subject: string;
  earlier: string;
  /** The end of the participle that goes with the earlier one. */
  ending: string;
}

export const INVOICE: DocumentKind = {
  type: 'facture-fournisseur',
  idOf: invoiceId,
  found: 'Cette facture était déjà enregistrée : l’envoi précédent avait abouti, seule la réponse s’était perdue.',
  same: 'Cette facture était déjà enregistrée : l’envoi précédent avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté.',
  neverReceived:
    'Le serveur n’a pas reçu cette facture : rien n’est enregistré. Vous pouvez réessayer — elle ne sera jamais enregistrée deux fois.',
  subject: 'Une facture',
  earlier: 'La facture précédente',
  ending: 'e',
};

export const CREDIT_NOTE: DocumentKind = {
  type: 'avoir-fournisseur',
  idOf: creditNoteId,
  found: 'Cet avoir était déjà enregistré : l’envoi précédent avait abouti, seule la réponse s’était perdue.',
  same: 'Cet avoir était déjà enregistré : l’envoi précédent avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté.',
  neverReceived:
    'Le serveur n’a pas reçu cet avoir : rien n’est enregistré. Vous pouvez réessayer — il ne sera jamais enregistré deux fois.',
  subject: 'Un avoir',
  earlier: 'L’avoir précédent',
  ending: '',
};

/** What became of an earlier send, for the sheet that opens. */
export const checkEarlierDocument =
  ({ idOf, found }: DocumentKind) =>
  (marker: MarqueEcriture): Promise<ConstatVerification> =>
    verifierDocument('supplier_documents', idOf(marker), found);

/** Gives nothing for a document that was recorded as entered. Fails with the sentence to show. */
export async function recordSupplierDocument(
  press: Press,
  { type, idOf, same, neverReceived, subject, earlier, ending }: DocumentKind,
  markerId: string,
  entry: EntryContent,
  send: (key: string, marker: MarqueEcriture) => Promise<unknown>,
): Promise<DocumentMessage | undefined> {
  const done = await recordDocument(press, type, markerId, {
    entry,
    find: (_, marker) => documentPresent('supplier_documents', idOf(marker)),
    send,
    neverReceived,
  });
  switch (done.outcome) {
    case 'recorded':
      return undefined;
    case 'sameId':
      return { text: texteMemeIdentifiant(subject), attention: true };
    case 'same':
      return { text: same, attention: false };
    case 'other':
      return { text: texteAutreSaisie(earlier, done.earlier?.libelle ?? '', done.sentAt, ending), attention: true };
  }
}
