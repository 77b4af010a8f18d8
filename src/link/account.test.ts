import { describe, expect, test, vi } from 'vitest';
import { late, SIGNED_IN, startWithAnswers } from '../../tests/support/serverAnswers';

async function start(stored?: Record<string, string>) {
  const server = await startWithAnswers(stored);
  return { server, phone: server.phone, ...(await import('./account')), ...(await import('./session')) };
}

const awa = { id: 'awa', username: 'awa', role: 'cashier' };

test('a phone pairs with the PIN as typed, and keeps the token', async () => {
  const { server, phone, pairPhone } = await start({ 'zuvi.mobile.roomCode': 'ERP-ABCDE-FGHJK' });
  server.answer = () => ({ status: 200, body: { success: false, error: 'Trop de téléphones' } });
  await expect(pairPhone('0123')).rejects.toThrow('Trop de téléphones');
  server.answer = () => ({ status: 200, body: { success: true } });
  await expect(pairPhone('0123')).rejects.toThrow('Pairing échoué');
  expect(phone.local.has('zuvi.mobile.pairingToken')).toBe(false);

  server.answer = () => ({ status: 200, body: { success: true, token: 'pairing-1' } });
  const { machineId } = await pairPhone('0123');
  expect(phone.local.get('zuvi.mobile.pairingToken')).toBe('pairing-1');
  expect(server.sent[2]).toMatchObject({
    path: '/api/_network/pair',
    body: { machineId, pin: '0123', clientName: 'ZUVI Mobile', modele: 'SM-A107F' },
  });

  phone.local.delete('zuvi.mobile.roomCode');
  await expect(pairPhone('0123')).rejects.toThrow('ID serveur non configuré');
});

test('a sign-in fills the session with what the server computer tells', async () => {
  const { server, phone, login, setLogoutReason, getLogoutReason } = await start();
  server.answer = () => ({ status: 403, body: { error: 'Account is disabled' } });
  await expect(login('awa', 'x')).rejects.toMatchObject({
    status: 403,
    message: 'Ce compte est désactivé. Demandez à un administrateur de le réactiver.',
    brut: 'Account is disabled',
  });
  server.answer = () => ({ status: 200, body: { ...awa } });
  await expect(login('awa', 'x')).rejects.toThrow('Réponse serveur invalide (token manquant)');

  setLogoutReason('accountDisabled');
  server.answer = () => ({ status: 200, body: { ...awa, token: 'access-2', modules: ['slips'] } });
  const user = { ...awa, fullName: 'awa', warehouseIds: [], modules: ['slips'] };
  expect(await login('awa', 'x')).toEqual(user);
  expect(JSON.parse(phone.local.get('zuvi.mobile.user') ?? '')).toEqual(user);
  expect(phone.local.get('zuvi.mobile.authToken')).toBe('access-2');
  expect(phone.local.has('zuvi.mobile.refreshToken')).toBe(false);
  expect(getLogoutReason()).toBeNull();
});

test('a full reset leaves only the machine id, the language, writes in doubt and what other pages keep', async () => {
  const kept = { 'zuvi.mobile.machineId': 'a1'.repeat(16), zuviMobile_langue: 'de', 'zuvi.receipts': '[1]' };
  const { phone, reinitialiserTelephone } = await start({
    ...SIGNED_IN,
    ...kept,
    'zuvi.mobile.warehouseId': 'W1',
    'zuvi.mobile.logoutReason': 'pairingRevoked',
    'zuvi.mobile.chemin': 'wifi',
    'zuvi.mobile.wifiLocal': '{}',
    'zuvi.mobile.wifiOublie': 'f'.repeat(64),
  });
  const { poserMarqueEcriture } = await import('./markerStorage');
  const inDoubt = { 'zuvi.mobile.ecriture.payment.1': JSON.stringify({ envoye: true, creeLe: phone.now() }) };
  for (const [key, text] of Object.entries(inDoubt)) poserMarqueEcriture(key, text);
  reinitialiserTelephone();
  expect(Object.fromEntries(phone.local)).toEqual({
    ...kept,
    ...inDoubt,
    'zuvi.mobile.ecritures.seq': expect.any(String),
  });
  expect(phone.sockets).toEqual([]);
});

test('a ping tells the mode, or why there was no answer', async () => {
  const { server, pingServer } = await start();
  server.answer = () => ({ status: 200, body: { ok: true, mode: 'server' } });
  expect(await pingServer()).toEqual({ ok: true, mode: 'server' });
  server.answer = () => ({ status: 500, body: { error: 'Local server error' } });
  expect(await pingServer()).toEqual({ ok: false, error: expect.stringMatching(/^Le poste serveur ne répond pas/) });
});

describe('back in the foreground', () => {
  async function startListening() {
    const phoneLink = await start();
    const updated = vi.fn();
    phoneLink.phone.platform.on('zuvi.user.updated', updated);
    phoneLink.watchUserReturn();
    const comeBack = async (afterMs: number) => {
      await phoneLink.phone.setVisible(false);
      phoneLink.phone.jump(afterMs);
      await phoneLink.phone.setVisible(true);
    };
    return { ...phoneLink, updated, comeBack };
  }

  test('the user is read again every 5 minutes, sooner after a failure', async () => {
    const { server, comeBack } = await startListening();
    server.answer = () => ({ status: 500 });
    await comeBack(0);
    server.answer = () => ({ status: 200, body: awa });
    await comeBack(100_000);
    await comeBack(100_000);
    expect(server.paths()).toEqual(['/api/auth/me', '/api/auth/me']);
    await comeBack(200_000);
    expect(server.sent).toHaveLength(3);
  });

  test('new rights are stored and told; a new name alone is not', async () => {
    const { server, updated, comeBack, currentUser } = await startListening();
    server.answer = () => ({ status: 200, body: { ...awa, fullName: 'Awa Diop' } });
    await comeBack(0);
    expect(updated).not.toHaveBeenCalled();
    server.answer = () => ({ status: 200, body: { ...awa, fullName: 'Awa Diop', modules: ['slips'] } });
    await comeBack(300_000);
    expect(updated).toHaveBeenCalledOnce();
    expect(currentUser()).toEqual({ ...awa, fullName: 'Awa Diop', warehouseIds: [], modules: ['slips'] });
  });

  test('rights that arrive after another sign-in are not given to the next user', async () => {
    const { server, updated, comeBack, currentUser, clearSession, openSession } = await startListening();
    const { answer, arrive } = late<{ status: number; body: unknown }>();
    server.answer = () => answer;
    await comeBack(0);
    const moussa = { ...awa, id: 'moussa', fullName: 'Moussa', warehouseIds: ['W2'], modules: null };
    clearSession();
    openSession(moussa, 'access-moussa');
    arrive({ status: 200, body: { ...awa, role: 'admin' } });
    await server.phone.settle();
    expect(currentUser()).toEqual(moussa);
    expect(updated).not.toHaveBeenCalled();
  });
});
