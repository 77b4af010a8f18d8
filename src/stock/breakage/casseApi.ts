import { listIn, recordOf } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { operationPath } from '../operationPath';

/** A breakage fiche. The phone enters lines on it; the office validates them. */
export interface FicheCasse {
  id: string;
  number: string;
  /** Goods, or bottles and crates. */
  scope: string;
  /** "draft" while lines may be entered; any other is validated. */
  status: string;
  /** Begins with "YYYY-MM-DD". */
  date?: string | null;
  totalLines?: number;
}

export interface LigneCasse {
  id: string;
  itemType: string;
  itemId: string;
  itemName: string;
  /** Below 0 for a correction: goods that come back. */
  quantity: number;
  /** Who answers for the breakage. */
  employeeId?: string | null;
  employeeName?: string | null;
  notes?: string | null;
  /** This user may change or remove the line. Read it with `isTrue`. */
  modifiable?: unknown;
  saisie?: { source?: string | null; parNom?: string | null } | null;
}

export interface ArticleCasse {
  itemType: string;
  itemId: string;
  nom: string;
  code?: string | null;
}

export interface EmployeCasse {
  id: string;
  nom: string;
}

export interface CatalogueCasse {
  articles: ArticleCasse[];
  employes: EmployeCasse[];
  /** One of the two lists could not be read: nothing new can be entered. */
  illisibles: boolean;
}

export type BreakageScope = 'product' | 'packaging';

export interface EnteredBreakageLine {
  sheetId: string;
  /** The line that is changed; a new one has none. */
  id?: string;
  saisieId: string;
  /** Earlier entries of the same new line whose outcome is not known: one of them may stand on the fiche. */
  remplace?: string[];
  itemType: string;
  itemId: string;
  quantity: number;
  employeeId: string;
  notes: string;
}

export interface BreakageAnswer {
  /** False when nothing was done. */
  enregistre?: unknown;
  message?: string | null;
}

export async function listerFichesCasse(warehouseId: string): Promise<FicheCasse[]> {
  return listIn<FicheCasse>(await apiRequest(operationPath('casse-sheets-list', { warehouseId })), 'fiches');
}

export async function lireFicheCasse(id: string) {
  const answer = await apiRequest<{ fiche?: unknown } | null>(operationPath('casse-sheet-read', { id }));
  return { fiche: recordOf<FicheCasse>(answer?.fiche), lignes: listIn<LigneCasse>(answer, 'lignes') };
}

/** What a line can name. Never fails. */
export async function chargerCatalogueCasse(scope: string): Promise<CatalogueCasse> {
  let illisibles = false;
  const read = async <T extends object>(path: string, field: string): Promise<T[]> => {
    try {
      return listIn<T>(await apiRequest(path), field);
    } catch {
      illisibles = true;
      return [];
    }
  };
  const articles = await read<ArticleCasse>(operationPath('casse-catalogue', { scope }), 'articles');
  const employes = await read<EmployeCasse>(operationPath('casse-employes'), 'employes');
  return { articles, employes, illisibles };
}

export const creerFicheCasse = (draft: { warehouseId: string; scope: BreakageScope; notes?: string }) =>
  apiRequest<{ fiche?: FicheCasse } | null>(operationPath('casse-sheet-create-saisie'), {
    method: 'POST',
    body: draft,
  });

export const enregistrerLigneCasse = (line: EnteredBreakageLine): Promise<BreakageAnswer | null> =>
  apiRequest(operationPath('casse-line-save'), { method: 'POST', body: line });

export const retirerLigneCasse = (sheetId: string, id: string): Promise<BreakageAnswer | null> =>
  apiRequest(operationPath('casse-line-remove'), { method: 'POST', body: { sheetId, id } });
