import { PRACTICE_SECRET } from '../../dev-server/settings';
import { startApplication } from './application';
import { businessOf } from './business';
import { createPhone } from './phone';

/** The phone of a user, signed in to a practice business. `load` names what the test uses of it. */
export async function startCollector<Loaded extends object>(load: () => Promise<Loaded>, username = 'recouvre') {
  const phone = createPhone();
  const business = businessOf(phone);
  const { platform, now } = phone;
  let clockError = 0;
  platform.now = () => now() + clockError;

  const start = () =>
    startApplication(phone, async () => ({
      ...(await import('../../src/link/account')),
      ...(await import('../../src/link/relay/relay')),
      ...(await load()),
    }));
  let app = await start();
  app.enregistrerCodeServeur(business.room);
  await app.pairPhone(PRACTICE_SECRET);
  await app.login(username, PRACTICE_SECRET);

  return {
    phone,
    business,
    /** The application as it was last started. */
    app: () => app,
    /** Lets the time pass that an answer takes. */
    async answerTo<T>(asked: Promise<T>): Promise<T> {
      let waiting = true;
      const end = () => {
        waiting = false;
      };
      asked.then(end, end);
      for (let waited = 0; waiting && waited < 1_000; waited++) await phone.advance(1_000);
      return asked;
    },
    /** The phone's clock is off by so much; timers and the business do not feel it. */
    setClock(error: number): void {
      clockError = error;
    },
    /** The phone ends the application, and its user starts it again. */
    async restart(): Promise<void> {
      app.kill();
      app = await start();
      await phone.advance(1_000);
    },
  };
}
