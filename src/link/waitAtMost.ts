import { platform } from './platform';

/** What `awaited` gives; null when it fails, or takes longer than `ms`. */
export function waitAtMost<T>(ms: number, awaited: Promise<T>): Promise<T | null> {
  return new Promise((end) => {
    const cancel = platform.after(ms, () => end(null));
    const finish = (answer: T | null) => {
      cancel();
      end(answer);
    };
    awaited.then(finish, () => finish(null));
  });
}
