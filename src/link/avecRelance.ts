import { platform, type Stop } from './platform';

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
  relancerSurErreur?: (error: unknown) => boolean;
  /** Once no launch on silence is left: how long after the last launch the whole read fails. */
  attenteFinaleMs?: number;
  /** The failure of a read that ends in silence. */
  erreurAttenteFinale?: () => unknown;
}

/**
 * Runs a slow read until one of its launches answers: again in parallel when it stays silent, again after a pause when
 * it fails. Only for reads: every launch is a request of its own.
 */
export function avecRelance<T>(reading: () => Promise<T>, options: OptionsRelance): Promise<T> {
  const { relanceApresMs, relancesSurSilence, essaisSurErreur, essaisSupplementaires = 0 } = options;
  const { pauseApresErreurMs = 800, relancerSurErreur = () => true, attenteFinaleMs } = options;
  const { erreurAttenteFinale = () => new Error('Délai de requête dépassé') } = options;

  const separateBudgets = relancesSurSilence !== undefined || essaisSurErreur !== undefined;
  const onSilence = { left: separateBudgets ? (relancesSurSilence ?? 0) : essaisSupplementaires };
  const onError = separateBudgets ? { left: essaisSurErreur ?? 0 } : onSilence;

  return new Promise<T>((resolve, reject) => {
    let done = false;
    let inFlight = 0;
    let lastFailure: { error: unknown } | undefined;
    let cancelTimer: Stop = () => {};

    launch();

    function launch(budget?: { left: number }): void {
      if (budget) budget.left--;
      inFlight++;
      if (onSilence.left > 0) next(relanceApresMs, () => launch(onSilence));
      else if (attenteFinaleMs !== undefined) next(attenteFinaleMs, giveUp);
      new Promise<T>((result) => result(reading())).then(succeed, fail);
    }

    function succeed(value: T): void {
      finish();
      resolve(value);
    }

    function fail(error: unknown): void {
      inFlight--;
      if (done) return;
      lastFailure = { error };
      const again = relancerSurErreur(error);
      if (again && onError.left > 0) {
        next(pauseApresErreurMs, () => launch(onError));
      } else if (!again || inFlight === 0) {
        finish();
        reject(error);
      }
    }

    function giveUp(): void {
      finish();
      reject(lastFailure ? lastFailure.error : erreurAttenteFinale());
    }

    function finish(): void {
      done = true;
      cancelTimer();
    }

    /** Only the latest plan counts. */
    function next(ms: number, action: () => void): void {
      cancelTimer();
      cancelTimer = platform.after(ms, action);
    }
  });
}
