/** Calls back whenever the element comes within `avancePx` of the visible part of the list around it. */
export function surApproche(element: Element, avancePx: number, action: () => void): () => void {
  const observateur = new IntersectionObserver(
    (vues) => {
      // A busy phone tells several changes in one go: the last one says how it is now.
      if (vues[vues.length - 1]?.isIntersecting) action();
    },
    { root: element.closest('.scroll, .sheet__body'), rootMargin: `${avancePx}px` },
  );
  observateur.observe(element);
  return () => observateur.disconnect();
}
