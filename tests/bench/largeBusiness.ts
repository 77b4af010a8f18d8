import { startPracticeBusiness } from '../../dev-server/server';
import { startPhone } from './phone';
import { frenchStorage } from './storage';

interface User {
  username?: string;
  /** What else his phone keeps. */
  storage?: Record<string, string>;
}

/** A phone whose user has signed in to a business with thousands of records. `marks` tell when a page has answered. */
export async function joinLargeBusiness(client: string, marks: string, { username, storage }: User = {}) {
  const practice = await startPracticeBusiness({ client, size: 'large' });
  const phone = await startPhone();
  await phone.prepare(marks);
  await phone.keep(practice.url, { ...(await frenchStorage(practice.business, username)), ...storage });
  return {
    phone,
    business: practice.business,
    /** The first page, or the one of a route: "/clients". */
    open: (route = '') => phone.open(`${practice.url}/${route && `#${route}`}`),
    async stop() {
      await phone.stop();
      await practice.stop();
    },
  };
}
