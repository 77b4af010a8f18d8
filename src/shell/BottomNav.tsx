import { useEffect, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { useAller } from '../kit/aller';
import { BottomSheet } from '../kit/BottomSheet';
import { toucher } from '../kit/gestes';
import { Icone, type RoleIcone } from '../kit/icones';
import { useDernier } from '../kit/useDernier';
import { useKeyboardOpen } from './clavier';
import { can } from './droits';
import { historiquePages } from './historiquePages';
import {
  mouvementVers,
  type NavItem,
  navItemDeChemin,
  navItemsAutorises,
  pageParDefaut,
  repartirItems,
} from './navigation';

export function BottomNav() {
  const courant = navItemDeChemin(useLocation().pathname);
  const clavierOuvert = useKeyboardOpen();
  const [plusOuvert, setPlusOuvert] = useState(false);
  const choisir = useNavigationItem();

  const { boutons, autres } = repartirItems(navItemsAutorises(can));
  if (boutons.length === 0 || (clavierOuvert && !plusOuvert)) return null;
  return (
    <nav className="nav" aria-label="Pages de l'application">
      {boutons.map((item) => (
        <NavButton
          key={item.id}
          icone={item.icone}
          label={item.label}
          actif={item === courant}
          onClick={() => choisir(item)}
        />
      ))}
      {autres.length > 0 && (
        <NavButton
          icone="plus"
          label="Plus"
          actif={autres.some((item) => item === courant)}
          ariaHasPopup="dialog"
          onClick={() => setPlusOuvert(true)}
        />
      )}
      <BottomSheet
        open={plusOuvert}
        onClose={() => setPlusOuvert(false)}
        title="Autres pages"
        initialHeightPct={Math.min(85, 16 + 10 * autres.length)}
      >
        <div>
          {autres.map((item) => (
            <LignePlus
              key={item.id}
              item={item}
              actif={item === courant}
              onClick={() => {
                setPlusOuvert(false);
                choisir(item, FERMETURE_PLUS_MS);
              }}
            />
          ))}
        </div>
      </BottomSheet>
    </nav>
  );
}

/** The "Plus" sheet is seen to go before the page changes. */
const FERMETURE_PLUS_MS = 220;

/** Goes to an item's page, after a delay if one is given. The item tapped last counts. */
function useNavigationItem(): (item: NavItem, delaiMs?: number) => void {
  const aller = useAller();
  const { pathname } = useLocation();
  const minuterie = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(minuterie.current), []);

  const naviguer = useDernier((item: NavItem) => {
    const mouvement = mouvementVers(item, {
      chemin: pathname,
      accueil: pageParDefaut(can),
      precedente: historiquePages.precedente(),
    });
    if (mouvement === 'reculer') aller(-1);
    else if (mouvement !== 'rester') aller(item.to, { replace: mouvement === 'remplacer' });
  });

  return (item, delaiMs) => {
    clearTimeout(minuterie.current);
    if (delaiMs === undefined) naviguer.current(item);
    else minuterie.current = setTimeout(() => naviguer.current(item), delaiMs);
  };
}

interface NavButtonProps {
  icone: RoleIcone;
  label: string;
  /** Marks the current page. */
  actif: boolean;
  onClick: () => void;
  ariaLabel?: string;
  ariaHasPopup?: 'dialog';
}

export function NavButton({ icone, label, actif, onClick, ariaLabel = label, ariaHasPopup }: NavButtonProps) {
  return (
    <button
      type="button"
      className={actif ? 'nav__item tap is-current' : 'nav__item tap'}
      aria-label={ariaLabel}
      aria-haspopup={ariaHasPopup}
      aria-current={actif ? 'page' : undefined}
      onClick={(e) => {
        toucher(e, VIBRATION_MS);
        onClick();
      }}
    >
      <Icone role={icone} taille={22} />
      <span>{lierFin(label)}</span>
    </button>
  );
}

const VIBRATION_MS = 8;

/** Keeps the last two words on one line: "Tableau / de bord". */
const lierFin = (label: string): string => label.replace(/ (?=[^ ]*$)/, '\u00a0');

function LignePlus({ item, actif, onClick }: { item: NavItem; actif: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      className={actif ? 'action tap is-selected' : 'action tap'}
      aria-current={actif ? 'page' : undefined}
      onClick={(e) => {
        toucher(e, VIBRATION_MS);
        onClick();
      }}
    >
      <span className="tile">
        <Icone role={item.icone} />
      </span>
      <span className="action__text action__label">{item.label}</span>
      {actif && <Icone role="valider" className="is-brand" />}
    </button>
  );
}
