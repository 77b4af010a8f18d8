import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import type { Relire, SuiviVerrou } from './verrous';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

const AUTRE = { userName: 'Lova', stationName: 'Poste 2', lockedAt: '2027-01-04T14:05:00' };
const libre = { acquired: true };
const pris = { acquired: false, lockedBy: AUTRE };

let phone: TestPhone;
let verrous: typeof import('./verrous');
/** The paths called so far, without "/_locks/". */
let appels: string[];

async function demarrer() {
  vi.resetModules();
  const { installerPlateforme } = await import('../link/plateforme');
  installerPlateforme(phone.plateforme);
  verrous = await import('./verrous');
}

beforeEach(async () => {
  phone = createPhone();
  appels = [];
  apiRequest.mockReset();
  await demarrer();
});

/** Each acquire takes the next answer; the last one stays. */
function repondre(...reponses: (object | Error | Promise<object>)[]) {
  apiRequest.mockImplementation(async (path: string) => {
    appels.push(path.replace('/_locks/', ''));
    if (path.endsWith('release')) return {};
    const reponse = reponses.length > 1 ? reponses.shift() : reponses[0];
    if (reponse instanceof Error) throw reponse;
    return reponse;
  });
}

function ouvrir(relire?: Relire) {
  let suivi: SuiviVerrou = verrous.SANS_VERROU;
  const verrou = verrous.tenirVerrou(
    'client',
    'C1',
    (etat) => {
      suivi = etat;
    },
    () => relire,
  );
  return { ...verrou, suivi: () => suivi, formulaire: () => verrous.placeDuFormulaire(suivi) };
}

describe('a lock', () => {
  test('is renewed every 30 s and on return to the foreground, never in the background', async () => {
    repondre(libre);
    const editeur = ouvrir();
    await phone.advance(60_000);
    expect(appels).toHaveLength(3);
    expect(editeur.suivi()).toMatchObject({ locked: true, acquired: true, readOnly: false });

    await phone.setVisible(false);
    await phone.advance(300_000);
    expect(appels).toHaveLength(3);
    await phone.setVisible(true);
    expect(appels).toHaveLength(4);

    editeur.liberer();
    await phone.advance(60_000);
    expect(appels.slice(4)).toEqual(['release']);
  });

  test('taken by another station covers the form; a record that was busy from the start hides it', async () => {
    repondre(libre, pris);
    const tenu = ouvrir();
    await phone.advance(30_000);
    expect(tenu.suivi()).toMatchObject({ readOnly: true, perdu: true, lockedBy: AUTRE });
    expect(tenu.formulaire()).toBe('visible');

    repondre(pris, libre);
    const refuse = ouvrir();
    await phone.settle();
    expect(refuse.suivi().perdu).toBeFalsy();
    expect(refuse.formulaire()).toBe('absent');
    await phone.advance(30_000);
    expect(refuse.formulaire()).toBe('visible');
  });

  test('that no answer confirms leaves the form open, and says so until one does', async () => {
    repondre(new Error('Lien coupé'), libre, new Error('Lien coupé'));
    const editeur = ouvrir();
    await phone.settle();
    expect(editeur.suivi()).toMatchObject({ locked: false, sansVerrou: true });
    await phone.advance(30_000);
    expect(editeur.suivi().sansVerrou).toBeUndefined();
    await phone.advance(30_000);
    expect(editeur.suivi()).toMatchObject({ acquired: true, sansVerrou: true });
  });

  test('an answer that names no holder blocks nobody', async () => {
    repondre({ acquired: false });
    const editeur = ouvrir();
    await phone.settle();
    expect([editeur.suivi().readOnly, editeur.formulaire()]).toEqual([true, 'visible']);
  });
});

describe('a form whose record another station held meanwhile', () => {
  /** Opened without a link, filled in, then found busy; the lock comes 30 s later. */
  async function bloquerPuisObtenir(relire: Relire | undefined, touche: boolean) {
    repondre(new Error('Lien coupé'), pris, libre);
    const editeur = ouvrir(relire);
    await phone.settle();
    if (touche) editeur.entamer();
    await phone.advance(30_000);
    expect(editeur.formulaire()).toBe(touche ? 'masque' : 'absent');
    await phone.advance(30_000);
    return editeur;
  }

  test.each([
    ['unchanged', async () => false, true, 'free'],
    ['changed', async () => true, true, 'lost'],
    ['unreadable', () => Promise.reject(new Error('Lien coupé')), true, 'lost'],
    ['not asked for', undefined, true, 'free'],
    ['changed, the form untouched', async () => true, false, 'free'],
    ['unreadable, the form untouched', () => Promise.reject(new Error('Lien coupé')), false, 'blocked'],
  ])('the record read again is %s', async (_cas, relire, touche, issue) => {
    const editeur = await bloquerPuisObtenir(relire, touche);
    const { readOnly, perdu } = editeur.suivi();
    expect(readOnly ? (perdu ? 'lost' : 'blocked') : 'free').toBe(issue);

    // What is lost stays lost, whatever the next renewals answer.
    await phone.advance(60_000);
    if (issue === 'lost') expect(editeur.suivi().perdu).toBe(true);
  });

  test('is found out of date after a long time in the background, when the lock had lapsed', async () => {
    repondre(libre);
    const relire = vi.fn(async () => true);
    const editeur = ouvrir(relire);
    await phone.advance(60_000);
    expect(relire).not.toHaveBeenCalled();
    await phone.setVisible(false);
    await phone.advance(600_000);
    await phone.setVisible(true);
    expect(editeur.suivi()).toMatchObject({ readOnly: true, perdu: true });
  });
});

describe('the calls for one record keep their order', () => {
  test('a release waits for the lock that is still being asked for', async () => {
    let arriver = (_reponse: object) => {};
    repondre(new Promise<object>((resolve) => (arriver = resolve)));
    ouvrir().liberer();
    await phone.settle();
    expect(appels).toEqual(['acquire']);
    arriver(libre);
    await phone.settle();
    expect(appels).toEqual(['acquire', 'release']);
  });

  test('a form that opens again at once keeps the lock; later, it waits for the release', async () => {
    repondre(libre);
    const premier = ouvrir();
    await phone.settle();
    premier.liberer();
    const deuxieme = ouvrir();
    await phone.settle();
    expect(appels).toEqual(['acquire', 'acquire']);

    let liberer = () => {};
    apiRequest.mockImplementation((path: string) => {
      appels.push(path.replace('/_locks/', ''));
      return path.endsWith('release') ? new Promise<void>((resolve) => (liberer = resolve)) : Promise.resolve(libre);
    });
    deuxieme.liberer();
    await phone.settle();
    ouvrir();
    await phone.settle();
    expect(appels.slice(2)).toEqual(['release']);
    liberer();
    await phone.settle();
    expect(appels.slice(2)).toEqual(['release', 'acquire']);
  });
});

test('a phone keeps its station id, and the name of its user', async () => {
  const station = verrous.getStationId();
  expect(station).toMatch(/^mobile-\d+-[0-9a-z]{1,6}$/);
  expect(verrous.getStationName()).toBe('Mobile');
  await demarrer();
  expect(verrous.getStationId()).toBe(station);
  phone.local.set('zuvi.mobile.user', JSON.stringify({ fullName: '', username: 'lova' }));
  expect(verrous.getStationName()).toBe('Mobile · lova');
});

test('a phone whose storage refuses releases under the name that took the lock', () => {
  phone.plateforme.local.ecrire = () => {
    throw new Error('QuotaExceededError');
  };
  expect(verrous.getStationId()).toBe(verrous.getStationId());
});
