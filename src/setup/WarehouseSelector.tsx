import { EmptyState } from '../kit/EmptyState';
import type { Warehouse } from '../kit/entrepots';
import { messageErreurAvecConseil } from '../kit/erreurLecture';
import { onduler, toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';
import { Nom } from '../kit/Num';
import { drapeau } from '../kit/valeurs';
import { clearSession, currentUser } from '../link/session';
import { useChoixEntrepot } from './choixEntrepot';
import { useSortie } from './sortie';
import './WarehouseSelector.css';

const DECALAGE_CARTE_MS = 50;

const QUESTION_DECONNEXION = () => ({
  title: 'Vous déconnecter ?',
  message: 'Vous reviendrez à l’écran de connexion.',
  confirmLabel: 'Se déconnecter',
});

/** The warehouse to work in until the next sign-in. */
export function WarehouseSelector({ onSelected }: { onSelected: () => void }) {
  const user = currentUser();
  const { lecture, lire, choisi, choisir } = useChoixEntrepot(user?.id, onSelected);
  return (
    <main className="page">
      <header className="header">
        <div className="header__text">
          <p className="header__sub">Bonjour</p>
          <p className="header__title">
            <Nom className="cut">{user?.fullName || user?.username}</Nom>
          </p>
        </div>
        <BoutonDeconnexion onDeconnecte={onSelected} />
      </header>
      <div className="scroll entrepots">
        <h1 className="hero__name">Choisissez votre entrepôt</h1>
        <p className="is-soft">Tous les bordereaux, produits et clients seront filtrés selon votre choix.</p>
        {lecture.etat === 'lecture' && (
          <div className="empty" role="status">
            <Icone role="attente" taille={32} className="is-brand" />
            <p className="empty__text">Chargement…</p>
          </div>
        )}
        {lecture.etat === 'echec' && (
          <EmptyState
            variant="error"
            title="Impossible de charger les entrepôts"
            message={messageErreurAvecConseil(lecture.message, 'Vérifiez la connexion, puis réessayez.')}
            action={{ label: 'Réessayer', onClick: lire }}
          />
        )}
        {lecture.etat === 'lu' && lecture.entrepots.length === 0 && (
          <EmptyState
            icon="entrepot"
            title="Aucun entrepôt"
            message="Demandez à l'administrateur de vous donner accès à un entrepôt."
          />
        )}
        {lecture.etat === 'lu' && lecture.entrepots.length > 0 && (
          <div className="list entrepots__liste">
            {lecture.entrepots.map((entrepot, rang) => (
              <CarteEntrepot
                key={entrepot.id}
                entrepot={entrepot}
                choisi={entrepot === choisi}
                delaiMs={rang * DECALAGE_CARTE_MS}
                onChoix={() => choisir(entrepot)}
              />
            ))}
          </div>
        )}
      </div>
    </main>
  );
}

function BoutonDeconnexion({ onDeconnecte }: { onDeconnecte: () => void }) {
  const { enCours, sortir } = useSortie(QUESTION_DECONNEXION, () => {
    clearSession();
    onDeconnecte();
  });
  return (
    <button
      type="button"
      className="icon-button tap"
      aria-label="Déconnexion"
      disabled={enCours}
      onClick={(e) => {
        onduler(e);
        void sortir();
      }}
    >
      <Icone role={enCours ? 'attente' : 'deconnexion'} taille={22} />
    </button>
  );
}

interface CarteEntrepotProps {
  entrepot: Warehouse;
  choisi: boolean;
  delaiMs: number;
  onChoix: () => void;
}

function CarteEntrepot({ entrepot, choisi, delaiMs, onChoix }: CarteEntrepotProps) {
  const marchandise = drapeau(entrepot.isPrimaryMerchandise);
  const emballage = drapeau(entrepot.isPrimaryEmptyPackaging);
  const pos = drapeau(entrepot.posEnabled);
  return (
    <button
      type="button"
      className={`row-card is-entering entrepots__carte tap${choisi ? ' is-chosen' : ''}`}
      style={{ animationDelay: `${delaiMs}ms` }}
      aria-pressed={choisi}
      onClick={(e) => {
        toucher(e, 40);
        onChoix();
      }}
    >
      <span className="tile tile--brand">
        <Icone role={choisi ? 'valider' : 'entrepot'} />
      </span>
      <span className="action__text">
        <span className="action__label">
          <Nom>{entrepot.name}</Nom>
        </span>
        {entrepot.address && (
          <span className="action__sub entrepots__adresse">
            <Icone role="adresse" taille={14} />
            <span>
              <Nom>{entrepot.address}</Nom>
            </span>
          </span>
        )}
        {(marchandise || emballage || pos) && (
          <span className="entrepots__marques">
            {marchandise && <span className="chip chip--info">Marchandise</span>}
            {emballage && <span className="chip chip--warning">Emballage</span>}
            {pos && <span className="chip">POS</span>}
          </span>
        )}
      </span>
    </button>
  );
}
