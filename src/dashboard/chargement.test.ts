import { beforeEach, expect, test } from 'vitest';
import { type Answer, late, SIGNED_IN, startWithAnswers } from '../../tests/support/serverAnswers';

type Serveur = Awaited<ReturnType<typeof startWithAnswers>>;

const CHEF = JSON.stringify({ id: 'chef', role: 'manager ', warehouseIds: [], modules: null });
const solde = (treasuryBalance: number): Answer => ({ status: 200, body: { treasuryBalance } });

let serveur: Serveur;
/** The dashboard reads sent so far, for the test to answer. */
let lectures: ReturnType<typeof late<Answer>>[];

async function ouvrir(stockage = SIGNED_IN) {
  serveur = await startWithAnswers(stockage);
  serveur.answer = ({ path }) => {
    if (path.endsWith('/overdue')) return { status: 200, body: { overdueInvoices: [{ id: 'F1' }] } };
    const lecture = late<Answer>();
    lectures.push(lecture);
    return lecture.answer;
  };
  return (await import('./chargement')).creerChargement();
}

beforeEach(() => {
  lectures = [];
});

test('a failed refresh keeps the last reading; only the latest one counts', async () => {
  const { chargerTableau, lire } = await ouvrir();
  const premiere = chargerTableau();
  const deuxieme = chargerTableau();
  lectures[1]!.arrive(solde(2));
  await deuxieme;
  lectures[0]!.arrive({ status: 500, body: { error: 'Trop tard' } });
  await premiere;
  expect(lire()).toMatchObject({ lecture: { tableau: { treasuryBalance: 2 } }, erreur: null, enCours: false });

  for (const [reponse, erreur] of [
    [{ status: 400, body: { error: 'Base occupée.' } }, 'Base occupée'],
    [{ status: 200, body: null }, 'Erreur de lecture'],
  ] as const) {
    const suivante = chargerTableau();
    expect(lire().enCours).toBe(true);
    lectures.at(-1)!.arrive(reponse);
    await suivante;
    expect(lire()).toMatchObject({ lecture: { tableau: { treasuryBalance: 2 } }, erreur, enCours: false });
  }
  expect(serveur.paths().every((path) => path === '/api/_operations/dashboard')).toBe(true);
});

test('overdue invoices are read beside the dashboard by those who may, and again by themselves', async () => {
  const { chargerTableau, chargerRetards, lire, quitter } = await ouvrir({ ...SIGNED_IN, 'zuvi.mobile.user': CHEF });
  const repondre = serveur.answer;
  serveur.answer = (requete) =>
    requete.path.endsWith('/overdue') ? { status: 400, body: { error: 'Base occupée…' } } : repondre(requete);
  void chargerTableau();
  await serveur.phone.settle();
  expect(lire().retards).toEqual({ etat: 'erreur', message: 'Base occupée' });

  serveur.answer = repondre;
  await chargerRetards();
  expect(lire()).toMatchObject({ enCours: true, retards: { etat: 'ok', retards: [{ id: 'F1' }] } });

  quitter();
  lectures[0]!.arrive(solde(1));
  await serveur.phone.settle();
  expect(lire().lecture).toBeNull();
});
