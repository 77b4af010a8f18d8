import { useEffect } from 'react';
import { type NavigationType, useLocation, useNavigationType } from 'react-router';

/** The pages behind the current one: the browser does not tell them. */
export class HistoriquePages {
  private cles: string[] = [];
  private pages: string[] = [];
  private position = -1;

  /** Follows one move of the router. `cle` is the key of the history entry that it led to. */
  observer(mouvement: `${NavigationType}`, cle: string, chemin: string): void {
    const position = this.positionApres(mouvement, cle);
    if (position < 0) {
      this.repartir(cle, chemin);
      return;
    }
    if (position > this.position && mouvement === 'PUSH') this.cles.length = this.pages.length = position;
    this.cles[position] = cle;
    this.pages[position] = chemin;
    this.position = position;
  }

  /** -1 for an entry that this record does not know, such as those before a reload. */
  private positionApres(mouvement: `${NavigationType}`, cle: string): number {
    if (this.position < 0 || this.cles[this.position] === cle || mouvement === 'REPLACE') return this.position;
    return mouvement === 'PUSH' ? this.position + 1 : this.cles.lastIndexOf(cle);
  }

  repartir(cle: string, chemin: string): void {
    this.cles = [cle];
    this.pages = [chemin];
    this.position = 0;
  }

  precedente(): string | null {
    return this.pages[this.position - 1] ?? null;
  }
}

export const historiquePages = new HistoriquePages();

export function useHistoriquePages(): void {
  const mouvement = useNavigationType();
  const { key, pathname } = useLocation();
  useEffect(() => historiquePages.observer(mouvement, key, pathname), [mouvement, key, pathname]);
}
