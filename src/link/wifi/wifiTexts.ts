/* Every sentence about the Wi-Fi. The translation is keyed by them: a changed letter leaves a sentence in French. */

export const msgPasDeWifi =
  "Ce téléphone n'est connecté à aucun Wi-Fi : rejoignez le Wi-Fi du poste serveur, puis réessayez.";
export const msgAdresseIntrouvable =
  "Poste serveur introuvable à cette adresse sur ce Wi-Fi : vérifiez l'adresse et que le poste serveur est allumé.";
export const msgPortFerme =
  'Le poste serveur ne reçoit pas les téléphones sur le Wi-Fi : vérifiez que ZUVI est ouvert sur le poste serveur, puis que WiFi / LAN et « Téléphones sur le Wi-Fi » sont activés (Paramètres › Préférences › Mode réseau).';
export const msgTelephonesWifiDesactives =
  'Sur le poste serveur, activez « Téléphones sur le Wi-Fi » (Paramètres › Préférences › Mode réseau, sous WiFi / LAN).';
export const msgCertificatChange =
  'Le certificat du poste serveur a changé : vérifiez le nouveau code de contrôle (Profil › Wi-Fi local).';
export const msgCertificatChangeCourt =
  'Le certificat du poste serveur a changé : vérifiez le nouveau code de contrôle.';
export const msgErreurTls =
  'Liaison sécurisée impossible avec le poste serveur : réessayez ; si cela continue, redémarrez ZUVI sur le poste serveur.';
export const msgWifiCoupe = 'Liaison Wi-Fi coupée : réessayez dans un instant';
export const msgMettreAJourApp = 'Mettez ZUVI Mobile à jour pour utiliser le Wi-Fi local.';
export const msgWifiSeulInjoignable =
  'Poste serveur injoignable sur le Wi-Fi local (réglage « Wi-Fi local seulement » dans le Profil).';
export const msgServeurAncien = 'Mettez ZUVI à jour sur le poste serveur pour utiliser le Wi-Fi local.';
export const msgAutreAppareil =
  "Un autre appareil répond à cette adresse sur ce Wi-Fi : ce n'est pas votre poste serveur.";
export const msgDelaiServeur = 'Le poste serveur n’a pas répondu à temps : réessayez dans un instant';
export const msgReponseIllisible = 'Réponse du serveur illisible';

export const msgInvalidAddress = "Adresse invalide : saisissez l'adresse du poste serveur, par exemple 192.168.1.10.";
export const msgPublicAddress =
  "Cette adresse est une adresse Internet publique : sur le Wi-Fi, saisissez l'adresse privée du poste serveur (ex. 192.168.1.10). À distance, choisissez « Par Internet » et le code serveur.";

export const msgInternetOnly =
  'Ce téléphone est réglé sur « Internet seulement » : choisissez « Automatique » (Profil › Chemin vers le serveur).';
export const msgWifiNotSetUp =
  'Le Wi-Fi local n’est pas configuré sur ce téléphone : touchez « Configurer le Wi-Fi local » dans le Profil.';

const msgTooLarge = 'Réponse trop volumineuse pour ce téléphone.';

/** Failure codes of the bridge, of the server computer's gate, of the probes and of its network information. */
const MESSAGES = new Map([
  ['PAS_DE_WIFI', msgPasDeWifi],
  ['INJOIGNABLE', msgAdresseIntrouvable],
  ['ADRESSE_REFUSEE', msgAdresseIntrouvable],
  ['PORT_FERME', msgPortFerme],
  ['EMPREINTE_DIFFERENTE', msgCertificatChange],
  ['ERREUR_TLS', msgErreurTls],
  ['TROP_GROS', msgTooLarge],
  ['DELAI', msgDelaiServeur],
  ['PONT_INDISPONIBLE', msgMettreAJourApp],
  ['LAN_TELEPHONES_DESACTIVES', msgTelephonesWifiDesactives],
  ['LAN_HTTPS_SEUL', msgTelephonesWifiDesactives],
  ['MODE_AUTONOME', msgTelephonesWifiDesactives],
  ['DESACTIVE', msgTelephonesWifiDesactives],
  ['SERVEUR_ANCIEN', msgServeurAncien],
  ['AUTRE_APPAREIL', msgAutreAppareil],
  ['TRAME_ILLISIBLE', msgReponseIllisible],
]);

export const messageErreurWifi = (code: string): string => MESSAGES.get(code) ?? msgWifiCoupe;

/** For the screens from which the profile page cannot be reached. */
export const messageCertificatCourt = (text: string): string =>
  text === msgCertificatChange ? msgCertificatChangeCourt : text;
