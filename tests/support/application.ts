import { vi } from 'vitest';
import type { Plateforme, Rangement } from '../../src/link/plateforme';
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
  const storage = (stored: Rangement): Rangement => ({
    ...stored,
    ecrire: (key, value) => whileAlive(() => stored.ecrire(key, value))(),
    oublier: (key) => whileAlive(() => stored.oublier(key))(),
  });
  const { plateforme } = phone;
  const own: Plateforme = {
    ...plateforme,
    local: storage(plateforme.local),
    session: storage(plateforme.session),
    apres: (ms, run) => plateforme.apres(ms, whileAlive(run)),
    chaque: (ms, run) => plateforme.chaque(ms, whileAlive(run)),
    ouvrirSocket: (url) => (alive ? plateforme.ouvrirSocket(url) : new TestSocket(url)),
  };

  vi.resetModules();
  (await import('../../src/link/plateforme')).installerPlateforme(own);
  const stop = (await import('../../src/link/demarrage')).demarrerLien();
  return {
    ...(await load()),
    kill() {
      alive = false;
      stop();
      for (const socket of phone.sockets) socket.close();
      phone.session.clear();
    },
  };
}
