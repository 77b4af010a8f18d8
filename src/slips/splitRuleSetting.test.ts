import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

const SINCE = Date.UTC(2026, 10, 5, 8);
const answer = { id: 'settlementSplitRuleSince', value: '2026-11-05T08:00:00Z' };

async function start() {
  vi.resetModules();
  const phone = createPhone();
  const { installPlatform } = await import('../link/platform');
  installPlatform(phone.platform);
  const { clearCaches } = await import('../kit/reads/caches');
  return { phone, clearCaches, ...(await import('./splitRuleSetting')) };
}

beforeEach(() => void apiRequest.mockReset());

test('the setting is read once for all who ask, and outlives the session but not the server computer', async () => {
  const { loadSplitRuleSince, splitRuleSinceCache, clearCaches } = await start();
  apiRequest.mockResolvedValue(answer);
  const both = await Promise.all([loadSplitRuleSince(), loadSplitRuleSince()]);
  clearCaches('sessionEnd');
  expect([...both, await loadSplitRuleSince()]).toEqual(Array(3).fill({ ok: true, value: SINCE }));
  expect(apiRequest.mock.calls).toEqual([['/settings/settlementSplitRuleSince']]);

  clearCaches('otherServer');
  expect(splitRuleSinceCache()).toBeNull();
});

test('a read that began at the former server computer tells nothing about the new one', async () => {
  const { loadSplitRuleSince, splitRuleSinceCache, clearCaches } = await start();
  let answerLate = (_: unknown) => {};
  apiRequest.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve))).mockResolvedValueOnce({ value: '' });
  const former = loadSplitRuleSince();
  clearCaches('otherServer');
  const { openSession } = await import('../link/session');
  openSession({ id: 'U1', username: 'u', fullName: 'U', role: 'admin', warehouseIds: [], modules: [] }, 'token');
  const current = loadSplitRuleSince();
  answerLate(answer);
  expect([await former, await current]).toEqual([
    { ok: true, value: SINCE },
    { ok: true, value: null },
  ]);
  expect(splitRuleSinceCache()).toEqual({ value: null });
});

test('a missing setting is an answer, a failure is none', async () => {
  const { phone, loadSplitRuleSince, splitRuleSinceCache, msgRegleIllisible } = await start();
  apiRequest.mockRejectedValue(new Error(' Lien coupé '));
  const failed = loadSplitRuleSince();
  await phone.advance(1_600);
  expect(await failed).toEqual({ ok: false, error: 'Lien coupé' });
  expect([apiRequest.mock.calls.length, splitRuleSinceCache()]).toEqual([3, null]);
  expect(msgRegleIllisible('Lien coupé')).toBe(
    "Date de la nouvelle règle NU / Emballage illisible (Lien coupé) : soldes NU / Emballage calculés selon l'ancienne règle (1.3.68).",
  );

  apiRequest.mockReset().mockRejectedValue({ status: 404 });
  expect(await loadSplitRuleSince()).toEqual({ ok: true, value: null });
  expect([apiRequest.mock.calls.length, splitRuleSinceCache()]).toEqual([1, { value: null }]);
});

test.each([
  [answer, SINCE],
  [{ value: 'soon', since: 5, name: '2026-11-05T08:00Z' }, SINCE],
  [{ ...answer, id: 'other' }, null],
  [{ id: 'settlementSplitRuleSince' }, null],
  ['2026-11-05T08:00:00Z', null],
  [null, null],
])('the answer %o holds the instant %s', async (value, expected) => {
  const { dateReglageDepuis } = await start();
  expect(dateReglageDepuis(value)).toBe(expected);
});
