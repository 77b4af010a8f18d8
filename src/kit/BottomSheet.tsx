import { type ReactNode, type RefObject, useEffect, useId, useRef } from 'react';
import { Couche } from './couche';
import { Note } from './Note';
import { useDernier } from './useDernier';
import { useModalBack } from './useModalBack';

export interface BottomSheetProps {
  open: boolean;
  /** The user wants to close: backdrop, drag, back button, Escape. Exactly false refuses (a write is running). */
  onClose: () => unknown;
  title?: ReactNode;
  /** Stays in place above the scrolling content: a search field, tabs. */
  enTete?: ReactNode;
  children?: ReactNode;
  /** The sheet's buttons, always visible. */
  footer?: ReactNode;
  /** A warning just above the buttons. Line breaks in a text are kept. */
  alerte?: ReactNode;
  /** Room for a long warning: most of the screen instead of some lines. */
  alerteEntiere?: boolean;
  /** Height, in percent of the visible window. */
  initialHeightPct?: number;
  /** How far the sheet must be dragged down to close, in percent of its height. */
  dismissThresholdPct?: number;
}

/** Nothing of a closed sheet exists: state that must survive its closing belongs to the caller. */
export function BottomSheet({ open, ...feuille }: BottomSheetProps) {
  const estAuDessus = useModalBack(open, feuille.onClose);
  return open ? <Feuille {...feuille} estAuDessus={estAuDessus} /> : null;
}

function Feuille({
  onClose,
  title,
  enTete,
  children,
  footer,
  alerte,
  alerteEntiere = false,
  initialHeightPct = 85,
  dismissThresholdPct = 35,
  estAuDessus,
}: Omit<BottomSheetProps, 'open'> & { estAuDessus: () => boolean }) {
  const panneau = useRef<HTMLElement>(null);
  const corps = useRef<HTMLDivElement>(null);
  const idTitre = useId();
  const fermer = useDernier(onClose);

  useEffect(() => {
    const surTouche = (e: KeyboardEvent) => {
      if (e.key !== 'Escape' || e.defaultPrevented || !estAuDessus()) return;
      e.preventDefault();
      fermer.current();
    };
    document.addEventListener('keydown', surTouche);
    return () => document.removeEventListener('keydown', surTouche);
  }, [fermer, estAuDessus]);

  useChampEnVue(corps);
  const glisser = useGlisserPourFermer(panneau, dismissThresholdPct, onClose);

  return (
    <Couche niveau="sheet" focus={panneau} onDehors={onClose}>
      <section
        ref={panneau}
        className="sheet"
        role="dialog"
        aria-modal="true"
        aria-labelledby={title ? idTitre : undefined}
        tabIndex={-1}
        style={{ height: `${initialHeightPct}%` }}
      >
        <div className="sheet__drag" {...glisser}>
          {title && (
            <h2 className="sheet__title" id={idTitre}>
              {title}
            </h2>
          )}
        </div>
        {enTete && <div className="sheet__head">{enTete}</div>}
        <div className="sheet__body" ref={corps}>
          {children}
        </div>
        {(footer || alerte) && (
          <footer className="sheet__footer">
            {alerte && (
              <Note
                ton="error"
                className={alerteEntiere ? 'sheet__alert sheet__alert--whole' : 'sheet__alert'}
                texte={alerte}
              />
            )}
            {footer}
          </footer>
        )}
      </section>
    </Couche>
  );
}

/** The sheet has come to rest: the keyboard may rise. */
const FOCUS_MS = 280;

/** Puts the user into a field of a sheet that has just opened. */
export function useFocusOuverture(champ: RefObject<HTMLElement | null>, actif = true): void {
  useEffect(() => {
    if (!actif) return;
    const minuterie = setTimeout(() => champ.current?.focus(), FOCUS_MS);
    return () => clearTimeout(minuterie);
  }, [champ, actif]);
}

/** The field being typed in stays in sight when the keyboard rises, and when the footer grows by what is typed. */
function useChampEnVue(corps: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const observateur = new ResizeObserver(() => {
      corps.current?.querySelector('input:focus, textarea:focus')?.scrollIntoView({ block: 'nearest' });
    });
    observateur.observe(corps.current!);
    return () => observateur.disconnect();
  }, [corps]);
}

/** The time of the sheet's own movement, `--time-move` in tokens.css. */
const GLISSEMENT_MS = 220;
const RETOUR_MS = 60;

/**
 * Drag to dismiss, on the handle zone only. The panel is moved without drawing the sheet again: a long form would
 * not follow the finger.
 */
function useGlisserPourFermer(panneau: RefObject<HTMLElement | null>, seuilPct: number, onClose: () => unknown) {
  const fermer = useDernier(onClose);
  const departY = useRef<number | undefined>(undefined);
  const minuterie = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A close that is still to come belongs to this opening: it must not reach the next sheet.
  useEffect(() => () => clearTimeout(minuterie.current), []);

  const placer = (decalage: string, anime: boolean) => {
    const style = panneau.current?.style;
    if (!style) return;
    style.transition = anime ? 'transform var(--time-move) var(--ease)' : 'none';
    style.transform = decalage;
  };
  const decalage = (e: React.TouchEvent) => Math.max(0, (e.changedTouches[0]?.clientY ?? 0) - (departY.current ?? 0));

  const lacher = (e: React.TouchEvent) => {
    if (departY.current === undefined) return;
    const parcouru = decalage(e);
    departY.current = undefined;
    if (parcouru <= (seuilPct / 100) * (panneau.current?.offsetHeight ?? 0)) {
      placer('', true);
      return;
    }
    placer('translateY(100%)', true);
    minuterie.current = setTimeout(() => {
      fermer.current();
      // A caller that kept the sheet open sees it come back.
      minuterie.current = setTimeout(() => placer('', true), RETOUR_MS);
    }, GLISSEMENT_MS);
  };

  return {
    onTouchStart(e: React.TouchEvent) {
      clearTimeout(minuterie.current);
      departY.current = e.touches[0]?.clientY;
    },
    onTouchMove(e: React.TouchEvent) {
      if (departY.current !== undefined) placer(`translateY(${decalage(e)}px)`, false);
    },
    onTouchEnd: lacher,
    onTouchCancel: lacher,
  };
}
