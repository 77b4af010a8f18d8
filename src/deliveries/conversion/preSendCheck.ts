import { sameJson } from '../../journal/marker';
import { formatNombre, roundTo } from '../../kit/formats';
import type { DocumentLine, Order } from '../../orders/orderRecord';
import { msgCeilingsUnreadable, msgReferencesUnreadable, msgStockUnreadable, withNames } from './confirmState';
import { avecProduits, fraisBl, lignesConsigneBl, montantsConversion } from './conversionAmounts';
import { analyserPlafonds, type CeilingsRead } from './conversionCeilings';
import { type ConversionLine, type LineWarehouses, totalOf } from './conversionLines';
import { type CeilingsReader, lireReferencesBl, lireStockLignes, type ReferencesRead } from './conversionReads';
import { lireDocument } from './conversionRequests';
import { controleStockLignes, type StockRead } from './conversionStock';

/** What the user saw when he pressed. */
interface Press {
  bc: Order;
  lignes: readonly ConversionLine[];
  entrepotsLignes: LineWarehouses;
  affiche: ShownAmounts;
  lecteurPlafonds: CeilingsReader;
  nomEntrepot(id: string): string;
}

export interface ShownAmounts {
  consigne: readonly DocumentLine[];
  frais: number;
}

/** The reads that a check was made with: the sheet shows them in place of its own. */
export interface FreshReads {
  stock?: StockRead;
  plafonds?: CeilingsRead;
  references?: ReferencesRead;
}

export interface PreSendCheck {
  relu: FreshReads;
  /** Why the delivery cannot be sent. `reessayer`: something could not be read. */
  refus?: string;
  reessayer: boolean;
  /** Else, what is to be sent. */
  envoi?: { lignes: readonly ConversionLine[]; consigne: readonly DocumentLine[]; frais: number };
}

/** Reads all again that the delivery depends on: it must land with the deposits and the fee that its user saw. */
export async function controlesAvantEnvoi(press: Press): Promise<PreSendCheck> {
  const { bc, lignes, entrepotsLignes, affiche, nomEntrepot } = press;
  const shown = montantsConversion(lignes, affiche.frais, affiche.consigne);
  const [order, stock, references, plafonds] = await Promise.all([
    lireDocument<Order>('orders', String(bc.id)),
    lireStockLignes(lignes),
    lireReferencesBl(bc, lignes),
    press.lecteurPlafonds.lire(String(bc.clientId ?? ''), shown),
  ]);
  const relu = { stock, references, plafonds };
  const refuse = (refus: string, reessayer = false): PreSendCheck => ({ relu, refus, reessayer });

  // The office may have corrected the order while the phone had no link, and its lock lapsed.
  if (order.status === 'error') return refuse(msgOrderUnreadable(bc.number || String(bc.id), order.error), true);
  if (order.status === 'found' && !sameJson(order.doc.lines, bc.lines)) return refuse(MSG_ORDER_CHANGED);

  if (stock.etat === 'illisible') return refuse(notPassed(msgStockUnreadable(stock)), true);
  const { ok, manques } = controleStockLignes(withNames(lignes, references), entrepotsLignes, stock);
  if (!ok && manques.length === 0) return refuse(notPassed('Stock insuffisant'));
  if (!ok) {
    const shortages = manques.map(
      ({ nom, entrepotId, besoin, dispo }) =>
        `Stock insuffisant — ${nom || '—'} depuis ${nomEntrepot(entrepotId)} : ${besoin} demandé(s) au total, ${dispo} disponible(s).`,
    );
    return refuse(notPassed([...shortages, MSG_STOCK_READ_AGAIN].join('\n')));
  }

  if (references.etat === 'illisible') return refuse(msgReferencesUnreadable(references), true);
  const { refs } = references;
  const goods = avecProduits(lignes, refs.produits);
  const consigne = lignesConsigneBl(goods, refs, bc.currency || 'MGA');
  const [deposit, shownDeposit] = [totalOf(consigne), totalOf(affiche.consigne)];
  if (roundTo(deposit) !== roundTo(shownDeposit)) {
    const detail = consigne.map(describe).join(' ; ') || 'aucun emballage consigné';
    return refuse(
      `La consigne a changé depuis l'affichage (${formatMontantBl(deposit)} au lieu de ${formatMontantBl(shownDeposit)} : prix d'une bouteille ou d'un casier modifié entre-temps, ou lecture incomplète à l'affichage — consigne recalculée : ${detail}) : rien n'a été fait. Rouvrez « Transformer en BL » pour vérifier la consigne, puis confirmez à nouveau.`,
    );
  }
  const frais = fraisBl(goods, refs);
  if (roundTo(frais) !== roundTo(affiche.frais)) {
    return refuse(
      `Les frais de livraison ont changé depuis l'affichage (${formatMontantBl(frais)} au lieu de ${formatMontantBl(affiche.frais)} : fiche client ou zone modifiée entre-temps, ou lecture incomplète à l'ouverture) : rien n'a été fait. Rouvrez « Transformer en BL » pour vérifier les frais, puis confirmez à nouveau.`,
    );
  }

  // Read with the amounts that were shown: the server computer has judged them.
  const ceilings = analyserPlafonds(plafonds);
  if (ceilings.etat === 'illisible') return refuse(notPassed(msgCeilingsUnreadable(ceilings)), true);
  if (ceilings.etat === 'lu' && ceilings.depasse) {
    return refuse(notPassed(ceilings.lignesErreur.join('\n') || 'Plafonds client ⚠ DÉPASSÉ'));
  }
  return { relu, reessayer: false, envoi: { lignes: goods, consigne, frais } };
}

const MSG_ORDER_CHANGED =
  'Le bon de commande a changé depuis l’affichage : rien n’a été fait. Rouvrez « Transformer en BL » pour vérifier les quantités, puis confirmez à nouveau.';

export const msgOrderUnreadable = (order: string, reason: string): string =>
  `Le bon de commande ${order} n’a pas pu être relu (${reason}) : rien n’a été fait. Vérifiez la connexion, puis rouvrez « Transformer ».`;

export const MSG_STOCK_READ_AGAIN = "Le stock affiché vient d'être relu.";

const notPassed = (reason: string) =>
  `Rien n'a été envoyé : la livraison ne passe pas les contrôles de la fenêtre — ${reason}`;

const describe = (line: DocumentLine): string => {
  const { quantity, unitPrice } = line;
  const name = packagingName(line);
  return line.bottleId
    ? `${name} (bouteille) ${quantity} × ${formatMontantBl(unitPrice)}`
    : `${name} (casier) ${quantity} × ${formatMontantBl(unitPrice)}`;
};

export const packagingName = ({ bottle, crate, bottleId, crateId }: DocumentLine): string =>
  bottle?.designation || crate?.designation || String(bottleId || crateId || '');

/** To the cent, without a unit. */
export const formatMontantBl = (amount: number): string => formatNombre(amount, 2);
