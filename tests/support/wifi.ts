import type { LanCall, LanResult } from '../../dev-server/bridges';
import { createLanBridge, lanSwitches } from '../../dev-server/browser/lanBridge';
import type { WifiLocalConfig } from '../../src/link/wifi/wifiLocal';
import { createPhone } from './phone';

export const CERTIFICATE = 'c'.repeat(64);
export const OTHER_CERTIFICATE = 'd'.repeat(64);

export const wifiConfig = (changes: Partial<WifiLocalConfig> = {}): WifiLocalConfig => ({
  v: 1,
  adresses: ['192.168.1.10', '192.168.1.11'],
  adresse: null,
  port: 3443,
  empreinte: CERTIFICATE,
  source: 'saisie',
  majLe: 1,
  ...changes,
});

/**
 * A paired phone that is set up for the Wi-Fi and for the relay. The test plays the network behind its native bridge:
 * `wifi.answer` gives the outcome of a call, or nothing to keep the phone waiting.
 */
export function createWifiPhone({ config = wifiConfig() as WifiLocalConfig | null, code = 'ERP-ABCDE-23456' } = {}) {
  const phone = createPhone();
  phone.local.set('zuvi.mobile.pairingToken', 'a'.repeat(64));
  phone.local.set('zuvi.mobile.machineId', 'b'.repeat(32));
  phone.local.set('zuvi.mobile.authToken', 'token');
  if (code) phone.local.set('zuvi.mobile.roomCode', code);
  if (config) phone.local.set('zuvi.mobile.wifiLocal', JSON.stringify(config));

  const wifi = {
    calls: [] as LanCall[],
    cancelled: [] as string[],
    switches: lanSwitches(),
    answer: (_call: LanCall): LanResult | undefined => present,
  };
  phone.bridges.ZuviLan = createLanBridge(
    (json, signal) => {
      const call: LanCall = JSON.parse(json);
      wifi.calls.push(call);
      return new Promise((resolve) => {
        signal.addEventListener('abort', () => {
          wifi.cancelled.push(call.host);
          resolve(failed('ANNULE'));
        });
        const result = wifi.answer(call);
        if (result) resolve(result);
      });
    },
    phone.emit,
    wifi.switches,
  );
  return { phone, wifi };
}

export const answered = (body: unknown, status = 200): LanResult => ({
  ok: true,
  status,
  text: typeof body === 'string' ? body : JSON.stringify(body),
  empreinte: CERTIFICATE,
});

export const failed = (code: string, sent = false, empreinte?: string): LanResult => ({
  ok: false,
  code,
  sent,
  empreinte,
});

/** The server computer's ping answer when it serves phones on the Wi-Fi. */
export const present = answered({ ok: true, mode: 'server', lanMobileEnabled: true });
