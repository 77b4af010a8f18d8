import { useState } from 'react';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { formatDate, formatHeure } from '../../kit/formats';
import { type FormatPapier, imprimerHtml } from '../../kit/printing/printing';
import { type CompanySettings, readCompany, readSoon } from '../../kit/reads/reads';
import { afficherInfo } from '../../kit/toast';
import { messageOf } from '../../link/errors';
import { platform } from '../../link/platform';

/** What heads a page. */
export interface PrintHead {
  /** Empty when it could not be read. */
  company: CompanySettings;
  /** "04/01/2027 à 14:05" */
  printedAt: string;
}

/** Prints a page that names the company. Where that cannot be read the page goes out without it, and the user is told. */
async function printWithCompany(
  title: string,
  paper: FormatPapier,
  buildPage: (head: PrintHead) => string,
): Promise<void> {
  const company = await readSoon(readCompany);
  const now = new Date(platform.now()).toISOString();
  const page = buildPage({ company: company ?? {}, printedAt: `${formatDate(now)} à ${formatHeure(now)}` });
  if (imprimerHtml(page, title, paper) && !company) {
    afficherInfo('Document imprimé sans les coordonnées de la société (lecture impossible). Vérifiez la connexion.');
  }
}

/** The same for the buttons of a sheet: one print at a time, and the failure of the last one. */
export function usePrintWithCompany() {
  const { busy, alert, send } = useGuardedSend(() => {});
  const [paper, setPaper] = useState<FormatPapier>();
  const print = (title: string, format: FormatPapier, buildPage: (head: PrintHead) => string) =>
    send(
      () => {
        setPaper(format);
        return printWithCompany(title, format, buildPage);
      },
      { timeoutMs: null, failureText: (error) => messageOf(error) || "Erreur d'impression" },
    );
  /** `printing`: the paper for which a page is being prepared. */
  return { printing: busy ? paper : undefined, failure: alert, print };
}
