import { beforeEach, expect, test } from 'vitest';
import { type Answer, late, SIGNED_IN, startWithAnswers } from '../../tests/support/serverAnswers';

type Server = Awaited<ReturnType<typeof startWithAnswers>>;

const MANAGER = JSON.stringify({ id: 'chef', role: 'manager ', warehouseIds: [], modules: null });
const balance = (treasuryBalance: number): Answer => ({ status: 200, body: { treasuryBalance } });

let server: Server;
/** The dashboard reads sent so far, for the test to answer. */
let readings: ReturnType<typeof late<Answer>>[];

async function open(stored = SIGNED_IN) {
  server = await startWithAnswers(stored);
  server.answer = ({ path }) => {
    if (path.endsWith('/overdue')) return { status: 200, body: { overdueInvoices: [{ id: 'F1' }] } };
    const reading = late<Answer>();
    readings.push(reading);
    return reading.answer;
  };
  return (await import('./dashboardReader')).createDashboardReader();
}

beforeEach(() => {
  readings = [];
});

test('a failed refresh keeps the last reading; only the latest one counts', async () => {
  const { chargerTableau, read } = await open();
  const first = chargerTableau();
  const second = chargerTableau();
  readings[1]!.arrive(balance(2));
  await second;
  readings[0]!.arrive({ status: 500, body: { error: 'Trop tard' } });
  await first;
  expect(read()).toMatchObject({ lecture: { tableau: { treasuryBalance: 2 } }, erreur: null, enCours: false });

  for (const [answer, erreur] of [
    [{ status: 400, body: { error: 'Base occupée.' } }, 'Base occupée'],
    [{ status: 200, body: null }, 'Erreur de lecture'],
  ] as const) {
    const next = chargerTableau();
    expect(read().enCours).toBe(true);
    readings.at(-1)!.arrive(answer);
    await next;
    expect(read()).toMatchObject({ lecture: { tableau: { treasuryBalance: 2 } }, erreur, enCours: false });
  }
  expect(server.paths().every((path) => path === '/api/_operations/dashboard')).toBe(true);
});

test('overdue invoices are read beside the dashboard by those who may, and again by themselves', async () => {
  const { chargerTableau, chargerRetards, read, leave } = await open({ ...SIGNED_IN, 'zuvi.mobile.user': MANAGER });
  const respond = server.answer;
  server.answer = (request) =>
    request.path.endsWith('/overdue') ? { status: 400, body: { error: 'Base occupée…' } } : respond(request);
  void chargerTableau();
  await server.phone.settle();
  expect(read().retards).toEqual({ etat: 'erreur', message: 'Base occupée' });

  server.answer = respond;
  await chargerRetards();
  expect(read()).toMatchObject({ enCours: true, retards: { etat: 'ok', retards: [{ id: 'F1' }] } });

  leave();
  readings[0]!.arrive(balance(1));
  await server.phone.settle();
  expect(read().lecture).toBeNull();
});
