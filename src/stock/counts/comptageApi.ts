import { listIn, recordOf } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { operationPath } from '../operationPath';

/** An inventory fiche. The phone enters counts on it; the office validates them. */
export interface FicheInventaire {
  id: string;
  number: string;
  /** "draft" and "in_progress" are open to entry; any other is closed. */
  status: string;
  /** Begins with "YYYY-MM-DD". */
  date?: string | null;
  createdByName?: string | null;
  warehouseName?: string | null;
  totalLines?: number;
  countedLines?: number | null;
  /** Made under an older counting rule: only the office can finish it. Read it with `isTrue`. */
  ancienneRegle?: unknown;
  /** Grows with each change of a line. */
  versionLignes?: number | null;
}

export interface LigneInventaire {
  id: string;
  /** "product" for a product. It goes back to the server computer as it came. */
  itemType: string;
  itemId: string;
  itemName: string;
  itemCode?: string | null;
  countedQuantity?: number | null;
  /** A difference that was entered in place of a count. */
  ecartSaisi?: number | null;
  /** The stock when the fiche was made. Only for users who may see stock, as `photo` and `ecart` are. */
  systemQuantity?: number | null;
  comptage?: Comptage | null;
}

/** The last count of a line. */
interface Comptage {
  parNom?: string | null;
  /** When. */
  a?: string | null;
  /** The stock at that count. */
  photo?: number | null;
  /** What was counted less the stock: this is what the office books. */
  ecart?: number | null;
  paniers?: PaniersEnAttente | null;
}

/** What lies in baskets that are not validated yet. */
export interface PaniersEnAttente {
  /** Units of the item. */
  articles?: number | null;
  casiers?: number | null;
  vides?: number | null;
}

/** A line as it stood when it was opened: the stock is noted at this moment. */
export interface OuvertureLigne {
  /** Says when the count was made: the server computer knows what moved since it gave this out. */
  jeton: string;
  /** Says which earlier count the keeper has seen. */
  v: number;
  stock?: number | null;
  ligne?: LigneInventaire | null;
  paniers?: PaniersEnAttente | null;
  /** Transfers on their way to this warehouse, and from it. */
  transferts?: { entrants?: number | null; sortants?: number | null } | null;
  /** Numbers of other fiches that count this item too. */
  autresFiches?: string[] | null;
}

/** When the keeper counted, beside a movement that came meanwhile. */
export type MovementAnswer = 'compte_avant' | 'compte_apres';

interface Saisie {
  itemType: string;
  itemId: string;
  /** The server computer records one entry id once. */
  saisieId: string;
  vVu: number;
}

export interface SaisieComptage extends Saisie {
  compte: number;
  jeton: string;
  reponseMouvement?: MovementAnswer;
  repereVu?: number;
}

/** A difference that the user knows without counting. */
export interface GapEntry extends Saisie {
  ecart: number;
  motif: string;
}

export interface MouvementPendant {
  sens: string;
  quantite: number;
  document?: string | null;
  heure: string;
}

export interface ResultatComptage {
  enregistre?: unknown;
  ligne?: LigneInventaire | null;
  /**
   * Why nothing was recorded: "mouvement_pendant", "jeton_perdu", "deja_compte", "saisie_remplacee". Any other one means
   * that this entry id was recorded with another value.
   */
  raison?: string;
  mouvements?: MouvementPendant[] | null;
  repereVu?: number;
  stockOuverture?: number | null;
  stockInstant?: number | null;
  /** The other keeper, and when he entered what. */
  parNom?: string | null;
  a?: string | null;
  ecartSaisi?: number | null;
  compte?: number | null;
}

export interface CountsAnswer {
  /** One for each entry. */
  resultats?: ResultatComptage[] | null;
  version?: number | null;
  /** The lines that changed since the version known to the page. */
  lignesChangees?: LigneInventaire[] | null;
}

export type CountScope = 'full' | 'products' | 'bottles' | 'crates';

export const listerFichesInventaire = async (warehouseId: string): Promise<FicheInventaire[]> => {
  const path = operationPath('inventory-sheets-list', { warehouseId });
  return listIn<FicheInventaire>(await apiRequest(path), 'fiches');
};

export async function lireFicheInventaire(id: string) {
  const path = operationPath('inventory-sheet-read', { id });
  const answer = await apiRequest<{ fiche?: unknown; versionLignes?: number | null }>(path);
  return {
    fiche: recordOf<FicheInventaire>(answer?.fiche),
    lignes: listIn<LigneInventaire>(answer, 'lignes'),
    versionLignes: answer.versionLignes,
  };
}

export const creerFicheInventaire = (draft: { warehouseId: string; scope: CountScope; notes?: string }) =>
  apiRequest<{ fiche?: FicheInventaire }>(operationPath('inventory-sheet-create'), {
    method: 'POST',
    body: { ...draft, source: 'telephone' },
  });

export const ouvrirLigneComptage = (sheetId: string, itemType: string, itemId: string) =>
  apiRequest<OuvertureLigne>(operationPath('inventory-line-open', { sheetId, itemType, itemId }));

/** Whether the stock moved since the token was given out; a moved one brings a new token. */
export const verifierJetonComptage = (jeton: string) =>
  apiRequest<{ jetonPerdu?: unknown; bouge?: unknown; jeton?: string }>(
    operationPath('inventory-line-check', { jeton }),
  );

export const envoyerComptages = (
  sheetId: string,
  lignes: readonly (SaisieComptage | GapEntry)[],
  depuis?: number,
): Promise<CountsAnswer> =>
  apiRequest(operationPath('inventory-count-lines'), {
    method: 'POST',
    body: { sheetId, source: 'telephone', lignes, depuis },
  });
