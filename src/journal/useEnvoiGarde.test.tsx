// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { BottomSheet } from '../kit/BottomSheet';
import { installerPlateforme } from '../link/plateforme';
import { useEnvoiGarde } from './useEnvoiGarde';

interface FeuilleProps {
  open: boolean;
  onClose: () => void;
  enregistrer: () => Promise<unknown>;
}

/** All that a writing sheet has to do. */
function Feuille({ open, onClose, enregistrer }: FeuilleProps) {
  const envoi = useEnvoiGarde(open, onClose);
  const valider = () => envoi.envoyer((presse) => enregistrer().then(presse.fermer));
  const bouton = (
    <button type="button" disabled={envoi.occupe} onClick={valider}>
      {envoi.occupe ? 'Enregistrement…' : 'Enregistrer'}
    </button>
  );
  return <BottomSheet open={open} onClose={envoi.fermer} alerte={envoi.alerte} footer={bouton} />;
}

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let racine: ReturnType<typeof createRoot>;
/** The writes sent so far, for the test to answer. */
let envois: { reussir: () => void; refuser: (message: string) => void }[];
const onClose = vi.fn();

const enregistrer = () =>
  new Promise<void>((resolve, reject) =>
    envois.push({ reussir: resolve, refuser: (message) => reject(new Error(message)) }),
  );
const montrer = (open: boolean) =>
  act(async () => racine.render(<Feuille open={open} onClose={onClose} enregistrer={enregistrer} />));
const bouton = () => document.querySelector('button')!;
const alerte = () => document.querySelector('[role=alert]')?.textContent ?? '';
const presser = () => act(async () => bouton().click());
const apres = (ms: number) => act(() => phone.advance(ms));

beforeEach(async () => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
  envois = [];
  onClose.mockReset();
  racine = createRoot(document.body.appendChild(document.createElement('div')));
  await montrer(true);
});
afterEach(() => act(async () => racine.unmount()));

test('two taps send once; the sheet stays until the write has ended', async () => {
  await act(async () => {
    bouton().click();
    bouton().click();
  });
  expect(envois).toHaveLength(1);
  expect([bouton().disabled, bouton().textContent]).toEqual([true, 'Enregistrement…']);
  await act(async () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true })));
  expect(onClose).not.toHaveBeenCalled();

  await act(async () => envois[0]!.reussir());
  expect(onClose).toHaveBeenCalledOnce();
  expect(phone.timers()).toBe(0);
});

test('a refusal is shown above the button, until the next press', async () => {
  await presser();
  await act(async () => envois[0]!.refuser('Solde insuffisant'));
  expect([alerte(), bouton().disabled]).toEqual(['Solde insuffisant', false]);
  await presser();
  expect(alerte()).toBe('');
});

test('after 60 s the button is free, and the outcome still counts', async () => {
  await presser();
  await apres(59_999);
  expect(bouton().disabled).toBe(true);
  await apres(1);
  expect([alerte(), bouton().disabled]).toEqual(['Délai dépassé — vérifiez votre connexion', false]);
  await act(async () => envois[0]!.reussir());
  expect(onClose).toHaveBeenCalledOnce();
});

test('a late outcome neither frees nor closes what was pressed or opened since', async () => {
  await presser();
  await apres(60_000);
  await presser();
  await act(async () => envois[0]!.refuser('Poste éteint'));
  expect([alerte(), bouton().disabled]).toEqual(['', true]);

  await apres(60_000);
  await montrer(false);
  await montrer(true);
  expect(alerte()).toBe('');
  await act(async () => envois[1]!.reussir());
  expect(onClose).not.toHaveBeenCalled();
});
