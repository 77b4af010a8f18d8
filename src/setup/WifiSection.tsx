import { useConfirm } from '../kit/ConfirmProvider';
import { Note } from '../kit/Note';
import { useScreenState } from '../kit/screenState';
import { codeErreurWifi, type EtatLiaison, serveurTropAncien, wifiEnDelai } from '../link/etatWifi';
import { wifiLocalConfigure } from '../link/wifiLocal';
import { EncadreResultat } from './EncadreResultat';
import { LinkRow } from './LinkRow';
import { libelleEtatWifi } from './libelleEtatWifi';
import { AddressField, ControlCode, PinField, ServerButton } from './ServerFields';
import { needsPin, type SectionState, type WifiCommands } from './wifiCommands';

export interface WifiSectionOptions {
  /** The link, as the screen around the section last read it. */
  etat: EtatLiaison;
  codeServeur: string;
  /** Offers to forget the Wi-Fi. */
  avecOubli: boolean;
  /** The sign-in screen: nobody is signed in. */
  sansSession: boolean;
}

interface Props extends WifiSectionOptions {
  commands: WifiCommands;
}

/** The Wi-Fi of a paired phone, and what can be done about it. */
export function WifiSection({ commands, ...options }: Props) {
  const entered = useScreenState(commands.state);
  const { candidate, formOpen, result } = entered;
  // The sign-in screen has its red button already.
  const principal = options.sansSession ? '' : 'button--accent';
  const facts = { tooOld: serveurTropAncien(), timedOut: wifiEnDelai(), code: codeErreurWifi() };
  return (
    <div className="stack">
      <LinkRow icon="wifi" title="Wi-Fi local">
        {libelleEtatWifi(wifiLocalConfigure(), options.etat.wifi, facts)}
      </LinkRow>
      {candidate && <Comparison {...entered} candidate={candidate} commands={commands} principal={principal} />}
      {formOpen && !candidate && <AddressSearch {...entered} commands={commands} principal={principal} />}
      {result && <EncadreResultat result={result} />}
      {!formOpen && !candidate && (
        <Actions {...options} busy={entered.busy} commands={commands} principal={principal} />
      )}
    </div>
  );
}

interface PartProps {
  commands: WifiCommands;
  /** Class of the button that leads on. */
  principal: string;
}

const AddressSearch = ({ address, busy, commands, principal }: SectionState & PartProps) => (
  <form
    className="stack"
    onSubmit={(e) => {
      e.preventDefault();
      void commands.search();
    }}
  >
    <div>
      <AddressField value={address} onChange={(entered) => commands.state.change({ address: entered })} showsLabel />
      <p className="field__help">
        Visible sur le poste serveur dans Paramètres › Préférences › Mode réseau (Adresse IP locale).
      </p>
    </div>
    <ServerButton
      type="submit"
      className={principal}
      text="Continuer"
      waiting={busy && 'Recherche du poste serveur…'}
      disabled={busy || !address.trim()}
    />
    <ServerButton className="button--outline" text="Annuler" onClick={commands.cancel} />
  </form>
);

function Comparison({
  candidate,
  pin,
  busy,
  commands,
  principal,
}: SectionState & PartProps & { candidate: NonNullable<SectionState['candidate']> }) {
  const withPin = needsPin(candidate);
  return (
    <div className="stack">
      <Note
        tone="info"
        icon="protected"
        title="Code de contrôle"
        text="Vérifiez que ce code est le même que celui affiché sur le poste serveur, à côté du PIN."
      />
      <ControlCode {...candidate} />
      {withPin && (
        <PinField
          value={pin}
          onChange={(typed) => commands.state.change({ pin: typed })}
          enterKeyHint="done"
          showsLabel
        />
      )}
      <ServerButton
        className={principal}
        text="Le code est le même — Apparier"
        waiting={withPin && busy && 'Appairage…'}
        disabled={withPin && (busy || !pin.trim())}
        onClick={commands.accept}
      />
      <ServerButton
        className="button--outline"
        text="Le code est différent"
        disabled={busy}
        onClick={commands.refuse}
      />
    </div>
  );
}

function Actions({
  etat,
  codeServeur,
  avecOubli,
  busy,
  commands,
  principal,
}: WifiSectionOptions & PartProps & { busy: boolean }) {
  const confirm = useConfirm();
  const isSetUp = wifiLocalConfigure();
  const forget = async () => {
    const confirmed = await confirm({
      danger: true,
      title: 'Oublier le Wi-Fi local',
      message:
        "Oublier le Wi-Fi local ? Le téléphone passera par Internet. Vous pourrez le reconfigurer avec l'adresse du poste serveur.",
      confirmLabel: 'Oublier le Wi-Fi local',
    });
    if (confirmed) commands.forget();
  };
  return (
    <>
      {isSetUp && etat.wifi === 'empreinte' && (
        <ServerButton
          className={principal}
          icon={busy ? 'waiting' : 'protected'}
          text="Vérifier le nouveau code"
          disabled={busy}
          onClick={commands.checkNewCode}
        />
      )}
      <ServerButton text="Configurer le Wi-Fi local" onClick={commands.open} />
      {isSetUp && avecOubli && (
        <ServerButton
          className="button--outline"
          text="Oublier le Wi-Fi local"
          disabled={!codeServeur}
          onClick={forget}
        />
      )}
    </>
  );
}
