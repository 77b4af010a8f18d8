import { toNumber } from '../../kit/cents';
import { type DocumentLine, effectiveUnits, type Order } from '../../orders/orderRecord';
import { avecProduits, fraisBl, lignesConsigneBl, montantsConversion } from './conversionAmounts';
import {
  analyserPlafonds,
  type CeilingsRead,
  type CeilingsState,
  causePlafonds,
  recalculerPlafonds,
} from './conversionCeilings';
import { type ConversionLine, type LineWarehouses, packageSize, totalOf } from './conversionLines';
import type { ReferencesRead } from './conversionReads';
import { controleStockLignes, type StockCheck, type StockRead } from './conversionStock';

/** All that can change in the sheet of a conversion. */
export interface ConversionFacts {
  bc: Order;
  lignes: readonly ConversionLine[];
  entrepotsLignes: LineWarehouses;
  references: ReferencesRead;
  stock: StockRead;
  /** None while they are being read. */
  plafonds: CeilingsRead | undefined;
  enLigne: boolean;
  envoiEnCours: boolean;
  /** Nobody knows yet what became of an earlier send. */
  sendInDoubt: boolean;
}

/** What the sheet shows of it. */
export interface ConversionView {
  lignes: readonly ConversionLine[];
  consigne: { etat: 'lu'; lignes: DocumentLine[]; total: number } | { etat: 'illisible'; message: string };
  /** `duBc`: the fee that the order was taken with. */
  frais: { etat: 'lu'; montant: number; duBc: number; differe: boolean } | { etat: 'illisible'; message: string };
  /** Before tax; null while something of it is unknown. */
  montant: number | null;
  resume: { articles: number; unites: number; colis: number };
  stock: StockCheck;
  plafonds: CeilingsState;
  confirmer: { actif: boolean; code?: ConfirmCode; raison?: string };
}

type ConfirmCode =
  | 'envoi'
  | 'horsReseau'
  | 'aucunArticle'
  | 'entrepot'
  | 'references'
  | 'stockIllisible'
  | 'stockInsuffisant'
  | 'plafondsLecture'
  | 'plafondsIllisibles'
  | 'plafondsDepasses';

export const MSG_OFFLINE =
  'Pas de connexion : la transformation est impossible. Rien n’est gardé sur le téléphone. Reconnectez-vous au Wi-Fi du dépôt ou à Internet.';
export const MSG_NO_ARTICLE = 'Aucun article à livrer';
export const MSG_NO_WAREHOUSE =
  "Sélectionnez un entrepôt source pour chaque ligne avant de valider le BL (sinon le stock de l'entrepôt ne sera pas décrémenté).";

export const msgReferencesUnreadable = ({ quoi, cause }: { quoi: 'frais' | 'consigne'; cause: string }): string =>
  quoi === 'frais'
    ? `Les frais de livraison n'ont pas pu être calculés (${cause}) : rien n'a été enregistré. Vérifiez la connexion et réessayez.`
    : `Les emballages consignés n'ont pas pu être calculés (${cause}) : rien n'a été enregistré. Vérifiez la connexion et réessayez.`;

export const msgStockUnreadable = ({ cause }: { cause?: string }): string =>
  `Le stock des entrepôts n'a pas pu être lu (${cause || '?'}) : rien n'a été fait. Touchez « Réessayer ».`;

export const msgCeilingsUnreadable = (state: Parameters<typeof causePlafonds>[0]): string =>
  `Les plafonds du client n'ont pas pu être vérifiés (${causePlafonds(state)}) : rien n'a été fait. Touchez « Réessayer ».`;

/** Older lines carry no product, and so no name, until it has been read. */
export const withNames = (lines: readonly ConversionLine[], references: ReferencesRead): readonly ConversionLine[] =>
  references.etat === 'lu' ? avecProduits(lines, references.refs.produits) : lines;

export function etatConfirmation(facts: ConversionFacts): ConversionView {
  const { entrepotsLignes } = facts;
  const lignes = withNames(facts.lignes, facts.references);
  const view: Derived = {
    ...amountsOf(facts),
    lignes,
    stock: controleStockLignes(lignes, entrepotsLignes, facts.stock),
    resume: {
      articles: lignes.length,
      unites: lignes.reduce((sum, line) => sum + effectiveUnits(line), 0),
      colis: lignes.reduce((sum, line) => sum + (packageSize(line) > 1 ? line.quantity : 0), 0),
    },
  };
  const { code, raison } = CONFIRM_ROWS.find(({ holds }) => holds(facts, view))!;
  return { ...view, confirmer: { actif: code === undefined, code, raison: raison?.(view) } };
}

type Derived = Omit<ConversionView, 'confirmer'>;

function amountsOf({ bc, lignes, references, plafonds: read }: ConversionFacts) {
  if (references.etat === 'illisible') {
    const unreadable = { etat: 'illisible', message: msgReferencesUnreadable(references) } as const;
    return { consigne: unreadable, frais: unreadable, montant: null, plafonds: { etat: 'enCours' } as const };
  }
  const deposits = lignesConsigneBl(lignes, references.refs, bc.currency || 'MGA');
  const [total, montant, duBc] = [totalOf(deposits), fraisBl(lignes, references.refs), toNumber(bc.deliveryFee)];
  const plafonds = ((): CeilingsState => {
    if (!read) return { etat: 'enCours' };
    if (!read.ok) return analyserPlafonds(read);
    const info = recalculerPlafonds(read.info, montantsConversion(lignes, montant, deposits));
    return analyserPlafonds({ ok: true, info });
  })();
  return {
    consigne: { etat: 'lu', lignes: deposits, total } as const,
    frais: { etat: 'lu', montant, duBc, differe: Math.round(montant) !== Math.round(duBc) } as const,
    montant: totalOf(lignes) + total + montant,
    plafonds,
  };
}

/** The first row that holds decides; without a code, the delivery may be confirmed. */
const CONFIRM_ROWS: readonly {
  code?: ConfirmCode;
  holds(facts: ConversionFacts, view: Derived): boolean;
  raison?(view: Derived): string | undefined;
}[] = [
  { code: 'envoi', holds: ({ envoiEnCours }) => envoiEnCours },
  { code: 'horsReseau', holds: ({ enLigne }) => !enLigne, raison: () => MSG_OFFLINE },
  { code: 'aucunArticle', holds: ({ lignes }) => lignes.length === 0, raison: () => MSG_NO_ARTICLE },
  // Whatever has changed since: the next press first asks what became of the earlier one.
  { holds: ({ sendInDoubt }) => sendInDoubt },
  {
    code: 'entrepot',
    holds: ({ lignes, entrepotsLignes }) => lignes.some(({ id }) => !entrepotsLignes[id]),
    raison: () => MSG_NO_WAREHOUSE,
  },
  {
    code: 'references',
    holds: (_, { consigne }) => consigne.etat === 'illisible',
    raison: ({ consigne }) => (consigne.etat === 'illisible' ? consigne.message : undefined),
  },
  {
    code: 'stockIllisible',
    holds: (_, { stock }) => stock.etat === 'illisible',
    raison: ({ stock }) => msgStockUnreadable(stock),
  },
  { code: 'stockInsuffisant', holds: (_, { stock }) => !stock.ok, raison: () => 'Stock insuffisant' },
  {
    code: 'plafondsLecture',
    holds: (_, { plafonds }) => plafonds.etat === 'enCours',
    raison: () => 'Vérification des plafonds en cours...',
  },
  {
    code: 'plafondsIllisibles',
    holds: (_, { plafonds }) => plafonds.etat === 'illisible',
    raison: ({ plafonds }) => (plafonds.etat === 'illisible' ? msgCeilingsUnreadable(plafonds) : undefined),
  },
  { code: 'plafondsDepasses', holds: (_, { plafonds }) => plafonds.etat === 'lu' && plafonds.depasse },
  { holds: () => true },
];
