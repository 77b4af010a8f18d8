import { toNumber } from '../../kit/cents';
import type { ErreurApi } from '../../link/errors';
import { type DocumentLine, type Order, packagingOf } from '../../orders/orderRecord';
import type { DeliveryNote } from '../deliveryRecord';
import { CONVERT, empreinteLignes, lecturesConversion, textOrNull } from './alreadyCreated';
import { MSG_NO_ARTICLE, MSG_NO_WAREHOUSE, MSG_OFFLINE } from './confirmState';
import { fusionnerPlafondsServeur } from './conversionCeilings';
import { classerErreurConversion } from './conversionFailures';
import type { ConversionLine, LineWarehouses } from './conversionLines';
import { type CeilingsReader, lireStockLignes } from './conversionReads';
import { avecDelai, lireDocument, MSG_ANSWER_LOST, texteErreur } from './conversionRequests';
import {
  controlesAvantEnvoi,
  type FreshReads,
  formatMontantBl,
  MSG_STOCK_READ_AGAIN,
  type PreSendCheck,
  packagingName,
  type ShownAmounts,
} from './preSendCheck';
import { type ConversionAnswer, envoyerAvecCle } from './sendWithKey';

/** What the opener of the sheet is told of a delivery note, in words. */
export interface ConversionResult {
  /** "dejaCree": an earlier send of this phone had made it. */
  etat: 'cree' | 'dejaCree';
  id: string | null;
  numero: string | null;
  avis: string;
  detail: string;
  /** The deposit lines that the server computer has added. */
  emballagesAjoutes: string | null;
  /** The note has the quantities of an earlier send. */
  modifie: string | null;
}

export type ConversionOutcome =
  | ConversionResult
  | { etat: 'autre' | 'incertain'; message: string }
  /** `horsAttente`: the order does not wait any more. */
  | ({ etat: 'refus'; message: string; reessayer: boolean; horsAttente?: boolean } & FreshReads);

/** One press of "Confirmer la livraison". */
export interface ConfirmPress {
  bc: Order;
  lignes: readonly ConversionLine[];
  /** Of these lines only. */
  entrepotsLignes: LineWarehouses;
  /** Nothing while deposits or fee could not be worked out: `raisonAffichage` then says why. */
  affiche?: ShownAmounts;
  raisonAffichage?: string;
  lecteurPlafonds: CeilingsReader;
  enLigne: boolean;
  nomEntrepot(id: string): string;
}

/** Never fails on a request. */
export async function confirmerLivraison(press: ConfirmPress): Promise<ConversionOutcome> {
  const { bc, lignes, entrepotsLignes, affiche } = press;
  const orderId = String(bc.id ?? '');
  const order = bc.number || orderId;
  const refuse = (message: string, reessayer = false) => ({ etat: 'refus', message, reessayer }) as const;
  if (!press.enLigne) return refuse(MSG_OFFLINE);
  if (!orderId || lignes.length === 0) return refuse(MSG_NO_ARTICLE);
  if (lignes.some(({ id }) => !entrepotsLignes[id])) return refuse(MSG_NO_WAREHOUSE);
  const notShown = refuse(press.raisonAffichage || MSG_FAILED, true);

  let check: PreSendCheck | undefined;
  const controles = async () => {
    if (!affiche) return notShown.message;
    check = await controlesAvantEnvoi({ ...press, affiche });
    return check.refus;
  };

  const sent = await envoyerAvecCle(orderId, {
    lectures: lecturesConversion,
    empreinte: empreinteLignes(lignes, entrepotsLignes),
    controles,
    convertir(idempotencyKey) {
      const { lignes: goods, consigne, frais } = check!.envoi!;
      const lines = [...goods, ...consigne];
      const body = { orderId, lines, lineWarehouseMap: entrepotsLignes, deliveryFee: frais, idempotencyKey };
      return avecDelai<ConversionAnswer | null>(CONVERT, { method: 'POST', body }, true);
    },
  });
  switch (sent.etat) {
    case 'cree':
      return created(order, sent.reponse, check!.envoi!);
    case 'dejaCree':
      return { ...alreadyCreated(sent), modifie: sent.modifie ? MSG_OTHER_LINES : null };
    case 'autre':
      return { etat: 'autre', message: msgNoLongerPending(order) };
    case 'incertain':
      return affiche ? { etat: 'incertain', message: msgUncertain(sent.erreur) } : notShown;
    case 'refus':
      return affiche ? refused(sent.erreur, check, lignes) : notShown;
  }
}

async function refused(
  failure: unknown,
  check: PreSendCheck | undefined,
  lines: readonly ConversionLine[],
): Promise<ConversionOutcome> {
  const { type, message, relireStock, reessayer = false } = classerErreurConversion(failure);
  const { code, plafonds } = failure as Partial<ErreurApi>;
  const outcome = {
    ...({ etat: 'refus', message: message || MSG_FAILED, ...check?.relu } as const),
    reessayer: reessayer || check?.reessayer === true,
    ...(code === 'COMMANDE_DEJA_TRANSFORMEE' && { horsAttente: true }),
  };
  if (type === 'plafond') return { ...outcome, plafonds: fusionnerPlafondsServeur(check?.relu.plafonds, plafonds) };
  if (!relireStock) return outcome;
  const stock = await lireStockLignes(lines);
  return {
    ...outcome,
    stock,
    message: stock.etat === 'lu' ? `${outcome.message}\n${MSG_STOCK_READ_AGAIN}` : outcome.message,
  };
}

// ---------- The outcomes in words ----------

const MSG_FAILED = 'Erreur lors de la conversion';

const MSG_OTHER_LINES =
  'Ce BL porte les quantités d’un envoi précédent de cette validation : les modifications faites depuis (quantités, entrepôts) ne sont pas appliquées. Vérifiez-le dans l’onglet « Bons de livraison ».';

export const msgNoLongerPending = (order: string): string =>
  `Le bon de commande ${order} n’est plus en attente (déjà transformé sur un autre poste ?) : rien n’a été fait.`;

function msgUncertain(failure: unknown): string {
  const { peutEtreEnregistre } = failure as Partial<ErreurApi>;
  const reason = peutEtreEnregistre ? MSG_ANSWER_LOST : texteErreur(failure);
  return `Le serveur n'a pas confirmé la transformation (${reason}). Le BL a peut-être été créé : appuyez de nouveau sur « Confirmer la livraison » — le même identifiant de validation est renvoyé, un seul BL sera créé.`;
}

export const alreadyCreated = ({ id, numero }: Pick<ConversionResult, 'id' | 'numero'>): ConversionResult => ({
  etat: 'dejaCree',
  id,
  numero,
  avis: numero ? `BL déjà créé : ${numero}` : 'BL déjà créé pour ce bon de commande',
  detail:
    "Ce bon de commande est déjà livré : aucun second BL n'a été créé et le stock n'a pas été sorti une seconde fois.",
  emballagesAjoutes: null,
  modifie: null,
});

async function created(
  order: string,
  answer: ConversionAnswer | null,
  { lignes, consigne }: NonNullable<PreSendCheck['envoi']>,
): Promise<ConversionResult> {
  const id = textOrNull(answer?.deliveryNoteId);
  const numero = textOrNull(answer?.deliveryNoteNumber)?.trim() || null;
  const count = Math.max(0, Math.floor(toNumber(answer?.packagingInjectedCount)));
  return {
    etat: 'cree',
    id,
    numero,
    avis: numero ? `${numero} créé` : 'BL créé',
    detail: `Le bon de commande ${order} est livré : le stock a été sorti.`,
    emballagesAjoutes: count > 0 ? msgAdded(count, numero ?? '', await addedLines(id, [...lignes, ...consigne])) : null,
    modifie: null,
  };
}

/** The deposits on a new note that were not sent. None when they cannot be read. */
async function addedLines(noteId: string | null, sent: readonly DocumentLine[]): Promise<DocumentLine[]> {
  const read = noteId === null ? undefined : await lireDocument<DeliveryNote>('delivery_notes', noteId);
  if (read?.status !== 'found') return [];
  return packagingOf(read.doc).filter(({ bottleId, crateId }) =>
    bottleId
      ? !sent.some((line) => line.bottleId === bottleId)
      : crateId && !sent.some((line) => line.crateId === crateId),
  );
}

function msgAdded(count: number, note: string, lines: readonly DocumentLine[]): string {
  if (lines.length === 0) {
    return `Le serveur a ajouté ${count} ligne(s) d'emballage manquante(s) au BL ${note} (détail illisible : ouvrez le BL). Elles sont enregistrées sur le BL (consigne ; sortie de stock pour les casiers) : vérifiez-le avant de le facturer.`;
  }
  const detail = lines.map(describe).join(' ; ');
  return `Le serveur a ajouté ${count} ligne(s) d'emballage manquante(s) au BL ${note} : ${detail}. Elles sont enregistrées sur le BL (consigne ; sortie de stock pour les casiers) : vérifiez-le avant de le facturer.`;
}

function describe(line: DocumentLine): string {
  const [quantity, price, total] = [line.quantity, line.unitPrice, line.totalPrice].map(toNumber) as [
    number,
    number,
    number,
  ];
  const name = packagingName(line);
  return line.bottleId || line.bottle
    ? `${name} (bouteille) ${quantity} × ${formatMontantBl(price)} = ${formatMontantBl(total)}`
    : `${name} (casier) ${quantity} × ${formatMontantBl(price)} = ${formatMontantBl(total)}`;
}
