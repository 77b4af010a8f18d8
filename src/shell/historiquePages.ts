import { useEffect } from 'react';
import { type NavigationType, useLocation, useNavigationType } from 'react-router';

/** The pages behind the current one: the browser does not tell them. */
export class HistoriquePages {
  private cles: string[] = [];
  private pages: string[] = [];
  private position = -1;

  /** Follows one move of the router. `key` is the key of the history entry that it led to. */
  observer(move: `${NavigationType}`, key: string, path: string): void {
    const position = this.positionAfter(move, key);
    if (position < 0) {
      this.repartir(key, path);
      return;
    }
    if (position > this.position && move === 'PUSH') this.cles.length = this.pages.length = position;
    this.cles[position] = key;
    this.pages[position] = path;
    this.position = position;
  }

  /** -1 for an entry that this record does not know, such as those before a reload. */
  private positionAfter(move: `${NavigationType}`, key: string): number {
    if (this.position < 0 || this.cles[this.position] === key || move === 'REPLACE') return this.position;
    return move === 'PUSH' ? this.position + 1 : this.cles.lastIndexOf(key);
  }

  repartir(key: string, path: string): void {
    this.cles = [key];
    this.pages = [path];
    this.position = 0;
  }

  precedente(): string | null {
    return this.pages[this.position - 1] ?? null;
  }
}

export const historiquePages = new HistoriquePages();

export function useHistoriquePages(): void {
  const move = useNavigationType();
  const { key, pathname } = useLocation();
  useEffect(() => historiquePages.observer(move, key, pathname), [move, key, pathname]);
}
