import type { ErreurApi } from '../../link/errors';
import { mayStillArrive } from '../../link/markerStorage';
import { empreinteBl, type Finding, type LecturesConversion, textOrNull, verifierBlDejaCree } from './alreadyCreated';
import { cleEnvoyee, cleTransformation, lastSendAt, noteSend, oublierCle, sentKey } from './conversionKey';

/** What the server computer answers to a send. */
export interface ConversionAnswer {
  deliveryNoteId?: unknown;
  deliveryNoteNumber?: unknown;
  /** How many deposit lines it has added. */
  packagingInjectedCount?: unknown;
  /** The key had made the note before, whatever the lines say now. */
  dejaCree?: unknown;
}

interface Sending {
  convertir(key: string): Promise<ConversionAnswer | null>;
  lectures: LecturesConversion;
  /** The fingerprint of what is sent. */
  empreinte: string;
  /** Runs just before the send: the reason not to send, or nothing. */
  controles(): Promise<string | undefined>;
}

export type SendResult =
  | { etat: 'cree'; reponse: ConversionAnswer | null }
  /** `modifie`: the note has other lines than this send. */
  | { etat: 'dejaCree'; id: string | null; numero: string | null; modifie?: true }
  /** Converted by somebody else. */
  | { etat: 'autre' }
  /** The key stays: the next press asks first. */
  | { etat: 'incertain'; erreur: unknown }
  | { etat: 'refus'; erreur: unknown };

/** The check has refused the send: nothing left. */
class NotSent extends Error {}

/**
 * Turns an order into one delivery note at most, however often it is pressed. Never fails. What may have left before is asked
 * about before anything leaves again.
 */
export async function envoyerAvecCle(orderId: string, sending: Sending): Promise<SendResult> {
  const { convertir, lectures, empreinte, controles } = sending;
  const key = cleTransformation(orderId);

  const askServer = async (): Promise<Finding> => {
    const mayStillLand = mayStillArrive(lastSendAt(orderId));
    const finding = await verifierBlDejaCree(lectures, orderId, key);
    return mayStillLand && finding.etat === 'pasCree' ? { etat: 'inconnu' } : finding;
  };

  /** The end of this press, when the order turns out to be delivered. */
  const settledBy = (finding: Finding): SendResult | undefined => {
    if (!('id' in finding)) return undefined;
    const { etat, id, numero, lignes = sentKey(orderId)?.dernierEnvoi } = finding;
    oublierCle(orderId);
    if (etat === 'autre') return { etat };
    return { etat: 'dejaCree', id, numero, ...(lignes && lignes !== empreinte ? { modifie: true } : {}) };
  };

  const isResend = cleEnvoyee(orderId);
  const earlier = isResend ? settledBy(await askServer()) : undefined;
  if (earlier) return earlier;

  try {
    const refusal = await controles();
    if (refusal) throw new NotSent(refusal);
    noteSend(orderId, key);
    const reponse = await convertir(key);
    if (reponse?.dejaCree !== true) {
      oublierCle(orderId);
      return { etat: 'cree', reponse };
    }
    const id = textOrNull(reponse.deliveryNoteId);
    const notes = id === null ? [] : await lectures.lireBls(orderId).catch(() => []);
    const numero = textOrNull(reponse.deliveryNoteNumber);
    return settledBy({ etat: 'cree', id, numero, lignes: empreinteBl(notes, id) })!;
  } catch (erreur) {
    const hasLeft = mayHaveLeft(erreur);
    if (hasLeft) noteSend(orderId, key, empreinte);
    const isUncertain = estEchecIncertain(erreur);
    if (isUncertain || (isResend && !hasLeft)) {
      const finding = await askServer();
      const settled = settledBy(finding);
      if (settled) return settled;
      if (isUncertain || finding.etat === 'inconnu') return { etat: 'incertain', erreur };
    }
    oublierCle(orderId);
    return { etat: 'refus', erreur };
  }
}

/** Whether the send may have made a note: only a clear refusal says that it has not. */
function estEchecIncertain(erreur: unknown): boolean {
  const { status = 500, peutEtreEnregistre, dejaEnregistre } = erreur as Partial<ErreurApi>;
  return mayHaveLeft(erreur) && (peutEtreEnregistre || dejaEnregistre || status < 400 || status > 499);
}

/** A write that never left has the status 0, and no doubt about it. */
const mayHaveLeft = (erreur: unknown): boolean => {
  const { status, peutEtreEnregistre } = erreur as Partial<ErreurApi>;
  return !(erreur instanceof NotSent) && (status !== 0 || peutEtreEnregistre === true);
};
