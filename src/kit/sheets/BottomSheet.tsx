import { type ReactNode, type RefObject, useEffect, useId, useRef } from 'react';
import { platform, type Stop } from '../../link/platform';
import { Note } from '../Note';
import { useLatest } from '../useLatest';
import { Layer } from './layer';
import { useModalBack } from './useModalBack';

export interface BottomSheetProps {
  /** The user wants to close: backdrop, drag, back button, Escape. Exactly false refuses (a write is running). */
  onClose: () => unknown;
  title?: ReactNode;
  /** Stays in place above the scrolling content: a search field, tabs. */
  header?: ReactNode;
  children?: ReactNode;
  /** The sheet's buttons, always visible. */
  footer?: ReactNode;
  /** A warning just above the buttons. Line breaks in a text are kept. */
  alerte?: ReactNode;
  /** Room for a long warning: most of the screen instead of some lines. */
  alerteEntiere?: boolean;
  /** Height, in percent of the visible window. */
  initialHeightPct?: number;
  /** The scrolling body, for a form with tabs: a new tab starts at its top. */
  scrollRef?: RefObject<HTMLDivElement | null>;
  /** How far the sheet must be dragged down to close, in percent of its height. */
  dismissThresholdPct?: number;
}

/** A sheet exists as long as it is open: state that must survive its closing belongs to the caller. */
export function BottomSheet({
  onClose,
  title,
  header,
  children,
  footer,
  alerte,
  alerteEntiere = false,
  initialHeightPct = 85,
  dismissThresholdPct = 35,
  scrollRef,
}: BottomSheetProps) {
  const isTopmost = useModalBack(true, onClose);
  const panel = useRef<HTMLElement>(null);
  const own = useRef<HTMLDivElement>(null);
  const body = scrollRef ?? own;
  const titleId = useId();
  const close = useLatest(onClose);

  useEffect(() => {
    const onKey = (e: KeyboardEvent) => {
      if (e.key !== 'Escape' || e.defaultPrevented || !isTopmost()) return;
      e.preventDefault();
      close.current();
    };
    document.addEventListener('keydown', onKey);
    return () => document.removeEventListener('keydown', onKey);
  }, [close, isTopmost]);

  useFieldInView(body);
  const drag = useDragToClose(panel, dismissThresholdPct, onClose);

  return (
    <Layer level="sheet" focus={panel} onOutside={onClose}>
      <section
        ref={panel}
        className="sheet"
        role="dialog"
        aria-modal="true"
        aria-labelledby={title ? titleId : undefined}
        tabIndex={-1}
        style={{ height: `${initialHeightPct}%` }}
      >
        <div className="sheet__drag" {...drag}>
          {title && (
            <h2 className="sheet__title" id={titleId}>
              {title}
            </h2>
          )}
        </div>
        {header && <div className="sheet__head">{header}</div>}
        <div className="sheet__body" ref={body}>
          {children}
        </div>
        {(footer || alerte) && (
          <footer className="sheet__footer">
            {alerte && (
              <Note
                tone="error"
                className={alerteEntiere ? 'sheet__alert sheet__alert--whole' : 'sheet__alert'}
                text={alerte}
              />
            )}
            {footer}
          </footer>
        )}
      </section>
    </Layer>
  );
}

/** The sheet has come to rest: the keyboard may rise. */
const FOCUS_MS = 280;

/** Puts the user into a field of a sheet that has just opened. */
export function useFocusOnOpen(field: RefObject<HTMLElement | null>, active = true): void {
  useEffect(() => {
    return active ? platform.after(FOCUS_MS, () => field.current?.focus()) : undefined;
  }, [field, active]);
}

/** The field being typed in stays in sight when the keyboard rises, and when the footer grows by what is typed. */
function useFieldInView(body: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const observer = new ResizeObserver(() => {
      body.current?.querySelector('input:focus, textarea:focus')?.scrollIntoView({ block: 'nearest' });
    });
    observer.observe(body.current!);
    return () => observer.disconnect();
  }, [body]);
}

/** The time of the sheet's own movement, `--time-move` in tokens.css. */
const SLIDE_MS = 220;
const RETURN_MS = 60;

/**
 * Drag to dismiss, on the handle zone only. The panel is moved without drawing the sheet again: a long form would
 * not follow the finger.
 */
function useDragToClose(panel: RefObject<HTMLElement | null>, thresholdPct: number, onClose: () => unknown) {
  const close = useLatest(onClose);
  const startY = useRef<number | undefined>(undefined);
  const stopMove = useRef<Stop>(undefined);
  // A close that is still to come belongs to this opening: it must not reach the next sheet.
  useEffect(() => () => stopMove.current?.(), []);

  const place = (offset: string, animated: boolean) => {
    const style = panel.current?.style;
    if (!style) return;
    style.transition = animated ? 'transform var(--time-move) var(--ease)' : 'none';
    style.transform = offset;
  };
  const offset = (e: React.TouchEvent) => Math.max(0, (e.changedTouches[0]?.clientY ?? 0) - (startY.current ?? 0));

  const release = (e: React.TouchEvent) => {
    if (startY.current === undefined) return;
    const travelled = offset(e);
    startY.current = undefined;
    if (travelled <= (thresholdPct / 100) * (panel.current?.offsetHeight ?? 0)) {
      place('', true);
      return;
    }
    place('translateY(100%)', true);
    stopMove.current = platform.after(SLIDE_MS, () => {
      close.current();
      // A caller that kept the sheet open sees it come back.
      stopMove.current = platform.after(RETURN_MS, () => place('', true));
    });
  };

  return {
    onTouchStart(e: React.TouchEvent) {
      stopMove.current?.();
      startY.current = e.touches[0]?.clientY;
    },
    onTouchMove(e: React.TouchEvent) {
      if (startY.current !== undefined) place(`translateY(${offset(e)}px)`, false);
    },
    onTouchEnd: release,
    onTouchCancel: release,
  };
}
