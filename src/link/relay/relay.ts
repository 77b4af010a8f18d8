import { RELAY_URL } from '../buildSettings';
import { etagCache } from '../envelope';
import { STORAGE_KEYS } from '../keys';
import { platform, type Stop } from '../platform';
import { RelayConnection } from './RelayConnection';

/** The one relay connection of the application. It opens nothing by itself, and reads the server code on first use. */
export const relay = new RelayConnection(RELAY_URL, etagCache, lireCodeServeur);

export function lireCodeServeur(): string {
  return platform.local.read(STORAGE_KEYS.serverCode) ?? '';
}

export function enregistrerCodeServeur(code: string): void {
  const clean = code.trim().toUpperCase();
  platform.local.write(STORAGE_KEYS.serverCode, clean);
  relay.setRoomCode(clean);
}

export function oublierCodeServeur(): void {
  platform.local.remove(STORAGE_KEYS.serverCode);
  relay.disconnect();
  relay.setRoomCode('');
}

export const isRelayConnected = () => relay.isConnected();

/** Calls the listener with true or false at each change, until the result is called. */
export function onRelayConnectionChange(listener: (connected: boolean) => void): Stop {
  return relay.onConnectionChange(listener);
}
