import { type ReactNode, useState } from 'react';
import { useEtat } from '../kit/etatEcran';
import { onduler, toucher } from '../kit/gestes';
import { Icone, type RoleIcone } from '../kit/icones';
import { mettreEnForme } from '../kit/miseEnForme';
import { Note } from '../kit/Note';
import { Code } from '../kit/Num';
import { useDernier } from '../kit/useDernier';
import { useModalBack } from '../kit/useModalBack';
import { pontLanPresent } from '../link/pontLan';
import { lireCodeServeur } from '../link/relais';
import { BoutonServeur, ChampAdresse, ChampPin, CodeControle } from './ChampsServeur';
import { formaterCodeServeur } from './codeServeur';
import { EncadreResultat } from './EncadreResultat';
import { Logo } from './Logo';
import {
  type Etape,
  type EtatAppairage,
  estPremiere,
  etapeAffichee,
  ouvrirParcours,
  type ParcoursAppairage,
  type Route,
} from './parcoursAppairage';
import './MobileSetup.css';

const ETAPES: Record<Etape, { ligne: string; icone: RoleIcone; titre: string; aide?: string }> = {
  roomCode: {
    ligne: 'Étape 1 sur 2 — Connexion',
    icone: 'internet',
    titre: 'ID du serveur',
    aide: 'Visible côté serveur dans Paramètres › Préférences › Mode réseau',
  },
  pin: { ligne: 'Étape 2 sur 2 — Authentification', icone: 'code', titre: "PIN d'appariement" },
  adresse: {
    ligne: 'Étape 1 sur 2 — Adresse',
    icone: 'wifi',
    titre: 'Adresse du poste serveur',
    aide: 'Visible sur le poste serveur dans Paramètres › Préférences › Mode réseau (Adresse IP locale).',
  },
  code: {
    ligne: 'Étape 2 sur 2 — Code et PIN',
    icone: 'protege',
    titre: 'Code de contrôle',
    aide: 'Vérifiez que ce code est le même que celui affiché sur le poste serveur, à côté du PIN.',
  },
};

/** Pairs the phone with its server computer, by Internet or over the Wi-Fi. */
export function MobileSetup({ onConfigured }: { onConfigured: () => void }) {
  const quitter = useDernier(onConfigured);
  const [parcours] = useState(() => ouvrirParcours(() => quitter.current()));
  const etat = useEtat(parcours.etat);
  const etape = etapeAffichee(etat);
  const premiere = estPremiere(etape);
  useModalBack(!premiere, parcours.reculer);

  const { icone, titre, aide } = ETAPES[etape];
  return (
    <main className="page">
      <Entete etape={etape} onRetour={premiere ? undefined : parcours.reculer} />
      <form
        className="scroll stack"
        noValidate
        onSubmit={(e) => {
          e.preventDefault();
          // The PIN goes out only once the user has said that the two codes are the same.
          if (etape !== 'code') void parcours.valider();
        }}
      >
        {premiere && pontLanPresent() && <Onglets route={etat.route} onChoix={parcours.choisirRoute} />}
        {parcours.avisDeRetrait[etape] && (
          <Note
            ton="warning"
            texte="Ce téléphone a été retiré du serveur, ou le PIN a changé : saisissez le nouveau PIN. Vos encaissements hors ligne sont gardés."
          />
        )}
        <section className="card setup__carte">
          <header className="setup__titre">
            <span className="tile tile--brand">
              <Icone role={icone} />
            </span>
            <h2 className="hero__name">{titre}</h2>
          </header>
          {aide && <p className="is-soft">{aide}</p>}
          <Contenu etape={etape} etat={etat} parcours={parcours} />
          {etat.resultat?.etape === etape && <EncadreResultat result={etat.resultat} />}
        </section>
      </form>
    </main>
  );
}

function Entete({ etape, onRetour }: { etape: Etape; onRetour?: () => void }) {
  return (
    <header className="welcome setup__entete">
      {onRetour && (
        <button
          type="button"
          className="icon-button tap setup__retour"
          aria-label="Retour"
          onClick={(e) => {
            toucher(e);
            onRetour();
          }}
        >
          <Icone role="retour" taille={22} />
        </button>
      )}
      <h1 className="setup__nom">
        <Logo className="setup__logo" />
        ZUVI Mobile
      </h1>
      <p className="welcome__line">{ETAPES[etape].ligne}</p>
      <div className="setup__progres" aria-hidden="true">
        <i className={onRetour ? undefined : 'is-current'} />
        <i className={onRetour ? 'is-current' : undefined} />
      </div>
    </header>
  );
}

const ROUTES: { route: Route; icone: RoleIcone; libelle: string }[] = [
  { route: 'internet', icone: 'internet', libelle: 'Par Internet' },
  { route: 'wifi', icone: 'wifi', libelle: 'Par le Wi-Fi local' },
];

const Onglets = ({ route: choisie, onChoix }: { route: Route; onChoix: (route: Route) => void }) => (
  <div className="setup__routes" role="tablist">
    {ROUTES.map(({ route, icone, libelle }) => (
      <button
        key={route}
        type="button"
        role="tab"
        aria-selected={route === choisie}
        className={route === choisie ? 'choice is-selected tap' : 'choice tap'}
        onClick={(e) => {
          onduler(e);
          onChoix(route);
        }}
      >
        <Icone role={icone} />
        <span>{libelle}</span>
      </button>
    ))}
  </div>
);

interface ContenuProps {
  etape: Etape;
  etat: EtatAppairage;
  parcours: ParcoursAppairage;
}

/** The field and the buttons of a step. */
function Contenu({ etape, etat: { textes, candidat, occupe, resultat }, parcours }: ContenuProps): ReactNode {
  const champ = { value: textes[etape], onChange: (texte: string) => parcours.saisir(etape, texte) };
  const bouton = { className: 'button--main', disabled: occupe || !textes[etape].trim() };
  // The screen stays busy while a success shows; then nothing is waited for any more.
  const attend = occupe && !resultat;
  switch (etape) {
    case 'roomCode':
      return (
        <>
          <ChampCodeServeur {...champ} />
          <BoutonServeur type="submit" {...bouton} texte="Continuer" attente={attend && 'Vérification…'} />
        </>
      );
    case 'pin':
      return (
        <>
          <p className="is-soft">
            Serveur : <Code>{lireCodeServeur()}</Code>
          </p>
          <ChampPin {...champ} enterKeyHint="go" />
          <BoutonServeur
            type="submit"
            {...bouton}
            icone="code"
            texte="Apparier le mobile"
            attente={attend && 'Appairage…'}
          />
        </>
      );
    case 'adresse':
      return (
        <>
          <ChampAdresse {...champ} />
          <BoutonServeur
            type="submit"
            {...bouton}
            texte="Continuer"
            attente={attend && 'Recherche du poste serveur…'}
          />
        </>
      );
    case 'code':
      return (
        <>
          {candidat && <CodeControle {...candidat} />}
          <ChampPin {...champ} etiquette enterKeyHint="done" />
          <BoutonServeur
            {...bouton}
            icone="code"
            texte="Le code est le même — Apparier"
            attente={attend && 'Appairage…'}
            onClick={parcours.valider}
          />
          <BoutonServeur
            className="button--outline"
            texte="Le code est différent"
            disabled={occupe}
            onClick={parcours.refuserCode}
          />
        </>
      );
  }
}

function ChampCodeServeur({ value, onChange }: { value: string; onChange: (texte: string) => void }) {
  return (
    <div className="field">
      <span className="field__box">
        <input
          type="text"
          className="field__input serveur__saisie code"
          aria-label="ID du serveur"
          placeholder="ERP-XXXXX-XXXXX"
          autoCapitalize="characters"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          enterKeyHint="go"
          value={value}
          onChange={(e) => onChange(mettreEnForme(e.target, formaterCodeServeur))}
        />
      </span>
      <p className="field__help">
        Les tirets se mettent tout seuls. Exemple : <Code>ERP-HWN7R-D3PLQ</Code>
      </p>
    </div>
  );
}
