import { currentLanguage } from '../../link/language';
import { platform, type Stop } from '../../link/platform';
import { traduire, traduireDocumentHtml } from '../../translation/page';
import { afficherErreurImpression } from '../toast';

/** What the printing service expects. The document itself sets its page size. */
export type FormatPapier = 'A4' | 'A4L' | 'A5' | '58mm' | '88mm';

interface PrintBridge {
  print?: (html: string, title: string, paper?: FormatPapier) => unknown;
}

/**
 * Translates a complete document and hands it to the phone's printing service, or to a new window in an ordinary
 * browser. False when printing is impossible: the user has then been told why.
 */
export function imprimerHtml(html: string, title = 'ZUVI', paper: FormatPapier = 'A4'): boolean {
  const language = currentLanguage();
  const page = traduireDocumentHtml(html, language);
  const bridge = platform.bridge('ZuviPrint') as PrintBridge | undefined;
  if (typeof bridge?.print === 'function') {
    if (handOver(bridge, page, traduire(title, language), paper)) return true;
    afficherErreurImpression("Impression impossible : le pont d'impression a refusé le document.");
    return false;
  }
  if (platform.agent.includes('ZUVIMobile')) {
    afficherErreurImpression("Impression impossible sur cette version de l'appli : mettez ZUVI Mobile à jour.");
    return false;
  }
  if (!openWindow(page)) printInFrame(page);
  return true;
}

function handOver(bridge: PrintBridge, page: string, title: string, paper: FormatPapier): boolean {
  try {
    bridge.print?.(page, title, paper);
    return true;
  } catch {
    // Older bridges take two arguments.
  }
  try {
    bridge.print?.(page, title);
    return true;
  } catch {
    return false;
  }
}

/** Tells of failures that the printing service meets after it has accepted a document. */
export function watchPrintErrors(): Stop {
  return platform.on('zuvi-print', (detail) => {
    const { state, message } = (detail ?? {}) as { state?: unknown; message?: unknown };
    if (state === 'error') afficherErreurImpression(String(message || 'Impression impossible.'));
  });
}

function openWindow(page: string): boolean {
  try {
    const opened = window.open('', '_blank');
    if (!opened) return false;
    opened.document.write(page);
    opened.document.close();
    return true;
  } catch {
    return false;
  }
}

/** For a browser that opens no window. The document prints itself once loaded; its frame goes afterwards. */
function printInFrame(page: string): void {
  const frame = document.createElement('iframe');
  frame.className = 'print-frame';
  frame.setAttribute('aria-hidden', 'true');
  frame.srcdoc = page;
  frame.onload = () => frame.contentWindow?.addEventListener('afterprint', () => frame.remove());
  document.body.appendChild(frame);
}
