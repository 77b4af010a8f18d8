import { platform } from '../link/platform';

/** Resolves when `awaited` has settled, well or not, and after `ms` at the latest. */
export function waitAtMost(ms: number, awaited: Promise<unknown>): Promise<void> {
  return new Promise((end) => {
    const cancel = platform.after(ms, end);
    const finish = () => {
      cancel();
      end();
    };
    awaited.then(finish, finish);
  });
}
