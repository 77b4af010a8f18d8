import { type ReactNode, useState } from 'react';
import { Button, IconButton } from '../kit/Button';
import { FieldFrame } from '../kit/fields/Field';
import { formatTyped } from '../kit/fields/formatTyped';
import { ripple } from '../kit/gestures';
import { BACK } from '../kit/homonyms';
import { Icon, type IconName } from '../kit/icons';
import { Note } from '../kit/Note';
import { Code } from '../kit/Num';
import { useScreenState } from '../kit/screenState';
import { useModalBack } from '../kit/sheets/useModalBack';
import { useLatest } from '../kit/useLatest';
import { lireCodeServeur } from '../link/relay/relay';
import { pontLanPresent } from '../link/wifi/pontLan';
import { formaterCodeServeur } from './codeServeur';
import { EncadreResultat } from './EncadreResultat';
import { Logo } from './Logo';
import {
  isFirst,
  openPairingFlow,
  type PairingFlow,
  type PairingState,
  type Route,
  type Step,
  shownStep,
} from './pairingFlow';
import { AddressField, ControlCode, PinField } from './ServerFields';
import './MobileSetup.css';

const STEPS: Record<Step, { line: string; icon: IconName; title: string; help?: string }> = {
  roomCode: {
    line: 'Étape 1 sur 2 — Connexion',
    icon: 'internet',
    title: 'ID du serveur',
    help: 'Visible côté serveur dans Paramètres › Préférences › Mode réseau',
  },
  pin: { line: 'Étape 2 sur 2 — Authentification', icon: 'code', title: "PIN d'appariement" },
  adresse: {
    line: 'Étape 1 sur 2 — Adresse',
    icon: 'wifi',
    title: 'Adresse du poste serveur',
    help: 'Visible sur le poste serveur dans Paramètres › Préférences › Mode réseau (Adresse IP locale).',
  },
  code: {
    line: 'Étape 2 sur 2 — Code et PIN',
    icon: 'protected',
    title: 'Code de contrôle',
    help: 'Vérifiez que ce code est le même que celui affiché sur le poste serveur, à côté du PIN.',
  },
};

/** Pairs the phone with its server computer, by Internet or over the Wi-Fi. */
export function MobileSetup({ onConfigured }: { onConfigured: () => void }) {
  const leave = useLatest(onConfigured);
  const [flow] = useState(() => openPairingFlow(() => leave.current()));
  const state = useScreenState(flow.state);
  const step = shownStep(state);
  const first = isFirst(step);
  useModalBack(!first, flow.goBack);

  const { icon, title, help } = STEPS[step];
  return (
    <main className="page">
      <SetupHeader step={step} onBack={first ? undefined : flow.goBack} />
      <form
        className="scroll stack setup__form"
        noValidate
        onSubmit={(e) => {
          e.preventDefault();
          // The PIN goes out only once the user has said that the two codes are the same.
          if (step !== 'code') void flow.submit();
        }}
      >
        {first && pontLanPresent() && <RouteTabs route={state.route} onChoose={flow.chooseRoute} />}
        {flow.withdrawalNotice[step] && (
          <Note
            tone="warning"
            text="Ce téléphone a été retiré du serveur, ou le PIN a changé : saisissez le nouveau PIN. Vos encaissements hors ligne sont gardés."
          />
        )}
        <section className="card setup__card">
          <header className="setup__title">
            <span className="tile tile--brand">
              <Icon name={icon} />
            </span>
            <h2 className="hero__name">{title}</h2>
          </header>
          {help && <p className="is-soft">{help}</p>}
          <Content step={step} state={state} flow={flow} />
          {state.result?.step === step && <EncadreResultat result={state.result} />}
        </section>
      </form>
    </main>
  );
}

function SetupHeader({ step, onBack }: { step: Step; onBack?: () => void }) {
  return (
    <header className="welcome setup__header">
      {onBack && <IconButton icon="back" label={BACK} className="setup__back" onClick={onBack} />}
      <h1 className="setup__name">
        <Logo className="setup__logo" />
        ZUVI Mobile
      </h1>
      <p className="welcome__line">{STEPS[step].line}</p>
      <div className="setup__progress" aria-hidden="true">
        <i className={onBack ? undefined : 'is-current'} />
        <i className={onBack ? 'is-current' : undefined} />
      </div>
    </header>
  );
}

const ROUTES: { route: Route; icon: IconName; label: string }[] = [
  { route: 'internet', icon: 'internet', label: 'Par Internet' },
  { route: 'wifi', icon: 'wifi', label: 'Par le Wi-Fi local' },
];

const RouteTabs = ({ route: chosen, onChoose }: { route: Route; onChoose: (route: Route) => void }) => (
  <div className="setup__routes" role="tablist" aria-label="Chemin vers le serveur">
    {ROUTES.map(({ route, icon, label }) => (
      <button
        key={route}
        type="button"
        role="tab"
        aria-selected={route === chosen}
        className={route === chosen ? 'choice is-selected tap' : 'choice tap'}
        onClick={(e) => {
          ripple(e);
          onChoose(route);
        }}
      >
        <Icon name={icon} />
        <span>{label}</span>
      </button>
    ))}
  </div>
);

interface ContentProps {
  step: Step;
  state: PairingState;
  flow: PairingFlow;
}

/** The field and the buttons of a step. */
function Content({ step, state: { texts, candidate, busy, result }, flow }: ContentProps): ReactNode {
  const field = { value: texts[step], onChange: (text: string) => flow.type(step, text) };
  // The screen stays busy while a success shows; then nothing is waited for any more.
  const waits = busy && !result;
  const button = { look: 'main', busy: waits, disabled: busy || !texts[step].trim(), onClick: flow.submit } as const;
  switch (step) {
    case 'roomCode':
      return (
        <>
          <ServerCodeField {...field} />
          <Button {...button}>{waits ? 'Vérification…' : 'Continuer'}</Button>
        </>
      );
    case 'pin':
      return (
        <>
          <p className="is-soft">
            Serveur : <Code>{lireCodeServeur()}</Code>
          </p>
          <PinField {...field} enterKeyHint="go" />
          <Button {...button} icon="code">
            {waits ? 'Appairage…' : 'Apparier le mobile'}
          </Button>
        </>
      );
    case 'adresse':
      return (
        <>
          <AddressField {...field} />
          <Button {...button}>{waits ? 'Recherche du poste serveur…' : 'Continuer'}</Button>
        </>
      );
    case 'code':
      return (
        <>
          {candidate && <ControlCode {...candidate} />}
          <PinField {...field} showsLabel enterKeyHint="done" />
          <Button {...button} icon="code">
            {waits ? 'Appairage…' : 'Le code est le même — Apparier'}
          </Button>
          <Button look="outline" disabled={busy} onClick={flow.refuseCode}>
            Le code est différent
          </Button>
        </>
      );
  }
}

const ServerCodeField = ({ value, onChange }: { value: string; onChange: (text: string) => void }) => (
  <FieldFrame
    ariaLabel="ID du serveur"
    help={
      <>
        Les tirets se mettent tout seuls. Exemple : <Code>ERP-HWN7R-D3PLQ</Code>
      </>
    }
  >
    {(typed) => (
      <input
        {...typed}
        type="text"
        className="field__input server__input code"
        placeholder="ERP-XXXXX-XXXXX"
        autoCapitalize="characters"
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="go"
        value={value}
        onChange={(e) => onChange(formatTyped(e.target, formaterCodeServeur))}
      />
    )}
  </FieldFrame>
);
