import { describe, expect, test } from 'vitest';
import { type Answer, late, SIGNED_IN, startWithAnswers } from '../../tests/support/serverAnswers';
import type { ErreurApi } from './errors';

const HOUR = 3_600_000;
const KEY = '0b0e7a52-9b1c-4a6e-8f6e-2f5a4f1f7a11';
const LOST =
  "La réponse s'est perdue en route : l'opération a peut-être été enregistrée. Vérifiez avant de recommencer.";
const EXPIRED = 'Session expirée, reconnectez-vous';
const DISCONNECTED = 'Poste serveur déconnecté du relai : nouvel essai dans un instant';
type Outcome = [Answer, toRead: Partial<ErreurApi>, toWrite: Partial<ErreurApi>];
const write = { method: 'POST', body: { amount: 500 }, idempotencyKey: KEY };

async function start(stored?: Record<string, string>) {
  const server = await startWithAnswers(stored);
  const link = { ...(await import('./apiRequest')), ...(await import('./session')), ...(await import('./errors')) };
  return { server, phone: server.phone, ...link };
}

const user = (id: string) => ({ id, username: id, fullName: id, role: 'cashier', warehouseIds: [], modules: null });

describe('what is sent', () => {
  test('a path is completed, and a write carries its session and its key', async () => {
    const { server, apiRequest } = await start();
    server.answer = () => ({ status: 200, body: ['answer'] });
    expect(await apiRequest('clients')).toEqual(['answer']);
    await apiRequest('/clients');
    await apiRequest('/api/clients', { wifiSeulement: true, ...write });
    expect(server.paths()).toEqual(['/api/clients', '/api/clients', '/api/clients']);
    expect(server.sent[0]?.options).toEqual({ ecriture: false, sansRenvoi: false, wifiSeulement: false });
    expect(server.sent[2]).toMatchObject({
      body: write.body,
      options: { ecriture: true, sansRenvoi: true, wifiSeulement: true },
      headers: {
        'X-Pairing-Token': 'pairing-1',
        'X-Machine-Id': 'a1'.repeat(16),
        'X-Zuvi-Langue': 'fr',
        'X-Relay-Request': '1',
        Authorization: 'Bearer access-awa',
        'x-zuvi-idempotency-key': KEY,
      },
    });
  });

  test.each([
    ['is on the disk', { ms: 300 }, 300],
    ['is refused by the database', { fails: true }, 0],
    ['has waited long enough for it', { ms: HOUR }, 1_000],
  ])('a write leaves once its marker %s; reads do not wait', async (_, fate, ms) => {
    const { server, phone, apiRequest } = await start();
    const { poserMarqueEcriture } = await import('./markerStorage');
    phone.database.fate = (operation) => (operation === 'write' ? fate : {});
    poserMarqueEcriture('zuvi.mobile.ecriture.payment.1', JSON.stringify({ envoye: true, creeLe: phone.now() }));
    void apiRequest('/payments', write);
    void apiRequest('/clients');
    await phone.advance(Math.max(0, ms - 1));
    expect(server.paths()).toEqual(ms === 0 ? ['/api/clients', '/api/payments'] : ['/api/clients']);
    await phone.advance(1);
    expect(server.paths()).toEqual(['/api/clients', '/api/payments']);
  });

  test('reads, calls without sign-in and bad keys travel without a key', async () => {
    const { server, apiRequest } = await start();
    await apiRequest('/clients/query', write);
    await apiRequest('/auth/login', { ...write, skipAuth: true });
    for (const idempotencyKey of ['a'.repeat(15), 'a'.repeat(65), `${KEY}_`]) {
      await apiRequest('/clients', { ...write, idempotencyKey });
    }
    for (const { headers } of server.sent) expect(headers).not.toHaveProperty('x-zuvi-idempotency-key');
    expect(server.sent[1]?.headers).not.toHaveProperty('Authorization');
    expect(server.sent[1]?.options).toMatchObject({ ecriture: false, sansRenvoi: true });
  });
});

describe('how a request fails', () => {
  const failure = { dejaEnregistre: false, peutEtreEnregistre: false };
  const unique = { error: 'UNIQUE constraint failed: payments.id' };
  const technical =
    'Erreur technique : l’opération n’a pas abouti. Réessayez ; si cela continue, contactez l’assistance.';

  test.each<Outcome>([
    [{ status: 502 }, { status: 502, message: DISCONNECTED }, { status: 502, message: LOST, peutEtreEnregistre: true }],
    [
      { status: 500, body: { error: 'x', uncertain: true } },
      { message: 'x' },
      { message: LOST, peutEtreEnregistre: true },
    ],
    // An error that has no text form.
    [
      { status: 502, body: { error: Object.create(null) } },
      { status: 502, message: DISCONNECTED },
      { status: 502, message: LOST, peutEtreEnregistre: true },
    ],
    [{ status: 409, body: { error: 'Peut-être fait' } }, { message: 'Peut-être fait' }, { peutEtreEnregistre: true }],
    [{ status: 409, body: unique }, { message: technical }, { dejaEnregistre: true, brut: unique.error }],
    [{ status: 409, body: { error: `${unique.error}Number` } }, { message: technical }, { message: technical }],
    [{ status: 404, body: { error: 'Not found' } }, { status: 404 }, { status: 404, message: 'Not found' }],
    // The relay speaks for a server computer that it cannot reach: no record was looked for, none was written.
    [
      { status: 404, body: { error: 'Room not found' } },
      { status: 502, message: DISCONNECTED, brut: 'Room not found' },
      { status: 0, message: `Rien n’a été enregistré : ${DISCONNECTED}`, brut: 'Room not found' },
    ],
    // No real status: nobody knows what became of the request.
    ...[undefined, 'ok', 0, 304].map(
      (status): Outcome => [
        { status },
        { status: 0, message: 'Réponse du serveur illisible' },
        { status: 0, message: LOST, peutEtreEnregistre: true },
      ],
    ),
  ])('answer %j', async (answer, toRead, toWrite) => {
    const { server, apiRequest } = await start();
    server.answer = () => answer;
    await expect(apiRequest('/payments')).rejects.toMatchObject({ ...failure, ...toRead });
    await expect(apiRequest('/payments', write)).rejects.toMatchObject({ ...failure, ...toWrite });
  });

  test('without an answer, a write tells whether it left the phone', async () => {
    const { server, apiRequest, ErreurLiaison } = await start();
    const refusedBy = (envoye: boolean) => () => {
      throw new ErreurLiaison('Délai de requête dépassé', { envoye, chemin: 'internet', code: 'RELAI' });
    };
    const worded = { ...failure, status: 0, message: 'Délai de requête dépassé' };

    server.answer = refusedBy(false);
    await expect(apiRequest('/payments')).rejects.toMatchObject(worded);
    const unsent = { ...worded, message: 'Rien n’a été enregistré : Délai de requête dépassé' };
    await expect(apiRequest('/payments', write)).rejects.toMatchObject(unsent);

    server.answer = refusedBy(true);
    await expect(apiRequest('/auth/login', { ...write, skipAuth: true })).rejects.toMatchObject(worded);
    const doubt = { status: 0, message: LOST, peutEtreEnregistre: true, brut: 'Délai de requête dépassé' };
    await expect(apiRequest('/payments', write)).rejects.toMatchObject(doubt);

    server.answer = () => Promise.reject(new Error(''));
    await expect(apiRequest('/payments', write)).rejects.toMatchObject({ ...doubt, brut: 'Connexion relay échouée' });
  });

  test('the facts of a refusal reach the page', async () => {
    const { server, apiRequest } = await start();
    const facts = { code: 'PLAFOND', plafonds: { max: 1 }, usages: { slips: 2 } };
    server.answer = () => ({ status: 409, body: { error: 'Plafond dépassé', motif: 3, ...facts } });
    const refusal = await apiRequest('/payments', write).catch((error: unknown) => error);
    expect(refusal).toMatchObject({ message: 'Plafond dépassé', ...facts });
    expect(refusal).not.toHaveProperty('motif');
  });
});

describe('the sign-in token', () => {
  /** The server computer accepts only the newest token, and each renewal once. */
  function renewing(server: Awaited<ReturnType<typeof start>>['server']) {
    let renewals = 0;
    server.answer = ({ path, headers, body }) => {
      const valid = renewals ? `access-${renewals}` : 'none yet';
      if (path !== '/api/auth/refresh') return { status: headers.Authorization === `Bearer ${valid}` ? 200 : 401 };
      const expected = renewals ? `refresh-${renewals}` : 'refresh-awa';
      if ((body as { refreshToken: string }).refreshToken !== expected) return { status: 401 };
      renewals++;
      return { status: 200, body: { token: `access-${renewals}`, refreshToken: `refresh-${renewals}` } };
    };
  }

  test('requests refused together share one renewal and are repeated once, unchanged', async () => {
    const { server, phone, apiRequest } = await start();
    renewing(server);
    await Promise.all([apiRequest('/payments', write), apiRequest('/clients')]);
    expect(server.paths().filter((path) => path === '/api/auth/refresh')).toHaveLength(1);
    const [first, second, ...more] = server.sent.filter(({ path }) => path === '/api/payments');
    expect(more).toEqual([]);
    expect(second).toEqual({ ...first, headers: { ...first?.headers, Authorization: 'Bearer access-1' } });
    expect(phone.local.get('zuvi.mobile.refreshToken')).toBe('refresh-1');
    expect(phone.local.get('zuvi.mobile.authTokenAt')).toBe(String(phone.now()));
  });

  test('a refusal that outlasts the renewal ends the session', async () => {
    const { server, phone, apiRequest, getLogoutReason } = await start();
    server.answer = ({ path }) =>
      path === '/api/auth/refresh' ? { status: 200, body: { token: 'access-2' } } : { status: 401 };
    await expect(apiRequest('/payments', write)).rejects.toMatchObject({ status: 401, message: EXPIRED });
    expect(server.paths()).toEqual(['/api/payments', '/api/auth/refresh', '/api/payments']);
    expect([...phone.local.keys()].sort()).toEqual([
      'zuvi.mobile.machineId',
      'zuvi.mobile.pairingToken',
      'zuvi.mobile.roomCode',
    ]);
    expect(getLogoutReason()).toBeNull();
  });

  test('an old token is renewed first, unless a sent write waits for its check', async () => {
    const { server, phone, apiRequest, noterHeureJeton } = await start();
    const { poserMarqueEcriture, effacerMarqueEcriture } = await import('./markerStorage');
    server.answer = () => ({ status: 200, body: { token: 'access-2' } });
    noterHeureJeton();
    const sentFor = async (ms: number) => {
      phone.jump(ms);
      server.sent.length = 0;
      await apiRequest('/clients');
      return server.paths();
    };
    // A clock that was set back makes no token old.
    expect(await sentFor(-HOUR)).toEqual(['/api/clients']);
    expect(await sentFor(21 * HOUR)).toEqual(['/api/clients']);
    const mark = 'zuvi.mobile.ecriture.payment.1';
    poserMarqueEcriture(mark, JSON.stringify({ envoye: true, creeLe: phone.now() - 11 * HOUR }));
    expect(await sentFor(1)).toEqual(['/api/clients']);
    effacerMarqueEcriture(mark);
    expect(await sentFor(0)).toEqual(['/api/auth/refresh', '/api/clients']);
    expect(await sentFor(0)).toEqual(['/api/clients']);
  });

  test.each([
    [403, false, undefined],
    [500, false, 'refresh-awa'],
    [200, false, 'refresh-awa'],
  ])('a renewal answered %i without a token', async (status, renewed, kept) => {
    const { server, phone, refreshAuthToken } = await start();
    server.answer = () => ({ status, body: {} });
    expect(await refreshAuthToken()).toBe(renewed);
    expect(phone.local.get('zuvi.mobile.refreshToken')).toBe(kept);
    expect(phone.local.get('zuvi.mobile.authToken')).toBe('access-awa');
    phone.local.delete('zuvi.mobile.authToken');
    server.sent.length = 0;
    expect(await refreshAuthToken()).toBe(false);
    expect(server.sent).toEqual([]);
  });
});

describe('an access that the server computer withdrew', () => {
  const revoked = { status: 400, body: { error: ' Invalid pairing token' } };

  test('a phone that was removed forgets its pairing and its session', async () => {
    const { server, apiRequest, getPairingToken, getAuthToken, getLogoutReason } = await start();
    server.answer = () => revoked;
    const message = expect.stringMatching(/^Ce téléphone a été retiré du serveur/);
    await expect(apiRequest('/_network/pair', { ...write, skipAuth: true })).rejects.toMatchObject({ message });
    expect([getPairingToken(), getAuthToken(), getLogoutReason()]).toEqual([null, null, 'pairingRevoked']);
  });

  test('a phone that was not paired is told so, and keeps what it has', async () => {
    const { pairing, ...stored } = { ...SIGNED_IN, pairing: '' };
    const { server, phone, apiRequest } = await start({ ...stored, 'zuvi.mobile.pairingToken': pairing });
    server.answer = () => ({ ...revoked, status: 401 });
    const message = 'Ce téléphone n’est pas (ou plus) appairé au serveur : saisissez le PIN du poste serveur';
    await expect(apiRequest('/clients')).rejects.toMatchObject({ message, status: 401 });
    expect(server.paths()).toEqual(['/api/clients']);
    expect(phone.local.get('zuvi.mobile.authToken')).toBe('access-awa');
  });

  test('a disabled account is signed out without a renewal, and told why', async () => {
    const { server, apiRequest, getLogoutReason, currentUser, msgCompteDesactive } = await start();
    server.answer = () => ({ status: 401, body: { error: 'User not found or disabled' } });
    await expect(apiRequest('/clients')).rejects.toMatchObject({ message: msgCompteDesactive });
    expect(server.paths()).toEqual(['/api/clients']);
    expect([getLogoutReason(), currentUser()]).toEqual(['accountDisabled', null]);
  });
});

describe('an answer that arrives in somebody else’s session', () => {
  test.each(['Token expired', 'User not found or disabled'])(
    'a write refused with "%s" is not repeated',
    async (error) => {
      const { server, phone, apiRequest, clearSession, openSession, getLogoutReason } = await start();
      const { answer, arrive } = late<{ status: number; body: unknown }>();
      server.answer = () => answer;
      const pending = apiRequest('/payments', write);
      clearSession();
      openSession(user('moussa'), 'access-moussa', 'refresh-moussa');
      arrive({ status: 401, body: { error } });
      await expect(pending).rejects.toMatchObject({ status: 401 });
      expect(server.paths()).toEqual(['/api/payments']);
      expect(phone.local.get('zuvi.mobile.authToken')).toBe('access-moussa');
      expect(getLogoutReason()).toBeNull();
    },
  );

  test('a renewal that was under way touches no other session, and what waited for it is not sent', async () => {
    const { server, phone, apiRequest, clearSession, openSession, noterHeureJeton } = await start();
    noterHeureJeton();
    phone.jump(21 * HOUR);
    const { answer, arrive } = late<{ status: number; body: unknown }>();
    server.answer = ({ path, headers, body }) => {
      if (path === '/api/auth/refresh') {
        const mine = (body as { refreshToken: string }).refreshToken === 'refresh-awa';
        return mine ? answer : { status: 200, body: { token: 'access-moussa-2' } };
      }
      return { status: headers.Authorization === 'Bearer access-moussa-2' ? 200 : 401 };
    };
    const pending = apiRequest('/payments', write);
    clearSession();
    openSession(user('moussa'), 'access-moussa', 'refresh-moussa');
    // The new user does not wait for the old one's renewal either.
    await apiRequest('/clients');
    arrive({ status: 200, body: { token: 'access-awa-2', refreshToken: 'refresh-awa-2' } });
    await expect(pending).rejects.toMatchObject({ status: 0, message: `Rien n’a été enregistré : ${EXPIRED}` });
    expect(server.paths()).not.toContain('/api/payments');
    expect(phone.local.get('zuvi.mobile.authToken')).toBe('access-moussa-2');
    expect(phone.local.get('zuvi.mobile.refreshToken')).toBe('refresh-moussa');
  });

  test('a renewal refused because another page made it first finds that page’s tokens', async () => {
    const { server, phone, refreshAuthToken } = await start();
    server.answer = () => {
      phone.local.set('zuvi.mobile.authToken', 'access-2').set('zuvi.mobile.refreshToken', 'refresh-2');
      return { status: 401 };
    };
    expect(await refreshAuthToken()).toBe(true);
    expect(phone.local.get('zuvi.mobile.refreshToken')).toBe('refresh-2');
  });

  test('a refusal of the old pairing leaves the new one', async () => {
    const { server, apiRequest, setPairingToken, getPairingToken, getLogoutReason, getAuthToken } = await start();
    server.answer = () => {
      setPairingToken('pairing-2');
      return { status: 403, body: { error: 'Client not authorized' } };
    };
    await expect(apiRequest('/clients')).rejects.toMatchObject({ status: 403 });
    expect([getPairingToken(), getAuthToken(), getLogoutReason()]).toEqual(['pairing-2', 'access-awa', null]);
  });
});
