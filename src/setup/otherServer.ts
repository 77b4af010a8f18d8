import { lireCodeServeur } from '../link/relay/relay';
import { lireWifiLocal } from '../link/wifi/wifiLocal';

/** By what the phone recognises its server computer; empty texts for what it does not know. */
export interface KnownServer {
  code: string;
  empreinte: string;
}

export const knownServer = (): KnownServer => ({
  code: lireCodeServeur(),
  empreinte: lireWifiLocal()?.empreinte ?? '',
});

/**
 * Whether a pairing took this page from one server computer to what may be another: it then still holds the lists of
 * the first one and has to start again.
 */
export function isOtherServer(before: KnownServer, after = knownServer()): boolean {
  if (!before.code && !before.empreinte) return false;
  const sameCode = before.code !== '' && before.code === after.code;
  const sameCertificate = before.empreinte !== '' && before.empreinte === after.empreinte;
  return !sameCode && !sameCertificate;
}
