import type { ConfirmOptions } from '../kit/ConfirmProvider';
import { relancerApplication } from '../kit/caches';
import { reinitialiserTelephone } from '../link/compte';
import { lireCodeServeur } from '../link/relais';
import { wifiLocalConfigure } from '../link/wifiLocal';

/** Asked before the phone forgets its server computer; it says what will have to be typed again. */
export function questionReconfigurer(page: 'connexion' | 'profil'): ConfirmOptions {
  const commun = { danger: true, confirmLabel: 'Reconfigurer' };
  if (!lireCodeServeur() && wifiLocalConfigure()) {
    return {
      ...commun,
      title: 'Reconfigurer l’appairage ?',
      message:
        'L’appairage de ce téléphone sera réinitialisé : il faudra saisir de nouveau l’adresse du poste serveur et le PIN.',
    };
  }
  if (page === 'profil') {
    return {
      ...commun,
      title: "Reconfigurer l'application ?",
      message: "Vous devrez ressaisir l'ID serveur et le PIN. Toutes les sessions seront effacées.",
    };
  }
  return {
    ...commun,
    title: 'Reconfigurer l’ID du serveur ?',
    message:
      'L’appairage de ce téléphone sera réinitialisé : il faudra saisir de nouveau le code du serveur et le PIN.',
  };
}

/** The next server computer may be another business: nothing that a page keeps in memory may reach it. */
export function reconfigurer(): void {
  reinitialiserTelephone();
  relancerApplication();
}
