import './install';

import { creerGarde } from '../../src/journal/useEnvoiGarde';
import { login } from '../../src/link/compte';
import { demarrerLien } from '../../src/link/demarrage';
import { plateforme } from '../../src/link/plateforme';
import { clearSession, currentUser } from '../../src/link/session';
import { type Entry, type FormName, forms, type News, type Tell } from './forms';

// The running application, as far as somebody who records money uses it. Each start evaluates this file anew.
demarrerLien();
const sheets = new Map<FormName, ReturnType<typeof openSheet>>();
plateforme.ecouter('zuvi.session.cleared', () => {
  for (const sheet of sheets.values()) sheet.vanish();
});

export const isSignedIn = () => currentUser() !== null;

export async function signIn(username: string, password: string): Promise<void> {
  clearSession();
  await login(username, password);
}

/** Opens the sheet where needed and presses its main button. False while the button is disabled. */
export function press(name: FormName, entry: Entry, tell: Tell): boolean {
  const sheet = sheets.get(name) ?? openSheet(name, entry, tell);
  sheets.set(name, sheet);
  return sheet.press(entry);
}

export function closeSheets(): void {
  for (const sheet of sheets.values()) sheet.close();
}

function openSheet(name: FormName, first: Entry, tell: Tell) {
  let isOpen = true;
  const vanish = () => {
    isOpen = false;
    sheets.delete(name);
    endOpening();
    form.end();
  };

  const guard = creerGarde(vanish);
  const endOpening = guard.ouvrir();
  let typed = first;
  let state = guard.etat();
  guard.abonner(() => {
    const isNew = state !== guard.etat();
    state = guard.etat();
    if (isOpen && isNew && state.alerte) tell(typed.number, newsOf(state.alerte));
  });

  const tellIfOpen: Tell = (entry, news) => {
    if (isOpen) tell(entry, news);
  };
  const tellOfEarlier: Tell = (entry, news) => {
    // "Never received" is not about the press that is under way.
    if (news === 'recorded' || !guard.etat().occupe) tellIfOpen(entry, news);
  };
  const form = forms[name](tellIfOpen, tellOfEarlier, () => typed);

  return {
    vanish,
    close: () => void guard.fermer(),
    press(entry: Entry) {
      if (guard.etat().occupe) return false;
      typed = entry;
      if (form.isBlocked?.()) {
        form.checkAgain?.();
        return false;
      }
      guard.envoyer(async ({ fermer }) => {
        if (await form.press(entry)) fermer();
      });
      return true;
    },
  };
}

/** What a user makes of an alert: where it does not speak of doubt, the entry is not recorded. */
function newsOf(alert: string): News {
  return /peut-être|impossible de vérifier|délai dépassé|étapes? sur/i.test(alert) ? 'doubt' : 'absent';
}
