import { useEffect, useState } from 'react';
import { Button, type ButtonProps } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { formatHeure } from '../kit/formats';
import { Icon } from '../kit/icons';
import { Note } from '../kit/Note';
import { PageHeader } from '../kit/PageHeader';
import { useScreenState } from '../kit/screenState';
import { type ConfirmOptions, useConfirm } from '../kit/sheets/ConfirmProvider';
import { diagnosticWifi, refreshNetworkInfo } from '../link/networkInfo';
import { platform } from '../link/platform';
import { getMachineId } from '../link/session';
import { CarteCodePresence, Fact, StationName } from './CarteCodePresence';
import { msgUnprotectedScreen } from './pontEcran';
import { codesNonExpires, masquerIdentifiant, type PresenceCode, type PresenceSerie } from './reading';
import { type PresenceReason, raisonPresence } from './reasons';
import { closePresenceSeries, withdrawPresenceCodes } from './requests';
import { createReveal, type RevealState } from './reveal';
import { useClock, usePresence } from './usePresence';
import { getPresenceWatcher } from './watcher';
import './CodePresence.css';

/** Where an administrator reads the codes that confirm writes at the server computer. */
export function CodePresence() {
  const { codes, series, raison, lu } = usePresence({ page: true });
  const [reveal] = useState(createReveal);
  useEffect(() => reveal.open(), [reveal]);
  const { vu, ...screen } = useScreenState(reveal);
  const [phone] = useState(() => getMachineId().slice(-4));
  const confirm = useConfirm();

  const now = useClock(codes.length > 0, 1_000);
  const expired = vu !== null && !codesNonExpires(codes, now).some(({ id }) => id === vu.id);
  useEffect(() => {
    if (expired) reveal.relock();
  }, [expired, reveal]);

  const withoutWifi = raison === 'internet';
  useEffect(() => {
    if (!withoutWifi) return;
    const ask = () => void refreshNetworkInfo(true);
    ask();
    return platform.every(20_000, ask);
  }, [withoutWifi]);

  const act = async (question: ConfirmOptions, send: () => Promise<unknown>, success: string) => {
    if (!(await confirm({ ...question, danger: true }))) return;
    try {
      await send();
      reveal.say(success, 'success');
    } catch {
      reveal.say('L’action n’a pas pu être envoyée. Réessayez.');
    }
    getPresenceWatcher().relire();
  };

  return (
    <CodePresenceVue
      {...screen}
      vu={vu}
      codes={codes}
      series={series}
      raison={raison}
      lu={lu}
      precision={withoutWifi || raison === 'wifi' ? (diagnosticWifi()?.texte ?? null) : null}
      maintenant={now}
      telephone={phone}
      onVoir={reveal.show}
      onPasMoi={() =>
        act(
          {
            title: 'Ce n’est pas moi ?',
            message:
              'Les codes seront retirés et toutes les séries du compte seront fermées. L’ordinateur en sera prévenu.',
            confirmLabel: 'Oui, ce n’est pas moi',
          },
          () => withdrawPresenceCodes().then(() => reveal.relock()),
          'Codes retirés, séries fermées. L’ordinateur en est prévenu.',
        )
      }
      onFermerSerie={(id) =>
        act(
          {
            title: 'Fermer la série ?',
            message: 'Les prochains gestes de Claude demanderont de nouveau un code.',
            confirmLabel: 'Fermer la série',
          },
          () => closePresenceSeries(id),
          'Série fermée.',
        )
      }
    />
  );
}

interface ViewProps extends RevealState {
  codes: PresenceCode[];
  series: PresenceSerie[];
  raison: PresenceReason | null;
  lu: boolean;
  /** What is wrong with the Wi-Fi, under the reason. */
  precision: string | null;
  /** Codes that end before are not shown. */
  maintenant: number;
  /** The end of this phone's id. */
  telephone: string;
  onVoir: (id: string) => void;
  onPasMoi: () => Promise<void>;
  onFermerSerie: (id: string) => Promise<void>;
}

function CodePresenceVue({ message, tone, telephone, ...props }: ViewProps) {
  return (
    <main className="page">
      <PageHeader title="Code de présence" showBack />
      <div className="scroll stack presence">
        {message && <Note tone={tone} text={message} />}
        <Body {...props} />
        <p className="foot">Ce téléphone : {masquerIdentifiant(telephone)}</p>
      </div>
    </main>
  );
}

function Body({
  protege,
  raison,
  lu,
  precision,
  maintenant,
  ...list
}: Omit<ViewProps, 'message' | 'tone' | 'telephone'>) {
  const codes = codesNonExpires(list.codes, maintenant);
  if (!protege) {
    return <EmptyState variant="error" icon="lock" title="Code de présence" message={msgUnprotectedScreen} />;
  }
  if (codes.length > 0 || list.series.length > 0) return <List {...list} codes={codes} />;
  if (raison) {
    return (
      <EmptyState
        variant="error"
        icon={raison === 'wifi' || raison === 'internet' ? 'offline' : 'lock'}
        title="Code de présence"
        message={raisonPresence(raison)}
        precision={precision}
      />
    );
  }
  if (!lu) {
    return (
      <p className="presence__reading" role="status">
        <Icon name="waiting" size={32} />
        Lecture des codes…
      </p>
    );
  }
  return <EmptyState icon="protected" title="Code de présence" message="Aucun code en attente." />;
}

type ListProps = Pick<ViewProps, 'codes' | 'series' | 'vu' | 'enCours' | 'onVoir' | 'onPasMoi' | 'onFermerSerie'>;

function List({ codes, series, vu, enCours, onVoir, onPasMoi, onFermerSerie }: ListProps) {
  return (
    <>
      {codes.length > 0 && (
        <div className="presence__advice">
          <p>
            <b>
              Donnez ce code à Claude, ou tapez-le dans la fenêtre « Oui, écrire », SEULEMENT si vous venez de demander
              cette écriture. Ne le donnez à personne d’autre.
            </b>
          </p>
          <p>Chaque code demande de déverrouiller le téléphone. L’écran est protégé : aucune capture n’est possible.</p>
        </div>
      )}
      {codes.map((c) => (
        <CarteCodePresence key={c.id} c={c} code={vu?.id === c.id ? vu.code : null} enCours={enCours} onVoir={onVoir} />
      ))}
      {series.length > 0 && (
        <section className="card card--rows">
          <h2 className="card__title card__title--bar">Séries ouvertes</h2>
          {series.map(({ id, poste, jusqua, jusquaHeure }) => (
            <div key={id} className="presence__series">
              <dl>
                <Fact label="Demandé sur">
                  <StationName {...poste} />
                </Fact>
              </dl>
              <p className="is-soft">Jusqu’à {jusquaHeure || formatHeure(jusqua)}</p>
              <SendButton send={() => onFermerSerie(id)}>Fermer la série</SendButton>
            </div>
          ))}
        </section>
      )}
      <SendButton look="outline" send={onPasMoi}>
        Ce n’est pas moi
      </SendButton>
    </>
  );
}

interface SendButtonProps extends Pick<ButtonProps, 'look' | 'children'> {
  send: () => Promise<void>;
}

/** Busy from the question to the server computer's answer, so that nothing is asked twice. */
function SendButton({ send, ...button }: SendButtonProps) {
  const [running, setRunning] = useState(false);
  const press = async () => {
    setRunning(true);
    await send();
    setRunning(false);
  };
  return <Button {...button} busy={running} onClick={press} />;
}
