import { useEffect, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { onTap } from '../kit/gestures';
import { useGo } from '../kit/go';
import { Icon, type IconName } from '../kit/icons';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { useLatest } from '../kit/useLatest';
import { platform, type Stop } from '../link/platform';
import { historiquePages } from './historiquePages';
import { useKeyboardOpen } from './keyboard';
import { moveTo, type NavItem, navItemDeChemin, navItemsAutorises, pageParDefaut, splitNavItems } from './navigation';
import { can } from './rights';

export function BottomNav() {
  const current = navItemDeChemin(useLocation().pathname);
  const keyboardOpen = useKeyboardOpen();
  const [moreOpen, setMoreOpen] = useState(false);
  const choose = useNavigationItem();

  const { buttons, others } = splitNavItems(navItemsAutorises(can));
  if (buttons.length === 0 || (keyboardOpen && !moreOpen)) return null;
  return (
    <nav className="nav" aria-label="Pages de l'application">
      {buttons.map((item) => (
        <NavButton
          key={item.id}
          icone={item.icon}
          label={item.label}
          actif={item === current}
          onClick={() => choose(item)}
        />
      ))}
      {others.length > 0 && (
        <NavButton
          icone="more"
          label="Plus"
          actif={others.some((item) => item === current)}
          ariaHasPopup="dialog"
          onClick={() => setMoreOpen(true)}
        />
      )}
      {moreOpen && (
        <BottomSheet
          onClose={() => setMoreOpen(false)}
          title="Autres pages"
          initialHeightPct={Math.min(85, 16 + 10 * others.length)}
        >
          <div>
            {others.map((item) => (
              <MoreRow
                key={item.id}
                item={item}
                active={item === current}
                onClick={() => {
                  setMoreOpen(false);
                  choose(item, CLOSE_MORE_MS);
                }}
              />
            ))}
          </div>
        </BottomSheet>
      )}
    </nav>
  );
}

/** The "Plus" sheet is seen to go before the page changes. */
const CLOSE_MORE_MS = 220;

/** Goes to an item's page, after a delay if one is given. The item tapped last counts. */
function useNavigationItem(): (item: NavItem, delayMs?: number) => void {
  const go = useGo();
  const { pathname } = useLocation();
  const stopWaiting = useRef<Stop>(undefined);
  useEffect(() => () => stopWaiting.current?.(), []);

  const navigate = useLatest((item: NavItem) => {
    const move = moveTo(item, {
      path: pathname,
      home: pageParDefaut(can),
      previous: historiquePages.precedente(),
    });
    if (move === 'back') go(-1);
    else if (move !== 'stay') go(item.to, { replace: move === 'replace' });
  });

  return (item, delayMs) => {
    stopWaiting.current?.();
    if (delayMs === undefined) navigate.current(item);
    else stopWaiting.current = platform.after(delayMs, () => navigate.current(item));
  };
}

interface NavButtonProps {
  icone: IconName;
  label: string;
  /** Marks the current page. */
  actif: boolean;
  onClick: () => void;
  ariaHasPopup?: 'dialog';
}

function NavButton({ icone, label, actif, onClick, ariaHasPopup }: NavButtonProps) {
  return (
    <button
      type="button"
      className={actif ? 'nav__item tap is-current' : 'nav__item tap'}
      aria-label={label}
      aria-haspopup={ariaHasPopup}
      aria-current={actif ? 'page' : undefined}
      onClick={onTap(onClick, VIBRATION_MS)}
    >
      <Icon name={icone} size={22} />
      <span>{bindLastWords(label)}</span>
    </button>
  );
}

const VIBRATION_MS = 8;

/** Keeps the last two words on one line: "Tableau / de bord". */
const bindLastWords = (label: string): string => label.replace(/ (?=[^ ]*$)/, '\u00a0');

function MoreRow({ item, active, onClick }: { item: NavItem; active: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      className={active ? 'action tap is-selected' : 'action tap'}
      aria-current={active ? 'page' : undefined}
      onClick={onTap(onClick, VIBRATION_MS)}
    >
      <span className="tile">
        <Icon name={item.icon} />
      </span>
      <span className="action__text action__label">{item.label}</span>
      {active && <Icon name="tick" className="is-brand" />}
    </button>
  );
}
