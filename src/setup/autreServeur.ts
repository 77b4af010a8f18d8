import { lireCodeServeur } from '../link/relais';
import { lireWifiLocal } from '../link/wifiLocal';

/** By what the phone recognises its server computer; empty texts for what it does not know. */
export interface ServeurConnu {
  code: string;
  empreinte: string;
}

export const serveurConnu = (): ServeurConnu => ({
  code: lireCodeServeur(),
  empreinte: lireWifiLocal()?.empreinte ?? '',
});

/**
 * Whether a pairing took this page from one server computer to what may be another: it then still holds the lists of
 * the first one and has to start again.
 */
export function estAutreServeur(avant: ServeurConnu, apres = serveurConnu()): boolean {
  if (!avant.code && !avant.empreinte) return false;
  const memeCode = avant.code !== '' && avant.code === apres.code;
  const memeCertificat = avant.empreinte !== '' && avant.empreinte === apres.empreinte;
  return !memeCode && !memeCertificat;
}
