import { vi } from 'vitest';
import type { KeyValueStore, Platform } from '../../src/link/platform';
import { type TestPhone, TestSocket } from './phone';

/**
 * The application as it starts on this phone, with modules of its own. `load` names what the test uses of it:
 *
 *   const { apiRequest, kill } = await startApplication(phone, () => import('../link/apiRequest'));
 *
 * `kill` ends it as Android does: at once, whatever is under way, and with it the storage of the session.
 */
export async function startApplication<Loaded extends object>(phone: TestPhone, load: () => Promise<Loaded>) {
  let alive = true;
  const whileAlive = (run: () => void) => () => {
    if (alive) run();
  };
  const storage = (stored: KeyValueStore): KeyValueStore => ({
    ...stored,
    write: (key, value) => whileAlive(() => stored.write(key, value))(),
    remove: (key) => whileAlive(() => stored.remove(key))(),
  });
  const { platform } = phone;
  const own: Platform = {
    ...platform,
    local: storage(platform.local),
    session: storage(platform.session),
    after: (ms, run) => platform.after(ms, whileAlive(run)),
    every: (ms, run) => platform.every(ms, whileAlive(run)),
    openSocket: (url) => (alive ? platform.openSocket(url) : new TestSocket(url)),
  };

  vi.resetModules();
  (await import('../../src/link/platform')).installPlatform(own);
  const stop = (await import('../../src/startPhone')).startPhone();
  return {
    ...(await load()),
    kill() {
      alive = false;
      stop();
      for (const socket of phone.sockets) socket.close();
      phone.session.clear();
      phone.database.kill(false);
    },
  };
}
