import { beforeEach, expect, test, vi } from 'vitest';
import { asNative } from '../../dev-server/browser/lanBridge';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installerPlateforme } from '../link/plateforme';
import { demanderDeverrouillage, ouvrirEcranProtege, pontEcranPresent } from './pontEcran';

let phone: TestPhone;
const deverrouiller = vi.fn();
const annuler = vi.fn();
const pont = (autres: object = {}) => asNative({ version: () => '1', deverrouiller, annuler, ...autres });

beforeEach(() => {
  vi.resetAllMocks();
  phone = createPhone();
  phone.bridges.ZuviEcran = pont();
  installerPlateforme(phone.plateforme);
});

/** Starts a check and gives the id by which the bridge answers it. */
function demander() {
  const resultat = demanderDeverrouillage();
  return { resultat, callId: deverrouiller.mock.lastCall?.[0] as string };
}

test.each([
  [{ ok: true }, { ok: true }],
  [
    { ok: false, code: 'VERROUILLE' },
    { ok: false, code: 'VERROUILLE' },
  ],
  [
    { ok: false, code: 'DELAI' },
    { ok: false, code: 'ECHEC' },
  ],
  [{ ok: 'true' }, { ok: false, code: 'ECHEC' }],
])('the answer %j counts for its own call, as an object or as text', async (reponse, attendu) => {
  for (const ecrire of [(detail: object) => detail, JSON.stringify]) {
    const { resultat, callId } = demander();
    expect(callId).toMatch(/^ecr-[0-9a-f]{16}$/);
    for (const autre of [{ callId: 'ecr-0', ok: true }, '', '{', null]) phone.emit('zuvi-ecran', autre);
    phone.emit('zuvi-ecran', ecrire({ callId, ...reponse }));
    phone.emit('zuvi-ecran', { callId, ok: true });
    expect(await resultat).toEqual(attendu);
  }
  expect(phone.timers()).toBe(0);
});

test('a check without an answer is withdrawn after two minutes', async () => {
  const { resultat, callId } = demander();
  await phone.advance(119_999);
  expect(annuler).not.toHaveBeenCalled();
  await phone.advance(1);
  expect(annuler).toHaveBeenCalledWith(callId);
  expect(await resultat).toEqual({ ok: false, code: 'DELAI' });
});

test('a bridge that fails or is missing never passes for a check or a protected screen', async () => {
  const refuser = () => {
    throw new Error('Refused');
  };
  phone.bridges.ZuviEcran = pont({ deverrouiller: refuser, ouvrir: refuser });
  expect(await demanderDeverrouillage()).toEqual({ ok: false, code: 'ECHEC' });
  expect(ouvrirEcranProtege()).toBe(false);
  for (const autre of [undefined, {}, pont({ version: () => 0 }), pont({ version: refuser })]) {
    phone.bridges.ZuviEcran = autre;
    expect(pontEcranPresent()).toBe(false);
    expect(ouvrirEcranProtege()).toBe(false);
    expect(await demanderDeverrouillage()).toEqual({ ok: false, code: 'PONT_INDISPONIBLE' });
  }
});
