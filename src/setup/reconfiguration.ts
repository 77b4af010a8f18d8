import { restartApplication } from '../kit/reads/caches';
import type { ConfirmOptions } from '../kit/sheets/ConfirmProvider';
import { reinitialiserTelephone } from '../link/account';
import { lireCodeServeur } from '../link/relay/relay';
import { wifiLocalConfigure } from '../link/wifi/wifiLocal';

/** Asked before the phone forgets its server computer; it says what will have to be typed again. */
export function reconfigureQuestion(page: 'sign-in' | 'profile'): ConfirmOptions {
  const common = { danger: true, confirmLabel: 'Reconfigurer' };
  if (!lireCodeServeur() && wifiLocalConfigure()) {
    return {
      ...common,
      title: 'Reconfigurer l’appairage ?',
      message:
        'L’appairage de ce téléphone sera réinitialisé : il faudra saisir de nouveau l’adresse du poste serveur et le PIN.',
    };
  }
  if (page === 'profile') {
    return {
      ...common,
      title: "Reconfigurer l'application ?",
      message: "Vous devrez ressaisir l'ID serveur et le PIN. Toutes les sessions seront effacées.",
    };
  }
  return {
    ...common,
    title: 'Reconfigurer l’ID du serveur ?',
    message:
      'L’appairage de ce téléphone sera réinitialisé : il faudra saisir de nouveau le code du serveur et le PIN.',
  };
}

/** The next server computer may be another business: nothing that a page keeps in memory may reach it. */
export function reconfigure(): void {
  reinitialiserTelephone();
  restartApplication();
}
