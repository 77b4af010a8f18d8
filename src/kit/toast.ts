/** A short message for what has no place on the page, such as printing. At most one is shown. */
import { platform } from '../link/platform';
import { safely } from '../link/safely';

const TOAST_ID = 'zuvi-print-banner';
const TOAST_MS = 8000;

export function afficherInfo(text: string): void {
  show(text, 'status', 'toast');
}

export function afficherErreurImpression(text: string): void {
  show(text, 'alert', 'toast toast--error');
}

function show(text: string, role: 'status' | 'alert', classes: string): void {
  // There may be no page to write on yet.
  safely(() => {
    document.getElementById(TOAST_ID)?.remove();
    const toast = document.createElement('div');
    toast.id = TOAST_ID;
    toast.className = classes;
    toast.setAttribute('role', role);
    // The text may come from outside the application: it is never read as markup.
    toast.textContent = text;
    toast.addEventListener('click', () => toast.remove());
    document.body.appendChild(toast);
    platform.after(TOAST_MS, () => toast.remove());
  });
}
