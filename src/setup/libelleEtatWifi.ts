import type { EtatLiaison } from '../link/wifi/etatWifi';
import {
  msgAutreAppareil,
  msgDelaiServeur,
  msgErreurTls,
  msgPasDeWifi,
  msgPortFerme,
  msgServeurAncien,
} from '../link/wifi/wifiTexts';

/** What the phone knows of its Wi-Fi besides the state. */
interface WifiFacts {
  /** The server computer is too old to serve phones. */
  tooOld: boolean;
  /** The server computer answers, but too late. */
  timedOut: boolean;
  /** Why the Wi-Fi last failed. */
  code: string | null;
}

/** The line under "Wi-Fi local". `isSetUp`: the phone knows a server computer on the Wi-Fi. */
export function libelleEtatWifi(isSetUp: boolean, wifi: EtatLiaison['wifi'], facts: WifiFacts): string {
  if (!isSetUp) return 'Non configuré';
  switch (wifi) {
    case 'desactive':
      return facts.tooOld ? msgServeurAncien : 'Désactivé sur le poste serveur';
    case 'empreinte':
      return 'Certificat du poste serveur changé';
    case 'pas_de_wifi':
      return msgPasDeWifi;
    case 'injoignable':
      return unreachableReason(facts);
    default:
      return 'Configuré';
  }
}

function unreachableReason({ timedOut, code }: WifiFacts): string {
  if (timedOut) return msgDelaiServeur;
  if (code === 'AUTRE_APPAREIL') return msgAutreAppareil;
  if (code === 'PORT_FERME') return msgPortFerme;
  if (code === 'ERREUR_TLS') return msgErreurTls;
  return 'Poste serveur introuvable sur ce Wi-Fi';
}
