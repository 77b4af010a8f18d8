import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { viderCaches } from '../kit/caches';
import { lireEntrepots, useWarehouse, type Warehouse } from '../kit/entrepots';
import { onduler, toucher } from '../kit/gestes';
import { Icone, type RoleIcone } from '../kit/icones';
import { Code, Nom } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { pontLanPresent } from '../link/pontLan';
import { isRelayConnected, lireCodeServeur, onRelayConnectionChange } from '../link/relais';
import { clearSession, currentUser, type MobileUser, setWarehouseId } from '../link/session';
import { can, isAdmin } from '../shell/droits';
import { CarteDroits } from './CarteDroits';
import { CarteIdentite } from './CarteIdentite';
import { CarteLangue } from './CarteLangue';
import { CarteMiseAJour } from './CarteMiseAJour';
import { ConnexionServeurCard, libelleApplication, versionApplication } from './ConnexionServeur';
import { evaluerDroits } from './droitsProfil';
import { LigneLiaison } from './LigneLiaison';
import { miseAJourPossible } from './miseAJour';
import { questionReconfigurer, reconfigurer } from './reconfiguration';
import { useSortie } from './sortie';
import './Profile.css';

/** The signed-in user, his rights, and the phone's settings. */
export function Profile({ onLogout }: { onLogout: () => void }) {
  const user = currentUser();
  const admin = isAdmin();
  const { warehouseId, currentWarehouseName, allWarehouses } = useWarehouse();
  const entrepots = useEntrepotsAutorises(user, allWarehouses);
  const droits = useMemo(() => evaluerDroits(admin, can), [admin]);
  const [pontLan] = useState(pontLanPresent);
  const [version] = useState(() => versionApplication());

  return (
    <main className="page">
      <PageHeader title="Mon profil" variant="primary" />
      <div className="scroll stack">
        <CarteIdentite
          user={user}
          droits={admin ? 'Tous' : `${droits.accordes}/${droits.total}`}
          entrepots={entrepots.length > 0 ? String(entrepots.length) : admin ? '∞' : '—'}
        />
        <button
          type="button"
          className="card card--row tap"
          onClick={(e) => {
            toucher(e, 20);
            setWarehouseId(null);
            // The pages must not show what they kept of the former warehouse.
            viderCaches('autreServeur');
            onLogout();
          }}
        >
          <span className="tile tile--brand">
            <Icone role="entrepot" />
          </span>
          <span className="action__text">
            <span className="action__sub">Entrepôt actif</span>
            <span className="action__label">
              <Nom>{currentWarehouseName}</Nom>
            </span>
            <span className="action__sub">Toucher pour changer</span>
          </span>
          <Icone role="suivant" className="is-muted" />
        </button>
        {entrepots.length > 0 && <CarteEntrepots entrepots={entrepots} actif={warehouseId} />}
        <CarteDroits droits={droits} />
        <CarteLangue />
        {pontLan ? <ConnexionServeurCard codeServeur={lireCodeServeur()} /> : <CarteRelais />}
        <section className="card card--row">
          <span className="tile">
            <Icone role="telephone" />
          </span>
          <div className="action__text">
            <h2 className="action__sub">Application</h2>
            <p className="action__label">{libelleApplication(version)}</p>
          </div>
        </section>
        {miseAJourPossible() && <CarteMiseAJour version={version} />}
        <Sorties user={user} onLogout={onLogout} />
      </div>
    </main>
  );
}

/** The warehouses on the user's own list, inactive ones included; read again at each opening of the page. */
function useEntrepotsAutorises(user: MobileUser | null, connus: Warehouse[]): Warehouse[] {
  const permis = Array.isArray(user?.warehouseIds) ? user.warehouseIds.map(String) : [];
  const restreint = permis.length > 0;
  const [lus, setLus] = useState<Warehouse[]>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has other warehouses
  useEffect(() => {
    if (!restreint) return;
    let present = true;
    lireEntrepots().then(
      (liste) => present && setLus(liste),
      () => {}, // The page then does without the card.
    );
    return () => {
      present = false;
    };
  }, [user?.id, restreint]);
  return (lus ?? connus).filter(({ id, deletedAt }) => permis.includes(String(id)) && !deletedAt);
}

function CarteEntrepots({ entrepots, actif }: { entrepots: Warehouse[]; actif: string | null }) {
  return (
    <section className="card card--rows">
      <div className="card__head">
        <h2 className="card__title card__title--bar">Entrepôts autorisés</h2>
        <span className="badge">{entrepots.length}</span>
      </div>
      <ul>
        {entrepots.map(({ id, name }) => (
          <li key={id} className="profil__entrepot">
            <Nom>{name}</Nom>
            {String(id) === actif && <span className="chip chip--success">Actif</span>}
          </li>
        ))}
      </ul>
    </section>
  );
}

/** The link of a phone that knows only the Internet. */
function CarteRelais() {
  const connecte = useSyncExternalStore(onRelayConnectionChange, isRelayConnected);
  const code = lireCodeServeur();
  return (
    <section className="card card--rows">
      <h2 className="card__title card__title--bar">Connexion serveur</h2>
      <LigneLiaison icone="internet" titre="ID serveur">
        {code ? <Code>{code}</Code> : '—'}
      </LigneLiaison>
      {connecte ? (
        <LigneLiaison icone="wifi" ton="success" titre="Connecté">
          Serveur joignable
        </LigneLiaison>
      ) : (
        <LigneLiaison icone="hors-ligne" ton="brand" titre="Déconnecté">
          Reconnexion automatique…
        </LigneLiaison>
      )}
    </section>
  );
}

/** The two ways out of the session. */
function Sorties({ user, onLogout }: { user: MobileUser | null; onLogout: () => void }) {
  const reconfiguration = useSortie(() => questionReconfigurer('profil'), reconfigurer, 20);
  const deconnexion = useSortie(
    () => ({
      title: 'Se déconnecter ?',
      message: `${user?.fullName || user?.username} sera déconnecté de cet appareil.`,
      confirmLabel: 'Déconnexion',
    }),
    () => {
      clearSession();
      onLogout();
    },
    40,
  );
  return (
    <div className="stack">
      <BoutonSortie icone="reglages" {...reconfiguration}>
        Reconfigurer l'application
      </BoutonSortie>
      <BoutonSortie icone="deconnexion" {...deconnexion}>
        Se déconnecter
      </BoutonSortie>
    </div>
  );
}

interface BoutonSortieProps extends ReturnType<typeof useSortie> {
  icone: RoleIcone;
  children: string;
}

const BoutonSortie = ({ icone, enCours, sortir, children }: BoutonSortieProps) => (
  <button
    type="button"
    className="button button--outline tap"
    disabled={enCours}
    onClick={(e) => {
      onduler(e);
      void sortir();
    }}
  >
    <Icone role={enCours ? 'attente' : icone} />
    <span>{children}</span>
  </button>
);
