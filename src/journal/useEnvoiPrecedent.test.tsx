// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { WAITING_PRESS } from '../../tests/support/press';
import { installPlatform } from '../link/platform';
import { BandeauEnvoiPrecedent, MessageEnvoi } from './BandeauEnvoiPrecedent';
import { lireEcriture, majEcriture, noterExtra, ONE } from './marker';
import { recordDocument } from './record';
import { texteAutreSaisie, texteMemeIdentifiant } from './sentences';
import { useEnvoiPrecedent } from './useEnvoiPrecedent';
import type { ConstatVerification } from './verifierEnregistrement';

/** The answers to the checks that the sheet started. */
let checks: { answer: (finding: ConstatVerification) => void; fail: (error: Error) => void }[];

/** A sheet that records a return, as far as the earlier send matters. */
function Sheet({ slip = 'BRD-1' }: { slip?: string }) {
  const check = () =>
    new Promise<ConstatVerification>((answer, fail) => {
      checks.push({ answer, fail });
    });
  const { precedent, bloque, reverifier, nouveau, fermer } = useEnvoiPrecedent('retour', slip, check);
  return (
    <>
      {precedent?.etat === 'retrouve' && <MessageEnvoi texte={precedent.message} attention={false} />}
      {precedent && (
        <BandeauEnvoiPrecedent
          precedent={precedent}
          ou="le bordereau"
          onReverifier={reverifier}
          onNouveau={nouveau}
          onFermer={fermer}
        />
      )}
      <button type="submit" disabled={bloque}>
        Enregistrer
      </button>
    </>
  );
}

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
const show = (open: boolean, slip?: string) => act(async () => root.render(open && <Sheet slip={slip} />));
const banner = () => document.querySelector('.note')?.textContent ?? '';
const blocked = () => document.querySelector<HTMLButtonElement>('[type=submit]')!.disabled;
const press = (label: string) =>
  act(async () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === label)!.click());
const answer = (finding: ConstatVerification) => act(async () => checks.pop()!.answer(finding));
const marker = () => lireEcriture('retour', 'BRD-1');

beforeEach(() => {
  phone = createPhone({ now: new Date(2027, 0, 4, 9, 5).getTime() });
  installPlatform(phone.platform);
  checks = [];
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

/** A return was sent, and its answer lost. */
async function sendAndLose() {
  const extra = { contenu: { libelle: '3 casiers' } };
  return majEcriture('retour', 'BRD-1', { requests: { [ONE]: { state: 'unanswered' } }, extra }).id;
}

test('an earlier send blocks the sheet until the server has answered', async () => {
  const id = await sendAndLose();
  await show(true);
  expect(blocked()).toBe(true);
  expect(banner()).toBe(
    'Envoi précédent : 3 casiers (aujourd’hui à 09 h 05)Vérification au serveur : a-t-il été enregistré ?',
  );
  await act(async () => checks.pop()!.fail(new Error('no answer')));
  expect([blocked(), marker()?.envoye]).toEqual([true, true]);
  await press('Vérifier à nouveau');
  await answer(false);
  expect(banner()).toContain('rien n’est enregistré');
  expect([blocked(), marker()?.envoye, marker()?.id]).toEqual([false, false, id]);
  await press('Compris');
  expect(banner()).toBe('');
});

test('an earlier send that is found is settled, and its message shown', async () => {
  await sendAndLose();
  await show(true);
  await answer({ message: 'Ce retour était déjà enregistré.' });
  expect([banner(), blocked()]).toEqual(['Ce retour était déjà enregistré.', false]);
  expect(marker()).toBeNull();

  await show(false);
  await sendAndLose();
  noterExtra('retour', 'BRD-1', 'mixed', true);
  await show(true);
  await answer({ message: 'Ce retour était déjà enregistré.' });
  expect(banner()).toContain('S’il s’agit d’un autre document');
});

test('the user can declare the new entry another one', async () => {
  await sendAndLose();
  await show(true);
  await answer(null);
  await press('Ce n’est pas la suite : saisir un nouveau');
  expect([banner(), blocked()]).toEqual(['', false]);
  expect(marker()).toBeNull();
});

test('the answer of a check counts only for the sheet that asked, and not while the request is under way', async () => {
  await sendAndLose();
  await show(true);
  await show(false);
  await answer(false);
  expect([banner(), marker()?.envoye]).toEqual(['', true]);

  let held: false | null = false;
  await show(true);
  let lose = (_error: object) => {};
  const send = () =>
    new Promise((_, fail) => {
      lose = fail;
    });
  recordDocument(WAITING_PRESS, 'retour', 'BRD-1', { entry: {}, find: async () => held, send }).catch(() => {});
  await phone.settle();
  await show(false);
  await show(true);
  await answer(false);
  expect([blocked(), marker()?.envoye]).toEqual([true, true]);
  phone.jump(3_600_000);
  await press('Vérifier à nouveau');
  await answer(false);
  expect([blocked(), marker()?.envoye]).toEqual([true, true]);
  held = null;
  await act(async () => lose({ peutEtreEnregistre: true }));
  await press('Vérifier à nouveau');
  await answer(false);
  expect([blocked(), marker()?.envoye]).toEqual([false, false]);
});

test('sentences leave out what is not known', () => {
  const today = new Date(phone.now()).toISOString();
  const start = (text: string) => text.slice(0, text.indexOf('enregistré'));
  expect(start(texteAutreSaisie('La facture précédente', 'F-12', today, 'e'))).toBe(
    'La facture précédente (« F-12 », envoyé aujourd’hui à 09 h 05) était déjà ',
  );
  expect(texteAutreSaisie('La facture précédente', 'F-12', '', 'e')).toContain('(« F-12 ») était déjà enregistrée. Ce');
  expect(start(texteAutreSaisie('L’avoir précédent', '', today))).toContain('(envoyé aujourd’hui à 09 h 05)');
  expect(start(texteAutreSaisie('L’avoir précédent', '', ''))).toBe('L’avoir précédent était déjà ');
  expect(texteMemeIdentifiant('Un avoir', '12')).toContain('enregistré (n° 12) : rien');
  expect(texteMemeIdentifiant('Un avoir')).toContain('enregistré : rien');
});
