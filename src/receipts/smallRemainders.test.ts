import { beforeEach, expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { attempt, receipt } from '../../tests/support/receipts';
import { installPlatform } from '../link/platform';
import { fixerSeuilPetitsRestes, REGLAGE_ARRONDI_PAR_DEFAUT } from '../slips/restesArrondi';
import type { Treasury } from '../treasury/treasuryRecord';
import type { OfflinePayment } from './offlinePayment';
import {
  bilanClassement,
  bilanPetitsRestes,
  bilanReverification,
  type ResultatPetitReste,
  resumePetitsRestes,
  sortCountedRemainders,
} from './remainderReports';
import {
  petitsRestesEligibles,
  planPetitsRestes,
  raisonBlocagePetitsRestes,
  rapprochementResume,
  restesComptesAClasser,
  type SmallRemainderContext,
} from './smallRemainders';

const USER = { id: 'awa', role: 'cashier' };
const setThreshold = (seuil: number) => fixerSeuilPetitsRestes({ ...REGLAGE_ARRONDI_PAR_DEFAUT, seuil });

beforeEach(() => {
  installPlatform(createPhone().platform);
  setThreshold(100);
});

/** A receipt of 30 060 of which 30 000 went into the cash box T1. */
const settled = (id: string, fields: Partial<OfflinePayment> = {}, treasuryId: string | undefined = 'T1') =>
  receipt(id, {
    amount: 30_060,
    reconciledAmount: 30_000,
    reconciliations: [attempt(`${id}-1`, { status: 'done', nuAmount: 30_000, embAmount: 0, treasuryId })],
    ...fields,
  });
const counted = { resteCompte: { montant: 60, vuLe: '' } };
const rounding = { id: 'R', montant: 60, treasuryId: 'T2', commenceLe: '' };

/** Amounts in sentences have narrow spaces. */
const read = (texts: readonly string[]) => texts.map((text) => text.replace(/[\u202f\u00a0]/g, ' '));

test.each<[string, OfflinePayment, 'small' | 'counted' | 'none', number?]>([
  ['60 below 100', settled('A'), 'small'],
  ['99.99 below 100', settled('A', { amount: 30_099.99 }), 'small'],
  ['a cent', settled('A', { amount: 30_000.01 }), 'small'],
  ['at the threshold', settled('A'), 'none', 60],
  ['nothing reconciled', receipt('A', { amount: 60 }), 'none'],
  ['nothing left', settled('A', { reconciledAmount: 30_060, status: 'reconciled' }), 'none'],
  ['an attempt under way', settled('A', { reconciliations: [attempt('A-2')] }), 'none'],
  ['its rounding under way', settled('A', { arrondiReste: { ...rounding, status: 'sending' } }), 'small'],
  ['its rounding done', settled('A', { arrondiReste: { ...rounding, status: 'done' } }), 'none'],
  ['counted at a closing', settled('A', counted), 'counted'],
  ['counted, and reconciled further since', settled('A', { ...counted, reconciledAmount: 30_010 }), 'small'],
  ['counted and classified', settled('A', { ...counted, resteClasse: { montant: 60, faitLe: '' } }), 'none'],
])('a small remainder: %s', (_, of, kind, threshold = 100) => {
  setThreshold(threshold);
  expect(petitsRestesEligibles([of])).toEqual(kind === 'small' ? [of] : []);
  expect(restesComptesAClasser([of])).toEqual(kind === 'counted' ? [of] : []);
});

const treasury = (id: string, fields: Partial<Treasury> = {}): Treasury => ({
  id,
  name: `Caisse ${id}`,
  type: 'cash',
  currency: 'MGA',
  balance: 0,
  assignedUserIds: ['awa'],
  isOpen: 1,
  openedByUserId: 'awa',
  ...fields,
});
const bank = (id: string) => treasury(id, { type: 'bank', isOpen: 0 });
const EUROS = treasury('T7', { currency: 'EUR' });

test.each<[string, OfflinePayment, Treasury[], string]>([
  ['the one that took the payment', settled('A'), [treasury('T0'), treasury('T1')], 'T1'],
  ['another, where that is closed', settled('A'), [treasury('T0'), treasury('T1', { isOpen: 0 })], 'T0'],
  [
    'the one of the settlement that was begun',
    settled('A', { arrondiReste: { ...rounding, status: 'sending' } }),
    [treasury('T1'), treasury('T2')],
    'T2',
  ],
  [
    'none of his own',
    settled('A'),
    [treasury('T1', { openedByUserId: 'hery' })],
    '60 Ar (Épicerie Soa) : aucune caisse utilisable pour ce mode de paiement — ouvrez votre caisse.',
  ],
  [
    'one bank account of two',
    settled('A', { method: 'check' }),
    [bank('B1'), bank('B2')],
    '60 Ar (Épicerie Soa) : plusieurs caisses possibles pour ce mode de paiement — rapprochez ce reste sur un bordereau, en choisissant la caisse.',
  ],
  [
    'one in euros, which took the payment',
    settled('A', {}, 'T7'),
    [treasury('T1'), { ...EUROS, assignedUserIds: [] }],
    '60 Ar (Épicerie Soa) : la caisse « Caisse T7 » est dans une devise à centimes, ce reste ne se solde pas en gain d’arrondi.',
  ],
])('the cash box of a remainder: %s', (_, rec, treasuries, expected) => {
  const { lignes, exclus, total, aCentimes } = planPetitsRestes([rec], treasuries, USER, null);
  expect([...lignes.map(({ caisse }) => caisse.id), ...read(exclus)]).toEqual([expected]);
  expect(total).toBe(lignes.length > 0 ? 60 : 0);
  expect(aCentimes).toEqual(expected.includes('centimes') ? ['A'] : []);
});

test('the user confirms a plan by cash box, with what is left out', () => {
  const receipts = [settled('A'), settled('B', { amount: 30_000.5 }, 'T2'), settled('C')];
  const outside = [settled('D', { method: 'mobile_money' }), settled('E', { method: 'mobile_money' })];
  const plan = planPetitsRestes([...receipts, ...outside], [treasury('T1'), treasury('T2')], USER, null);
  expect(read(resumePetitsRestes(plan))).toEqual([
    'Petits restes à solder : 3, 120,50 Ar en tout. Chaque reste entre dans sa caisse comme gain d’arrondi (une ligne tracée par encaissement, au journal).',
    'Caisse « Caisse T1 » : 2 — 120 Ar',
    'Caisse « Caisse T2 » : 1 — 0,50 Ar',
    'Petits restes sans caisse utilisable : 2, 120 Ar — ouvrez votre caisse.',
  ]);
});

test('the server computer is told the last sessions, their latest time and the cash box that was paid', () => {
  const done = (n: number, fields = {}) =>
    attempt(`A-${n}`, { status: 'done', reconciledAt: `2027-01-${String(n).padStart(2, '0')}`, ...fields });
  const reconciliations = Array.from({ length: 22 }, (_, n) => done(n + 1, { treasuryId: 'T1' }));
  reconciliations.push(done(3, { sessionId: '', nuAmount: 0, embAmount: 0, treasuryId: 'T2' }), attempt('A-99'));
  const { sessions, le, caisseId } = rapprochementResume(receipt('A', { reconciliations }));
  expect([sessions.length, sessions[0], sessions.at(-1), le, caisseId]).toEqual([
    20,
    'A-3',
    'A-22',
    '2027-01-22',
    'T1',
  ]);
  expect(rapprochementResume(receipt('A'))).toEqual({ sessions: [] });
});

test('nothing is settled without the setting, the version and the cash boxes', () => {
  const able: SmallRemainderContext = {
    reglage: { ...REGLAGE_ARRONDI_PAR_DEFAUT, enabled: true },
    capacite: true,
    classement: true,
    caisses: [],
  };
  expect(raisonBlocagePetitsRestes(able)).toBeNull();
  const reasons: [Partial<SmallRemainderContext>, string][] = [
    [{ reglage: null, capacite: null, caisses: null }, 'n’a pas pu être lu :'],
    [{ reglage: REGLAGE_ARRONDI_PAR_DEFAUT, capacite: null }, 'n’est pas activé'],
    [{ capacite: null, caisses: null }, 'La version du poste serveur n’a pas pu être lue'],
    [{ capacite: false }, 'd’une version d’avant la 2.0.33'],
    [{ caisses: null }, 'La liste des caisses'],
  ];
  for (const [missing, reason] of reasons) {
    expect(raisonBlocagePetitsRestes({ ...able, ...missing })).toContain(reason);
  }
});

test('remainders counted at a closing are classified where the server computer can, below the threshold', () => {
  const of = [settled('A', counted), settled('B', { amount: 30_150, resteCompte: { montant: 150, vuLe: '' } })];
  const able = sortCountedRemainders(of, true);
  expect(able.aClasser).toEqual([of[0]]);
  expect(read(able.lignes).map((line) => line.slice(0, 100))).toEqual([
    'Petits restes déjà comptés à une clôture de caisse : 1, 60 Ar — ils seront classés « compté à la clô',
    'Petits restes déjà comptés à une clôture de caisse, au seuil du solde automatique (100 Ar) ou au-des',
  ]);
  const unable = sortCountedRemainders(of, null);
  expect(unable.aClasser).toEqual([]);
  expect(read(unable.lignes)).toEqual([expect.stringContaining(': 2, 210 Ar — le poste serveur est d’une version')]);
});

test('the report groups refusals by their reason', () => {
  const result = (issue: ResultatPetitReste['issue'], raison?: string): ResultatPetitReste => ({
    recordId: 'A',
    montant: 60,
    client: 'Soa',
    issue,
    raison,
  });
  const report = bilanPetitsRestes([
    result('refuse', 'Caisse fermée.\n Réessayez. \n'),
    result('fait'),
    result('refuse', 'Refusé'),
    result('refuse', 'Caisse fermée.\n Réessayez. \n'),
    result('incertain'),
    result('compte'),
  ]);
  expect(read(report.map(({ cle, texte, alerte }) => `${cle}${alerte ? '!' : ''} ${texte.slice(0, 45)}`))).toEqual([
    'faits Petits restes soldés : 1, 60 Ar en gain d’arr',
    'refus-1! Petits restes non soldés : 2, 120 Ar :',
    'refus-1-0! Caisse fermée.',
    'refus-1-1! Réessayez.',
    'refus-2! 60 Ar (Soa) non soldé :',
    'refus-2-0! Refusé',
    'comptes! Petits restes déjà comptés à une clôture de c',
    'incertains! 60 Ar (Soa) : la réponse du serveur s’est per',
  ]);
  expect(bilanClassement([result('classe'), result('refuse', 'Non')]).map(({ cle }) => cle)).toEqual([
    ...['classes', 'classe-refus-1', 'classe-refus-1-0'],
  ]);
  const [one] = bilanReverification({ faits: [result('fait')], absents: [] });
  expect(one?.texte).toBe('Petit reste soldé : 60\u00a0Ar (Soa), gain d’arrondi.');
});
