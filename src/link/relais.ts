import { CLES } from './cles';
import { etagCache } from './enveloppe';
import { type Annuler, plateforme } from './plateforme';
import { RelayConnection } from './RelayConnection';
import { RELAIS_URL } from './reglages';
import { sansEchec } from './session';

/** The one relay connection of the application. It knows the stored server code, and opens nothing by itself. */
export const relais = new RelayConnection(RELAIS_URL, etagCache);
relais.setRoomCode(sansEchec(lireCodeServeur) ?? '');

export function lireCodeServeur(): string {
  return plateforme.local.lire(CLES.codeServeur) ?? '';
}

export function enregistrerCodeServeur(code: string): void {
  const propre = code.trim().toUpperCase();
  plateforme.local.ecrire(CLES.codeServeur, propre);
  relais.setRoomCode(propre);
}

export function oublierCodeServeur(): void {
  plateforme.local.oublier(CLES.codeServeur);
  relais.disconnect();
  relais.setRoomCode('');
}

export const isRelayConnected = () => relais.isConnected();

/** Calls the listener with true or false at each change, until the result is called. */
export function onRelayConnectionChange(listener: (connecte: boolean) => void): Annuler {
  return relais.onConnectionChange(listener);
}
