import type { Warehouse } from '../../kit/warehouses';
import type { MobileUser } from '../../link/session';
import { type Order, packagingOf } from '../../orders/orderRecord';
import { lecturesConversion, verifierBlDejaCree } from './alreadyCreated';
import { alreadyCreated, type ConversionResult, msgNoLongerPending } from './confirmDelivery';
import { montantsConversion } from './conversionAmounts';
import type { CeilingsRead } from './conversionCeilings';
import { cleEnvoyee, cleTransformation, oublierCle } from './conversionKey';
import { type ConversionLine, conversionLines, type LineWarehouses } from './conversionLines';
import {
  type CeilingsReader,
  entrepotParDefaut,
  lireEntrepotsConversion,
  lireReferencesBl,
  lireStockLignes,
  type ReferencesRead,
} from './conversionReads';
import { lireDocument } from './conversionRequests';
import type { StockRead } from './conversionStock';
import { msgOrderUnreadable } from './preSendCheck';

export type Opening =
  | {
      etat: 'pret';
      /** As it is now. */
      bc: Order;
      lignes: ConversionLine[];
      /** None when they could not be read: `entrepotsIllisibles` then says why. */
      entrepots: Warehouse[];
      entrepotsIllisibles: string | null;
      entrepotsLignes: LineWarehouses;
      stock: StockRead;
      references: ReferencesRead;
      /** Still under way. */
      lecturePlafonds: Promise<CeilingsRead>;
    }
  | ConversionResult
  /** `horsAttente`: the order is gone, or does not wait any more. */
  | { etat: 'refus'; message: string; horsAttente?: true };

interface OpeningOptions {
  orderId: string;
  /** The order's number as the user saw it. */
  numero?: string;
  compte: MobileUser | null;
  lecteurPlafonds: CeilingsReader;
}

/** Reads an order and all that its delivery depends on: what a list showed may be hours old. Never fails. */
export async function ouvrirTransformation(options: OpeningOptions): Promise<Opening> {
  const { orderId, numero, compte, lecteurPlafonds } = options;
  const order = numero || orderId;
  const key = cleTransformation(orderId);
  const read = await lireDocument<Order>('orders', orderId);
  if (read.status === 'error') return { etat: 'refus', message: msgOrderUnreadable(order, read.error) };
  if (read.status === 'notFound' || read.doc.deletedAt) {
    const message = `Bon de commande ${order} introuvable (supprimé ?) : rien n’a été fait.`;
    return { etat: 'refus', message, horsAttente: true };
  }
  const bc = read.doc;
  if (bc.status !== 'pending') {
    const reads = { ...lecturesConversion, lireBc: async () => read };
    const finding = cleEnvoyee(orderId) ? await verifierBlDejaCree(reads, orderId, key) : undefined;
    if (finding && 'id' in finding) oublierCle(orderId);
    if (finding?.etat === 'cree') return alreadyCreated(finding);
    return { etat: 'refus', message: msgNoLongerPending(order), horsAttente: true };
  }

  const lignes = conversionLines(bc);
  const amounts = montantsConversion(lignes, bc.deliveryFee, packagingOf(bc));
  const lecturePlafonds = lecteurPlafonds.lire(String(bc.clientId ?? ''), amounts);
  const [warehouses, stock, references] = await Promise.all([
    lireEntrepotsConversion(compte),
    lireStockLignes(lignes),
    lireReferencesBl(bc, lignes),
  ]);
  const entrepots = warehouses.ok ? warehouses.entrepots : [];
  const source = entrepotParDefaut(entrepots);
  return {
    etat: 'pret',
    bc,
    lignes,
    entrepots,
    stock,
    references,
    lecturePlafonds,
    entrepotsIllisibles: warehouses.ok ? null : warehouses.cause,
    entrepotsLignes: source ? Object.fromEntries(lignes.map(({ id }) => [id, String(source.id)])) : {},
  };
}
