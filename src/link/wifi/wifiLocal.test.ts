import { pbkdf2Sync } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { CERTIFICATE, wifiConfig } from '../../../tests/support/wifi';
import { CONTROL_CODE_ROUNDS, CONTROL_CODE_SALT } from '../buildSettings';
import { installPlatform, platform } from '../platform';
import {
  codeDeControle,
  ecrireChemin,
  enregistrerWifiLocal,
  keepForgottenWifi,
  lireChemin,
  lireWifiLocal,
  parseAdresseWifi,
  readForgottenWifi,
} from './wifiLocal';
import { msgInvalidAddress, msgPublicAddress } from './wifiTexts';

const realDerivation = platform.pbkdf2;
let phone: TestPhone;

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
});

test.each([
  ['192.168.1.10', '192.168.1.10', 3443],
  [' HTTPS://10.0.0.5// ', '10.0.0.5', 3443],
  ['172.31.0.1:8443', '172.31.0.1', 8443],
  ['192.168.1.10:3001', '192.168.1.10', 3443],
  ['10.0.0.5:70000', msgInvalidAddress],
  ['127.0.0.1', msgInvalidAddress],
  ['192.168.001.010', msgInvalidAddress],
  ['172.16.0.256', msgInvalidAddress],
  ['depot', msgInvalidAddress],
  [undefined, msgInvalidAddress],
  ['8.8.8.8', msgPublicAddress],
  ['169.254.1.1', msgPublicAddress],
  ['172.32.0.1:3443', msgPublicAddress],
])('the typed address %s', (typed, expected, port?: number) => {
  expect(parseAdresseWifi(typed)).toEqual(port ? { ok: true, host: expected, port } : { ok: false, erreur: expected });
});

test('only a valid configuration is stored, and only a valid one is read', () => {
  const good = wifiConfig();
  enregistrerWifiLocal({ ...good, inconnu: 1 } as never);
  expect(lireWifiLocal()).toEqual(good);

  const privates = Array.from({ length: 9 }, (_, i) => `10.0.0.${i}`);
  for (const change of [
    { v: 2 },
    { adresses: [] },
    { adresses: privates },
    { adresses: ['8.8.8.8'] },
    { adresse: '8.8.8.8' },
    { port: 0 },
    { empreinte: CERTIFICATE.toUpperCase() },
    { source: 'autre' },
    { majLe: null },
  ]) {
    const bad = { ...wifiConfig({ port: 9 }), ...change };
    enregistrerWifiLocal(bad as never);
    expect(lireWifiLocal(), JSON.stringify(change)).toEqual(good);
    phone.local.set('zuvi.mobile.wifiLocal', JSON.stringify(bad));
    expect(lireWifiLocal(), JSON.stringify(change)).toBeNull();
    enregistrerWifiLocal(good);
  }
});

test('a configuration set up by hand ends the memory of a forgotten one', () => {
  keepForgottenWifi(CERTIFICATE);
  enregistrerWifiLocal(wifiConfig({ source: 'serveur' }));
  expect(readForgottenWifi()).toBe(CERTIFICATE);
  enregistrerWifiLocal(wifiConfig());
  expect(readForgottenWifi()).toBeNull();
});

test('a phone that refuses its storage has no configuration and chooses its road by itself', () => {
  ecrireChemin('wifi');
  expect(lireChemin()).toBe('wifi');
  phone.platform.local.read = phone.platform.local.write = () => {
    throw new Error('SecurityError');
  };
  enregistrerWifiLocal(wifiConfig());
  expect([lireWifiLocal(), lireChemin()]).toEqual([null, 'auto']);
});

test('the control code is the one that the server computer derives', async () => {
  const bytes = Buffer.from('0123456789abcdef'.repeat(4), 'hex');
  const derived = pbkdf2Sync(bytes, CONTROL_CODE_SALT, CONTROL_CODE_ROUNDS, 8, 'sha256').readBigUInt64BE();
  const digits = String(derived % 10n ** 12n).padStart(12, '0');
  phone.platform.pbkdf2 = realDerivation;
  const written = bytes
    .toString('hex')
    .toUpperCase()
    .replace(/..(?=.)/g, '$&:');
  expect((await codeDeControle(written)).split(' ')).toEqual([digits.slice(0, 4), digits.slice(4, 8), digits.slice(8)]);

  // Leading zeros stay, and 64 bits are folded without rounding.
  phone.platform.pbkdf2 = async () => Uint8Array.of(0, 0, 0, 0, 0, 0, 0, 7);
  expect(await codeDeControle(written)).toBe('0000 0000 0007');
  phone.platform.pbkdf2 = async () => new Uint8Array(8).fill(255);
  expect(await codeDeControle(written)).toBe('0737 0955 1615');

  await expect(codeDeControle('12')).rejects.toThrow('Empreinte invalide');
  phone.platform.pbkdf2 = undefined;
  await expect(codeDeControle(written)).rejects.toThrow();
});
