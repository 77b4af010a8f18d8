import { useConfirm } from '../kit/ConfirmProvider';
import { useEtat } from '../kit/etatEcran';
import { Note } from '../kit/Note';
import { codeErreurWifi, type EtatLiaison, serveurTropAncien, wifiEnDelai } from '../link/etatWifi';
import { wifiLocalConfigure } from '../link/wifiLocal';
import { BoutonServeur, ChampAdresse, ChampPin, CodeControle } from './ChampsServeur';
import { type CommandesWifi, type EtatSection, pinNecessaire } from './commandesWifi';
import { EncadreResultat } from './EncadreResultat';
import { LigneLiaison } from './LigneLiaison';
import { libelleEtatWifi } from './libelleEtatWifi';

export interface OptionsSectionWifi {
  /** The link, as the screen around the section last read it. */
  etat: EtatLiaison;
  codeServeur: string;
  /** Offers to forget the Wi-Fi. */
  avecOubli: boolean;
  /** The sign-in screen: nobody is signed in. */
  sansSession: boolean;
}

interface Props extends OptionsSectionWifi {
  commandes: CommandesWifi;
}

/** The Wi-Fi of a paired phone, and what can be done about it. */
export function SectionWifi({ commandes, ...options }: Props) {
  const saisie = useEtat(commandes.etat);
  const { candidat, formulaire, resultat } = saisie;
  // The sign-in screen has its red button already.
  const principal = options.sansSession ? '' : 'button--accent';
  const faits = { tropAncien: serveurTropAncien(), enDelai: wifiEnDelai(), code: codeErreurWifi() };
  return (
    <div className="stack">
      <LigneLiaison icone="wifi" titre="Wi-Fi local">
        {libelleEtatWifi(wifiLocalConfigure(), options.etat.wifi, faits)}
      </LigneLiaison>
      {candidat && <Comparaison {...saisie} candidat={candidat} commandes={commandes} principal={principal} />}
      {formulaire && !candidat && <Recherche {...saisie} commandes={commandes} principal={principal} />}
      {resultat && <EncadreResultat result={resultat} />}
      {!formulaire && !candidat && (
        <Actions {...options} occupe={saisie.occupe} commandes={commandes} principal={principal} />
      )}
    </div>
  );
}

interface PartieProps {
  commandes: CommandesWifi;
  /** Class of the button that leads on. */
  principal: string;
}

const Recherche = ({ adresse, occupe, commandes, principal }: EtatSection & PartieProps) => (
  <form
    className="stack"
    onSubmit={(e) => {
      e.preventDefault();
      void commandes.chercher();
    }}
  >
    <div>
      <ChampAdresse value={adresse} onChange={(saisie) => commandes.etat.changer({ adresse: saisie })} etiquette />
      <p className="field__help">
        Visible sur le poste serveur dans Paramètres › Préférences › Mode réseau (Adresse IP locale).
      </p>
    </div>
    <BoutonServeur
      type="submit"
      className={principal}
      texte="Continuer"
      attente={occupe && 'Recherche du poste serveur…'}
      disabled={occupe || !adresse.trim()}
    />
    <BoutonServeur className="button--outline" texte="Annuler" onClick={commandes.annuler} />
  </form>
);

function Comparaison({
  candidat,
  pin,
  occupe,
  commandes,
  principal,
}: EtatSection & PartieProps & { candidat: NonNullable<EtatSection['candidat']> }) {
  const avecPin = pinNecessaire(candidat);
  return (
    <div className="stack">
      <Note
        ton="info"
        icone="protege"
        titre="Code de contrôle"
        texte="Vérifiez que ce code est le même que celui affiché sur le poste serveur, à côté du PIN."
      />
      <CodeControle {...candidat} />
      {avecPin && (
        <ChampPin
          value={pin}
          onChange={(saisi) => commandes.etat.changer({ pin: saisi })}
          enterKeyHint="done"
          etiquette
        />
      )}
      <BoutonServeur
        className={principal}
        texte="Le code est le même — Apparier"
        attente={avecPin && occupe && 'Appairage…'}
        disabled={avecPin && (occupe || !pin.trim())}
        onClick={commandes.accepter}
      />
      <BoutonServeur
        className="button--outline"
        texte="Le code est différent"
        disabled={occupe}
        onClick={commandes.refuser}
      />
    </div>
  );
}

function Actions({
  etat,
  codeServeur,
  avecOubli,
  occupe,
  commandes,
  principal,
}: OptionsSectionWifi & PartieProps & { occupe: boolean }) {
  const confirmer = useConfirm();
  const configure = wifiLocalConfigure();
  const oublier = async () => {
    const confirme = await confirmer({
      danger: true,
      title: 'Oublier le Wi-Fi local',
      message:
        "Oublier le Wi-Fi local ? Le téléphone passera par Internet. Vous pourrez le reconfigurer avec l'adresse du poste serveur.",
      confirmLabel: 'Oublier le Wi-Fi local',
    });
    if (confirme) commandes.oublier();
  };
  return (
    <>
      {configure && etat.wifi === 'empreinte' && (
        <BoutonServeur
          className={principal}
          icone={occupe ? 'attente' : 'protege'}
          texte="Vérifier le nouveau code"
          disabled={occupe}
          onClick={commandes.verifierNouveauCode}
        />
      )}
      <BoutonServeur texte="Configurer le Wi-Fi local" onClick={commandes.ouvrir} />
      {configure && avecOubli && (
        <BoutonServeur
          className="button--outline"
          texte="Oublier le Wi-Fi local"
          disabled={!codeServeur}
          onClick={oublier}
        />
      )}
    </>
  );
}
