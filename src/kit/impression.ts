import { currentLanguage } from '../link/langue';
import { plateforme } from '../link/plateforme';
import { traduire, traduireDocumentHtml } from '../translation/page';
import { afficherErreurImpression } from './toast';

/** What the printing service expects. The document itself sets its page size. */
export type FormatPapier = 'A4' | 'A4L' | 'A5' | '58mm' | '88mm';

interface PontImpression {
  print?: (html: string, titre: string, papier?: FormatPapier) => unknown;
}

/**
 * Translates a complete document and hands it to the phone's printing service, or to a new window in an ordinary
 * browser. False when printing is impossible: the user has then been told why.
 */
export function imprimerHtml(html: string, titre = 'ZUVI', papier: FormatPapier = 'A4'): boolean {
  const langue = currentLanguage();
  const page = traduireDocumentHtml(html, langue);
  const pont = plateforme.pont('ZuviPrint') as PontImpression | undefined;
  if (typeof pont?.print === 'function') {
    ecouterErreursImpression();
    if (confier(pont, page, traduire(titre, langue), papier)) return true;
    afficherErreurImpression("Impression impossible : le pont d'impression a refusé le document.");
    return false;
  }
  if (plateforme.agent.includes('ZUVIMobile')) {
    afficherErreurImpression("Impression impossible sur cette version de l'appli : mettez ZUVI Mobile à jour.");
    return false;
  }
  if (!ouvrirFenetre(page)) imprimerDansUnCadre(page);
  return true;
}

function confier(pont: PontImpression, page: string, titre: string, papier: FormatPapier): boolean {
  try {
    pont.print?.(page, titre, papier);
    return true;
  } catch {
    // Older bridges take two arguments.
  }
  try {
    pont.print?.(page, titre);
    return true;
  } catch {
    return false;
  }
}

let ecoute = false;

/** Failures that the printing service meets after it has accepted a document. Called at start-up; once is enough. */
export function ecouterErreursImpression(): void {
  if (ecoute) return;
  ecoute = true;
  plateforme.ecouter('zuvi-print', (detail) => {
    const { state, message } = (detail ?? {}) as { state?: unknown; message?: unknown };
    if (state === 'error') afficherErreurImpression(String(message || 'Impression impossible.'));
  });
}

function ouvrirFenetre(page: string): boolean {
  try {
    const fenetre = window.open('', '_blank');
    if (!fenetre) return false;
    fenetre.document.write(page);
    fenetre.document.close();
    return true;
  } catch {
    return false;
  }
}

/** For a browser that opens no window. The document prints itself once loaded; its frame goes afterwards. */
function imprimerDansUnCadre(page: string): void {
  const cadre = document.createElement('iframe');
  cadre.className = 'print-frame';
  cadre.setAttribute('aria-hidden', 'true');
  cadre.srcdoc = page;
  cadre.onload = () => cadre.contentWindow?.addEventListener('afterprint', () => cadre.remove());
  document.body.appendChild(cadre);
}
