import { lireEcriture, type MarqueEcriture, owesAnswer } from '../../journal/marker';
import { recordDocument } from '../../journal/record';
import { texteAutreSaisie, texteMemeIdentifiant } from '../../journal/sentences';
import type { DocumentMessage } from '../../journal/useDocumentSend';
import type { Press } from '../../journal/useGuardedSend';
import { roundToCent, toNumber } from '../../kit/cents';
import { apiRequest } from '../../link/apiRequest';
import {
  type DocumentPlace,
  documentDansBordereau,
  inMergedSlip,
  texteDejaEnregistre,
} from '../../slips/documentsOnSlip';
import type { SettlementSlip, SlipDocument, SlipLine } from '../../slips/slipRecord';

/** The credit note by which a customer's return stands on his slip: recorded at the most once. */

/** Each is the kind of a marker. */
export type ReturnKind = 'retour-marchandise' | 'retour-emballages';

const KINDS = {
  'retour-marchandise': { idEnd: '_prod', creditNoteType: 'product', subject: 'Un retour de marchandise' },
  'retour-emballages': { idEnd: '_pkg', creditNoteType: 'packaging', subject: 'Un retour d’emballages' },
} as const satisfies Record<ReturnKind, object>;

/** Whether nobody knows yet if something was given back: only the slip itself tells what is due then. */
export const isReturnInDoubt = (slipId: string, kinds = Object.keys(KINDS) as ReturnKind[]): boolean =>
  kinds.some((kind) => {
    const marker = lireEcriture(kind, slipId);
    return marker !== null && owesAnswer(marker);
  });

export const creditNoteId = (kind: ReturnKind, { id }: Pick<MarqueEcriture, 'id'>): string =>
  `CN_${id}${KINDS[kind].idEnd}`;

/** How the documents of a sheet's last press are called in its messages. */
export const THIS_RETURN = 'Ce retour';

export interface ReturnEntry {
  /** In words, for later messages. */
  libelle: string;
  /** The same for the same return. */
  signature: string;
  lines: readonly SlipLine[];
  /** Where most of it goes. */
  warehouseId: string | undefined;
}

/** Gives nothing for a return that was recorded as entered. Fails with the sentence to show. */
export async function returnWrite(
  press: Press,
  kind: ReturnKind,
  slip: SettlementSlip,
  { libelle, signature, lines, warehouseId }: ReturnEntry,
): Promise<DocumentMessage | undefined> {
  const { subject } = KINDS[kind];
  let place: DocumentPlace | false | null = null;
  let answer: { alreadyPresent?: unknown; number?: unknown } | null = null;

  const recorded = await recordDocument(press, kind, slip.id, {
    entry: { libelle, signature },
    async find(_, marker) {
      place = await documentDansBordereau(slip.id, creditNoteId(kind, marker));
      return place && true;
    },
    async send(key, marker) {
      const creditNote = creditNoteOf(kind, slip, marker, lines, warehouseId);
      const body = { slipId: slip.id, creditNote, warehouseId };
      answer = await apiRequest('/_operations/settlement-add-credit-note', {
        method: 'POST',
        body,
        idempotencyKey: key,
      });
    },
    neverReceived:
      'Le serveur n’a pas reçu ce retour : rien n’est enregistré. Vous pouvez réessayer — il ne sera jamais enregistré deux fois.',
  });

  const found = place as DocumentPlace | false | null;
  const { alreadyPresent, number } = (answer ?? {}) as { alreadyPresent?: unknown; number?: unknown };
  switch (recorded.outcome) {
    case 'recorded':
      if (alreadyPresent === true) {
        return { text: texteMemeIdentifiant(subject, number ? String(number) : undefined), attention: true };
      }
      return found ? { text: texteDejaEnregistre(THIS_RETURN, found), attention: false } : undefined;
    case 'sameId':
      return { text: texteMemeIdentifiant(subject), attention: true };
    case 'same':
      return { text: texteDejaEnregistre(THIS_RETURN, found || { numero: '', fusionne: false }), attention: false };
    case 'other': {
      const earlier = recorded.earlier?.libelle ?? '';
      const where = found ? inMergedSlip(found) : '';
      return { text: texteAutreSaisie('Le retour précédent', earlier, recorded.sentAt, where), attention: true };
    }
  }
}

function creditNoteOf(
  kind: ReturnKind,
  slip: SettlementSlip,
  marker: MarqueEcriture,
  entered: readonly SlipLine[],
  warehouseId: string | undefined,
): SlipDocument {
  const [document] = slip.documents;
  if (!document) throw new Error('Aucun document trouvé sur le bordereau');
  if (entered.length === 0) throw new Error('Aucune quantité saisie');
  const lines = entered.map((line, index): SlipLine => ({ id: `L${marker.id}${index}`, ...line }));
  return {
    id: creditNoteId(kind, marker),
    type: 'creditNote',
    creditNoteType: KINDS[kind].creditNoteType,
    number: `CN${String(Date.parse(marker.date)).slice(-6)}`,
    date: marker.date,
    clientId: document.clientId,
    clientName: document.clientName,
    amount: roundToCent(lines.reduce((sum, { totalPrice }) => sum + toNumber(totalPrice), 0)),
    lines,
    warehouseId,
    isUsedInSettlementSlip: 1,
    settlementSlipId: slip.id,
  };
}

/** One line of a credit note; `unitPrice` is before tax. */
export const returnedLine = (quantity: number, unitPrice: number, line: SlipLine): SlipLine => ({
  vatRate: 0,
  ...line,
  quantity,
  unitPrice,
  totalPrice: quantity * unitPrice,
  discount: 0,
  currency: 'MGA',
});
