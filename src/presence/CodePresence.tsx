import { type ReactNode, useEffect, useState } from 'react';
import { type ConfirmOptions, useConfirm } from '../kit/ConfirmProvider';
import { EmptyState } from '../kit/EmptyState';
import { useEtat } from '../kit/etatEcran';
import { formatHeure } from '../kit/formats';
import { toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';
import { Note } from '../kit/Note';
import { PageHeader } from '../kit/PageHeader';
import { diagnosticWifi, refreshNetworkInfo } from '../link/infoReseau';
import { plateforme } from '../link/plateforme';
import { getMachineId } from '../link/session';
import { CarteCodePresence, Fait, NomPoste } from './CarteCodePresence';
import { codesNonExpires, masquerIdentifiant, type PresenceCode, type PresenceSerie } from './lecture';
import { msgEcranNonProtege } from './pontEcran';
import { type RaisonPresence, raisonPresence } from './raisons';
import { fermerSeriePresence, retirerCodesPresence } from './requetes';
import { creerRevelation, type EtatRevelation } from './revelation';
import { useHorloge, usePresence } from './usePresence';
import { getPresenceWatcher } from './veilleur';
import './CodePresence.css';

/** Where an administrator reads the codes that confirm writes at the server computer. */
export function CodePresence() {
  const { codes, series, raison, lu } = usePresence({ page: true });
  const [revelation] = useState(creerRevelation);
  useEffect(() => revelation.ouvrir(), [revelation]);
  const { vu, ...ecran } = useEtat(revelation);
  const [telephone] = useState(() => getMachineId().slice(-4));
  const confirmer = useConfirm();

  const maintenant = useHorloge(codes.length > 0, 1_000);
  const perime = vu !== null && !codesNonExpires(codes, maintenant).some(({ id }) => id === vu.id);
  useEffect(() => {
    if (perime) revelation.reverrouiller();
  }, [perime, revelation]);

  const sansWifi = raison === 'internet';
  useEffect(() => {
    if (!sansWifi) return;
    const demander = () => void refreshNetworkInfo(true);
    demander();
    return plateforme.chaque(20_000, demander);
  }, [sansWifi]);

  const agir = async (question: ConfirmOptions, envoyer: () => Promise<unknown>, succes: string) => {
    if (!(await confirmer({ ...question, danger: true }))) return;
    try {
      await envoyer();
      revelation.changer({ message: succes });
    } catch {
      revelation.changer({ message: 'L’action n’a pas pu être envoyée. Réessayez.' });
    }
    getPresenceWatcher().relire();
  };

  return (
    <CodePresenceVue
      {...ecran}
      vu={vu}
      codes={codes}
      series={series}
      raison={raison}
      lu={lu}
      precision={sansWifi || raison === 'wifi' ? (diagnosticWifi()?.texte ?? null) : null}
      maintenant={maintenant}
      telephone={telephone}
      onVoir={revelation.voir}
      onPasMoi={() =>
        agir(
          {
            title: 'Ce n’est pas moi ?',
            message:
              'Les codes seront retirés et toutes les séries du compte seront fermées. L’ordinateur en sera prévenu.',
            confirmLabel: 'Oui, ce n’est pas moi',
          },
          () => retirerCodesPresence().then(() => revelation.reverrouiller()),
          'Codes retirés, séries fermées. L’ordinateur en est prévenu.',
        )
      }
      onFermerSerie={(id) =>
        agir(
          {
            title: 'Fermer la série ?',
            message: 'Les prochains gestes de Claude demanderont de nouveau un code.',
            confirmLabel: 'Fermer la série',
          },
          () => fermerSeriePresence(id),
          'Série fermée.',
        )
      }
    />
  );
}

interface VueProps extends EtatRevelation {
  codes: PresenceCode[];
  series: PresenceSerie[];
  raison: RaisonPresence | null;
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

export function CodePresenceVue({ message, telephone, ...props }: VueProps) {
  return (
    <main className="page">
      <PageHeader title="Code de présence" showBack />
      <div className="scroll stack presence">
        {message && <Note ton="warning" icone="info" texte={message} />}
        <Corps {...props} />
        <p className="foot">Ce téléphone : {masquerIdentifiant(telephone)}</p>
      </div>
    </main>
  );
}

function Corps({ protege, raison, lu, precision, maintenant, ...liste }: Omit<VueProps, 'message' | 'telephone'>) {
  const codes = codesNonExpires(liste.codes, maintenant);
  if (!protege) {
    return <EmptyState variant="error" icon="cadenas" title="Code de présence" message={msgEcranNonProtege} />;
  }
  if (codes.length > 0 || liste.series.length > 0) return <Liste {...liste} codes={codes} />;
  if (raison) {
    return (
      <EmptyState
        variant="error"
        icon={raison === 'wifi' || raison === 'internet' ? 'hors-ligne' : 'cadenas'}
        title="Code de présence"
        message={raisonPresence(raison)}
        precision={precision}
      />
    );
  }
  if (!lu) {
    return (
      <p className="presence__lecture" role="status">
        <Icone role="attente" taille={32} />
        Lecture des codes…
      </p>
    );
  }
  return <EmptyState icon="protege" title="Code de présence" message="Aucun code en attente." />;
}

type ListeProps = Pick<VueProps, 'codes' | 'series' | 'vu' | 'enCours' | 'onVoir' | 'onPasMoi' | 'onFermerSerie'>;

function Liste({ codes, series, vu, enCours, onVoir, onPasMoi, onFermerSerie }: ListeProps) {
  return (
    <>
      {codes.length > 0 && (
        <div className="presence__consigne">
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
            <div key={id} className="presence__serie">
              <dl>
                <Fait label="Demandé sur">
                  <NomPoste {...poste} />
                </Fait>
              </dl>
              <p className="is-soft">Jusqu’à {jusquaHeure || formatHeure(jusqua)}</p>
              <BoutonEnvoi className="button" envoyer={() => onFermerSerie(id)}>
                Fermer la série
              </BoutonEnvoi>
            </div>
          ))}
        </section>
      )}
      <BoutonEnvoi className="button button--outline" envoyer={onPasMoi}>
        Ce n’est pas moi
      </BoutonEnvoi>
    </>
  );
}

interface BoutonEnvoiProps {
  envoyer: () => Promise<void>;
  className: string;
  children: ReactNode;
}

/** Busy from the question to the server computer's answer, so that nothing is asked twice. */
function BoutonEnvoi({ envoyer, className, children }: BoutonEnvoiProps) {
  const [enCours, setEnCours] = useState(false);
  return (
    <button
      type="button"
      className={`${className} tap`}
      disabled={enCours}
      onClick={async (e) => {
        toucher(e);
        setEnCours(true);
        await envoyer();
        setEnCours(false);
      }}
    >
      {enCours && <Icone role="attente" />}
      <span>{children}</span>
    </button>
  );
}
