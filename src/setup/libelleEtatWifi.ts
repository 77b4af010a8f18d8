import type { EtatLiaison } from '../link/etatWifi';
import {
  msgAutreAppareil,
  msgDelaiServeur,
  msgErreurTls,
  msgPasDeWifi,
  msgPortFerme,
  msgServeurAncien,
} from '../link/textesWifi';

/** What the phone knows of its Wi-Fi besides the state. */
interface FaitsWifi {
  /** The server computer is too old to serve phones. */
  tropAncien: boolean;
  /** The server computer answers, but too late. */
  enDelai: boolean;
  /** Why the Wi-Fi last failed. */
  code: string | null;
}

/** The line under "Wi-Fi local". `configure`: the phone knows a server computer on the Wi-Fi. */
export function libelleEtatWifi(configure: boolean, wifi: EtatLiaison['wifi'], faits: FaitsWifi): string {
  if (!configure) return 'Non configuré';
  switch (wifi) {
    case 'desactive':
      return faits.tropAncien ? msgServeurAncien : 'Désactivé sur le poste serveur';
    case 'empreinte':
      return 'Certificat du poste serveur changé';
    case 'pas_de_wifi':
      return msgPasDeWifi;
    case 'injoignable':
      return raisonInjoignable(faits);
    default:
      return 'Configuré';
  }
}

function raisonInjoignable({ enDelai, code }: FaitsWifi): string {
  if (enDelai) return msgDelaiServeur;
  if (code === 'AUTRE_APPAREIL') return msgAutreAppareil;
  if (code === 'PORT_FERME') return msgPortFerme;
  if (code === 'ERREUR_TLS') return msgErreurTls;
  return 'Poste serveur introuvable sur ce Wi-Fi';
}
