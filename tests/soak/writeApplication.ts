import './install';

import { createGuard } from '../../src/journal/useGuardedSend';
import { login } from '../../src/link/account';
import { platform } from '../../src/link/platform';
import { clearSession, currentUser } from '../../src/link/session';
import { startPhone } from '../../src/startPhone';
import { type Entry, type FormName, forms, type News, type Tell } from './forms';

// The running application, as far as somebody who records money uses it. Each start evaluates this file anew.
startPhone();
const sheets = new Map<FormName, ReturnType<typeof openSheet>>();
platform.on('zuvi.session.cleared', () => {
  for (const sheet of sheets.values()) sheet.vanish();
});

export const isSignedIn = () => currentUser() !== null;

export async function signIn(username: string, password: string): Promise<void> {
  clearSession();
  await login(username, password);
}

/** They change the same record: its page shows one of them at a time, and none in place of a busy one. */
const RIVALS: Partial<Record<FormName, FormName>> = { day: 'dispute', dispute: 'day' };

/** Opens the sheet where needed and presses its main button. False while the button is disabled. */
export function press(name: FormName, entry: Entry, tell: Tell): boolean {
  const rival = RIVALS[name];
  if (rival) sheets.get(rival)?.close();
  if (rival && sheets.has(rival)) return false;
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

  const guard = createGuard(vanish);
  const endOpening = guard.open();
  let typed = first;
  let state = guard.state();
  guard.subscribe(() => {
    const isNew = state !== guard.state();
    state = guard.state();
    if (isOpen && isNew && state.alert) tell(typed.number, newsOf(state.alert));
  });

  const tellIfOpen: Tell = (entry, news) => {
    if (isOpen) tell(entry, news);
  };
  const tellOfEarlier: Tell = (entry, news) => {
    // "Never received" is not about the press that is under way.
    if (news === 'recorded' || !guard.state().busy) tellIfOpen(entry, news);
  };
  const form = forms[name](tellIfOpen, tellOfEarlier, () => typed);

  return {
    vanish,
    close: () => (form.isOnPage ? vanish() : void guard.close()),
    press(entry: Entry) {
      if (guard.state().busy) return false;
      typed = entry;
      if (form.isBlocked?.()) {
        form.checkAgain?.();
        return false;
      }
      // Where a button waits for the outcome, its page has no time limit of its own.
      const options = form.isOnPage && { timeoutMs: null };
      guard.send(async (press) => {
        if (await form.press(entry, press)) press.close();
      }, options);
      return true;
    },
  };
}

/** What a user makes of an alert: where it does not speak of doubt, the entry is not recorded. */
function newsOf(alert: string): News {
  const isDoubtful =
    /peut-être|impossible de vérifier|délai dépassé|étapes? sur|en double\.$|enregistré, mais|pas pu être relu/i;
  return isDoubtful.test(alert) ? 'doubt' : 'absent';
}
