/** Calls back whenever the element comes within `aheadPx` of the visible part of the list around it. */
export function onApproach(element: Element, aheadPx: number, action: () => void): () => void {
  const observer = new IntersectionObserver(
    (entries) => {
      // A busy phone tells several changes in one go: the last one says how it is now.
      if (entries[entries.length - 1]?.isIntersecting) action();
    },
    { root: element.closest('.scroll, .sheet__body'), rootMargin: `${aheadPx}px` },
  );
  observer.observe(element);
  return () => observer.disconnect();
}
