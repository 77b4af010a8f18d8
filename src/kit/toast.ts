/** A short message for what has no place on the page, such as printing. At most one is shown. */
const ID_TOAST = 'zuvi-print-banner';
const DUREE_TOAST_MS = 8000;

export function afficherInfo(texte: string): void {
  afficher(texte, 'status', 'toast');
}

export function afficherErreurImpression(texte: string): void {
  afficher(texte, 'alert', 'toast toast--error');
}

function afficher(texte: string, role: 'status' | 'alert', classes: string): void {
  try {
    document.getElementById(ID_TOAST)?.remove();
    const toast = document.createElement('div');
    toast.id = ID_TOAST;
    toast.className = classes;
    toast.setAttribute('role', role);
    // The text may come from outside the application: it is never read as markup.
    toast.textContent = texte;
    toast.addEventListener('click', () => toast.remove());
    document.body.appendChild(toast);
    setTimeout(() => toast.remove(), DUREE_TOAST_MS);
  } catch {
    // No page to write on yet.
  }
}
