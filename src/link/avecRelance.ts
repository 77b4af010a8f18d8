import { type Annuler, plateforme } from './plateforme';

export interface OptionsRelance {
  /** Silence after which the read is launched again beside the one under way, while extra launches are left. */
  relanceApresMs: number;
  /** Extra launches on silence. */
  relancesSurSilence?: number;
  /** Extra launches after failures. */
  essaisSurErreur?: number;
  /** Extra launches for either reason together; counts only without the two numbers above. */
  essaisSupplementaires?: number;
  pauseApresErreurMs?: number;
  /** Whether this failure is worth another try (by default every failure is). */
  relancerSurErreur?: (erreur: unknown) => boolean;
  /** Once no launch on silence is left: how long after the last launch the whole read fails. */
  attenteFinaleMs?: number;
  /** The failure of a read that ends in silence. */
  erreurAttenteFinale?: () => unknown;
}

/**
 * Runs a slow read until one of its launches answers: again in parallel when it stays silent, again after a pause when
 * it fails. Only for reads: every launch is a request of its own.
 */
export function avecRelance<T>(lecture: () => Promise<T>, options: OptionsRelance): Promise<T> {
  const { relanceApresMs, relancesSurSilence, essaisSurErreur, essaisSupplementaires = 0 } = options;
  const { pauseApresErreurMs = 800, relancerSurErreur = () => true, attenteFinaleMs } = options;
  const { erreurAttenteFinale = () => new Error('Délai de requête dépassé') } = options;

  const budgetsSepares = relancesSurSilence !== undefined || essaisSurErreur !== undefined;
  const surSilence = { reste: budgetsSepares ? (relancesSurSilence ?? 0) : essaisSupplementaires };
  const surErreur = budgetsSepares ? { reste: essaisSurErreur ?? 0 } : surSilence;

  return new Promise<T>((resolve, reject) => {
    let fini = false;
    let enVol = 0;
    let dernierEchec: { erreur: unknown } | undefined;
    let annulerMinuterie: Annuler = () => {};

    lancer();

    function lancer(budget?: { reste: number }): void {
      if (budget) budget.reste--;
      enVol++;
      if (surSilence.reste > 0) ensuite(relanceApresMs, () => lancer(surSilence));
      else if (attenteFinaleMs !== undefined) ensuite(attenteFinaleMs, abandonner);
      new Promise<T>((resultat) => resultat(lecture())).then(reussir, echouer);
    }

    function reussir(valeur: T): void {
      terminer();
      resolve(valeur);
    }

    function echouer(erreur: unknown): void {
      enVol--;
      if (fini) return;
      dernierEchec = { erreur };
      const encore = relancerSurErreur(erreur);
      if (encore && surErreur.reste > 0) {
        ensuite(pauseApresErreurMs, () => lancer(surErreur));
      } else if (!encore || enVol === 0) {
        terminer();
        reject(erreur);
      }
    }

    function abandonner(): void {
      terminer();
      reject(dernierEchec ? dernierEchec.erreur : erreurAttenteFinale());
    }

    function terminer(): void {
      fini = true;
      annulerMinuterie();
    }

    /** Only the latest plan counts. */
    function ensuite(ms: number, action: () => void): void {
      annulerMinuterie();
      annulerMinuterie = plateforme.apres(ms, action);
    }
  });
}
