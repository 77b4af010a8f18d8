/** Whether a page header's search field is open: the warehouse strip leaves its place to it. */
import { createScreenState } from '../screenState';

const header = createScreenState({ isSearching: false });

export const isHeaderSearchOpen = (): boolean => header.read().isSearching;

export const abonnerRechercheEnTete = header.subscribe;

export function signalerRechercheEnTete(isOpen: boolean): void {
  if (isOpen !== isHeaderSearchOpen()) header.change({ isSearching: isOpen });
}
