import { Button, IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { onTap } from '../kit/gestures';
import { BACK } from '../kit/homonyms';
import { Icon } from '../kit/icons';
import { Name } from '../kit/Num';
import { messageErreurAvecConseil } from '../kit/reads/erreurLecture';
import { isTrue } from '../kit/reads/recordValues';
import type { Warehouse } from '../kit/warehouses';
import { clearSession, currentUser } from '../link/session';
import { displayName } from './profile/identity';
import { useWarehouseChoice } from './warehouseChoice';
import { useWayOut } from './wayOut';
import './WarehouseSelector.css';

const ENTER_AFTER_MS = 50;

const SIGN_OUT_QUESTION = () => ({
  title: 'Vous déconnecter ?',
  message: 'Vous reviendrez à l’écran de connexion.',
  confirmLabel: 'Se déconnecter',
});

/** The warehouse to work in until the next sign-in. */
export function WarehouseSelector({ onSelected }: { onSelected: () => void }) {
  const user = currentUser();
  return <Choice key={user?.id} name={displayName(user)} onSelected={onSelected} />;
}

function Choice({ name, onSelected }: { name: string; onSelected: () => void }) {
  const { warehouses, failure, retry, chosen, choose, goBack } = useWarehouseChoice(onSelected);
  return (
    <main className="page">
      <header className="header">
        <div className="header__text">
          <p className="header__sub">Bonjour</p>
          <p className="header__title">
            <Name className="cut">{name}</Name>
          </p>
        </div>
        <SignOutButton onSignedOut={onSelected} />
      </header>
      <div className="scroll warehouses">
        <h1 className="hero__name">Choisissez votre entrepôt</h1>
        <p className="is-soft">Tous les bordereaux, produits et clients seront filtrés selon votre choix.</p>
        {!warehouses && failure === null && (
          <div className="empty" role="status">
            <Icon name="waiting" size={32} className="is-brand" />
            <p className="empty__text">Chargement…</p>
          </div>
        )}
        {failure !== null && (
          <EmptyState
            variant="error"
            title="Impossible de charger les entrepôts"
            message={messageErreurAvecConseil(failure, 'Vérifiez la connexion, puis réessayez.')}
            action={{ label: 'Réessayer', onClick: retry }}
          />
        )}
        {/* He came to change his warehouse, and can choose no other one: he may go on where he was. */}
        {failure !== null && goBack && (
          <Button look="outline" onClick={goBack}>
            {BACK}
          </Button>
        )}
        {warehouses?.length === 0 && (
          <EmptyState
            icon="warehouse"
            title="Aucun entrepôt"
            message="Demandez à l'administrateur de vous donner accès à un entrepôt."
          />
        )}
        {warehouses && warehouses.length > 0 && (
          <div className="list warehouses__list">
            {warehouses.map((warehouse, index) => (
              <WarehouseCard
                key={warehouse.id}
                warehouse={warehouse}
                chosen={warehouse === chosen}
                delayMs={index * ENTER_AFTER_MS}
                onChoose={() => choose(warehouse)}
              />
            ))}
          </div>
        )}
      </div>
    </main>
  );
}

function SignOutButton({ onSignedOut }: { onSignedOut: () => void }) {
  const { running, leave } = useWayOut(SIGN_OUT_QUESTION, () => {
    clearSession();
    onSignedOut();
  });
  return <IconButton icon={running ? 'waiting' : 'sign-out'} label="Déconnexion" disabled={running} onClick={leave} />;
}

interface WarehouseCardProps {
  warehouse: Warehouse;
  chosen: boolean;
  delayMs: number;
  onChoose: () => void;
}

function WarehouseCard({ warehouse, chosen, delayMs, onChoose }: WarehouseCardProps) {
  const goods = isTrue(warehouse.isPrimaryMerchandise);
  const packaging = isTrue(warehouse.isPrimaryEmptyPackaging);
  const pos = isTrue(warehouse.posEnabled);
  return (
    <button
      type="button"
      className={`row-card is-entering warehouses__card tap${chosen ? ' is-chosen' : ''}`}
      style={{ animationDelay: `${delayMs}ms` }}
      aria-pressed={chosen}
      onClick={onTap(onChoose, 40)}
    >
      <span className="tile tile--brand">
        <Icon name={chosen ? 'tick' : 'warehouse'} />
      </span>
      <span className="action__text">
        <span className="action__label">
          <Name>{warehouse.name}</Name>
        </span>
        {warehouse.address && (
          <span className="action__sub warehouses__address">
            <Icon name="address" size={14} />
            <span>
              <Name>{warehouse.address}</Name>
            </span>
          </span>
        )}
        {(goods || packaging || pos) && (
          <span className="warehouses__marks">
            {goods && <span className="chip chip--info">Marchandise</span>}
            {packaging && <span className="chip chip--warning">Emballage</span>}
            {pos && <span className="chip">POS</span>}
          </span>
        )}
      </span>
    </button>
  );
}
