import { beforeEach, expect, test, vi } from 'vitest';
import { asNative } from '../../dev-server/browser/lanBridge';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { demanderDeverrouillage, ouvrirEcranProtege, pontEcranPresent } from './pontEcran';

let phone: TestPhone;
const deverrouiller = vi.fn();
const annuler = vi.fn();
const bridge = (others: object = {}) => asNative({ version: () => '1', deverrouiller, annuler, ...others });

beforeEach(() => {
  vi.resetAllMocks();
  phone = createPhone();
  phone.bridges.ZuviEcran = bridge();
  installPlatform(phone.platform);
});

/** Starts a check and gives the id by which the bridge answers it. */
function ask() {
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
])('the answer %j counts for its own call, as an object or as text', async (answer, expected) => {
  for (const write of [(detail: object) => detail, JSON.stringify]) {
    const { resultat, callId } = ask();
    expect(callId).toMatch(/^ecr-[0-9a-f]{16}$/);
    for (const other of [{ callId: 'ecr-0', ok: true }, '', '{', null]) phone.emit('zuvi-ecran', other);
    phone.emit('zuvi-ecran', write({ callId, ...answer }));
    phone.emit('zuvi-ecran', { callId, ok: true });
    expect(await resultat).toEqual(expected);
  }
  expect(phone.timers()).toBe(0);
});

test('a check without an answer is withdrawn after two minutes', async () => {
  const { resultat, callId } = ask();
  await phone.advance(119_999);
  expect(annuler).not.toHaveBeenCalled();
  await phone.advance(1);
  expect(annuler).toHaveBeenCalledWith(callId);
  expect(await resultat).toEqual({ ok: false, code: 'DELAI' });
});

test('a bridge that fails or is missing never passes for a check or a protected screen', async () => {
  const refuse = () => {
    throw new Error('Refused');
  };
  phone.bridges.ZuviEcran = bridge({ deverrouiller: refuse, ouvrir: refuse });
  expect(await demanderDeverrouillage()).toEqual({ ok: false, code: 'ECHEC' });
  expect(ouvrirEcranProtege()).toBe(false);
  for (const other of [undefined, {}, bridge({ version: () => 0 }), bridge({ version: refuse })]) {
    phone.bridges.ZuviEcran = other;
    expect(pontEcranPresent()).toBe(false);
    expect(ouvrirEcranProtege()).toBe(false);
    expect(await demanderDeverrouillage()).toEqual({ ok: false, code: 'PONT_INDISPONIBLE' });
  }
});
