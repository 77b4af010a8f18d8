import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { Button } from '../../kit/Button';
import { tapFeedback } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Code, Name } from '../../kit/Num';
import { PageHeader } from '../../kit/PageHeader';
import { clearCaches } from '../../kit/reads/caches';
import { readWarehouses, useWarehouse, type Warehouse } from '../../kit/warehouses';
import { isRelayConnected, lireCodeServeur, onRelayConnectionChange } from '../../link/relay/relay';
import { clearSession, currentUser, leaveWarehouse, type MobileUser } from '../../link/session';
import { pontLanPresent } from '../../link/wifi/pontLan';
import { can, isAdmin } from '../../shell/rights';
import { ConnexionServeurCard, libelleApplication, versionApplication } from '../ConnexionServeur';
import { LinkRow } from '../LinkRow';
import { reconfigure, reconfigureQuestion } from '../reconfiguration';
import { useWayOut } from '../wayOut';
import { canUpdate } from './appUpdate';
import { IdentityCard } from './IdentityCard';
import { displayName } from './identity';
import { LanguageCard } from './LanguageCard';
import { evaluateRights } from './profileRights';
import { RightsCard } from './RightsCard';
import { UpdateCard } from './UpdateCard';
import './Profile.css';

/** The signed-in user, his rights, and the phone's settings. */
export function Profile({ onLogout }: { onLogout: () => void }) {
  const user = currentUser();
  const admin = isAdmin();
  const { warehouseId, currentWarehouseName, allWarehouses } = useWarehouse();
  const warehouses = useAllowedWarehouses(user, allWarehouses);
  const rights = useMemo(() => evaluateRights(admin, can), [admin]);
  const [hasLanBridge] = useState(pontLanPresent);
  const [version] = useState(() => versionApplication());

  return (
    <main className="page">
      <PageHeader title="Mon profil" variant="primary" />
      <div className="scroll stack">
        <IdentityCard
          user={user}
          rights={admin ? 'Tous' : `${rights.granted}/${rights.total}`}
          warehouses={warehouses.length > 0 ? String(warehouses.length) : admin ? '∞' : '—'}
        />
        <button
          type="button"
          className="card card--row tap"
          onClick={(e) => {
            tapFeedback(e, 20);
            leaveWarehouse();
            // The pages must not show what they kept of the former warehouse.
            clearCaches('otherServer');
            onLogout();
          }}
        >
          <span className="tile tile--brand">
            <Icon name="warehouse" />
          </span>
          <span className="action__text">
            <span className="action__sub">Entrepôt actif</span>
            <span className="action__label">
              <Name>{currentWarehouseName}</Name>
            </span>
            <span className="action__sub">Toucher pour changer</span>
          </span>
          <Icon name="next" className="is-muted" />
        </button>
        {warehouses.length > 0 && <WarehousesCard warehouses={warehouses} active={warehouseId} />}
        <RightsCard rights={rights} />
        <LanguageCard />
        {hasLanBridge ? <ConnexionServeurCard codeServeur={lireCodeServeur()} /> : <RelayCard />}
        <section className="card card--row">
          <span className="tile">
            <Icon name="phone" />
          </span>
          <div className="action__text">
            <h2 className="action__sub">Application</h2>
            <p className="action__label">{libelleApplication(version)}</p>
          </div>
        </section>
        {canUpdate() && <UpdateCard version={version} />}
        <WaysOut user={user} onLogout={onLogout} />
      </div>
    </main>
  );
}

/** The warehouses on the user's own list, inactive ones included; read again at each opening of the page. */
function useAllowedWarehouses(user: MobileUser | null, known: Warehouse[]): Warehouse[] {
  const allowed = Array.isArray(user?.warehouseIds) ? user.warehouseIds.map(String) : [];
  const restricted = allowed.length > 0;
  const [read, setRead] = useState<Warehouse[]>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has other warehouses
  useEffect(() => {
    if (!restricted) return;
    let present = true;
    readWarehouses().then(
      (list) => present && setRead(list),
      () => {}, // The page then does without the card.
    );
    return () => {
      present = false;
    };
  }, [user?.id, restricted]);
  return (read ?? known).filter(({ id, deletedAt }) => allowed.includes(String(id)) && !deletedAt);
}

function WarehousesCard({ warehouses, active }: { warehouses: Warehouse[]; active: string | null }) {
  return (
    <section className="card card--rows">
      <div className="card__head">
        <h2 className="card__title card__title--bar">Entrepôts autorisés</h2>
        <span className="badge">{warehouses.length}</span>
      </div>
      <ul>
        {warehouses.map(({ id, name }) => (
          <li key={id} className="profile__warehouse">
            <Name>{name}</Name>
            {String(id) === active && <span className="chip chip--success">Actif</span>}
          </li>
        ))}
      </ul>
    </section>
  );
}

/** The link of a phone that knows only the Internet. */
function RelayCard() {
  const connected = useSyncExternalStore(onRelayConnectionChange, isRelayConnected);
  const code = lireCodeServeur();
  return (
    <section className="card card--rows">
      <h2 className="card__title card__title--bar">Connexion serveur</h2>
      <LinkRow icon="internet" title="ID serveur">
        {code ? <Code>{code}</Code> : '—'}
      </LinkRow>
      {connected ? (
        <LinkRow icon="wifi" tone="success" title="Connecté">
          Serveur joignable
        </LinkRow>
      ) : (
        <LinkRow icon="offline" tone="brand" title="Déconnecté">
          Reconnexion automatique…
        </LinkRow>
      )}
    </section>
  );
}

/** The two ways out of the session. */
function WaysOut({ user, onLogout }: { user: MobileUser | null; onLogout: () => void }) {
  const reconfiguration = useWayOut(() => reconfigureQuestion('profile'), reconfigure, 20);
  const signOut = useWayOut(
    () => ({
      title: 'Se déconnecter ?',
      message: `${displayName(user)} sera déconnecté de cet appareil.`,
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
      <Button look="outline" icon="settings" busy={reconfiguration.running} onClick={reconfiguration.leave}>
        Reconfigurer l'application
      </Button>
      <Button look="outline" icon="sign-out" busy={signOut.running} onClick={signOut.leave}>
        Se déconnecter
      </Button>
    </div>
  );
}
