import { ErreurApi } from '../../src/link/errors';

/**
 * Reads without a server computer, for `vi.mock('../link/apiRequest', () => import('../../tests/support/reads'))`. A path
 * that has no answer is answered with 404.
 */
export const answers = new Map<string, unknown>();
/** The paths and bodies asked for. */
export const asked: [string, unknown][] = [];

export const unreachable = new ErreurApi(0, 'Connexion relay fermée');

export async function apiRequest(path: string, options?: { body?: unknown }): Promise<unknown> {
  asked.push([path, options?.body]);
  if (!answers.has(path)) throw new ErreurApi(404, 'Introuvable');
  const answer = answers.get(path);
  if (answer instanceof Error) throw answer;
  return answer;
}

export function forgetReads(): void {
  answers.clear();
  asked.length = 0;
}
