import { Button, type ButtonProps } from '../kit/Button';
import { Note } from '../kit/Note';
import { useScreenState } from '../kit/screenState';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { codeErreurWifi, type EtatLiaison, serveurTropAncien, wifiEnDelai } from '../link/wifi/etatWifi';
import { wifiLocalConfigure } from '../link/wifi/wifiLocal';
import { EncadreResultat } from './EncadreResultat';
import { LinkRow } from './LinkRow';
import { libelleEtatWifi } from './libelleEtatWifi';
import { AddressField, ControlCode, PinField } from './ServerFields';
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
  const look = options.sansSession ? undefined : 'accent';
  const facts = { tooOld: serveurTropAncien(), timedOut: wifiEnDelai(), code: codeErreurWifi() };
  return (
    <div className="stack">
      <LinkRow icon="wifi" title="Wi-Fi local">
        {libelleEtatWifi(wifiLocalConfigure(), options.etat.wifi, facts)}
      </LinkRow>
      {candidate && <Comparison {...entered} candidate={candidate} commands={commands} look={look} />}
      {formOpen && !candidate && <AddressSearch {...entered} commands={commands} look={look} />}
      {result && <EncadreResultat result={result} />}
      {!formOpen && !candidate && <Actions {...options} busy={entered.busy} commands={commands} look={look} />}
    </div>
  );
}

interface PartProps {
  commands: WifiCommands;
  /** Of the button that leads on. */
  look: ButtonProps['look'];
}

const AddressSearch = ({ address, busy, commands, look }: SectionState & PartProps) => (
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
    <Button look={look} busy={busy} disabled={!address.trim()} onClick={commands.search}>
      {busy ? 'Recherche du poste serveur…' : 'Continuer'}
    </Button>
    <Button onClick={commands.cancel}>Annuler</Button>
  </form>
);

function Comparison({
  candidate,
  pin,
  busy,
  commands,
  look,
}: SectionState & PartProps & { candidate: NonNullable<SectionState['candidate']> }) {
  const withPin = needsPin(candidate);
  const pairing = withPin && busy;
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
      <Button look={look} busy={pairing} disabled={withPin && !pin.trim()} onClick={commands.accept}>
        {pairing ? 'Appairage…' : 'Le code est le même — Apparier'}
      </Button>
      <Button look="outline" disabled={busy} onClick={commands.refuse}>
        Le code est différent
      </Button>
    </div>
  );
}

function Actions({
  etat,
  codeServeur,
  avecOubli,
  busy,
  commands,
  look,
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
        <Button look={look} icon="protected" busy={busy} onClick={commands.checkNewCode}>
          Vérifier le nouveau code
        </Button>
      )}
      <Button onClick={commands.open}>Configurer le Wi-Fi local</Button>
      {isSetUp && avecOubli && (
        <Button look="outline" disabled={!codeServeur} onClick={forget}>
          Oublier le Wi-Fi local
        </Button>
      )}
    </>
  );
}
