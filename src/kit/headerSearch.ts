/** Whether a page header's search field is open: the warehouse strip leaves its place to it. */
let open = false;
const subscribers = new Set<() => void>();

export const isHeaderSearchOpen = (): boolean => open;

export function signalerRechercheEnTete(isOpen: boolean): void {
  if (isOpen === open) return;
  open = isOpen;
  for (const subscriber of [...subscribers]) subscriber();
}

export function abonnerRechercheEnTete(subscriber: () => void): () => void {
  subscribers.add(subscriber);
  return () => void subscribers.delete(subscriber);
}
