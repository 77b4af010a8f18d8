import { type ReactNode, type RefObject, useRef } from 'react';
import { SEUIL_TIRER_PX, usePullToRefresh } from './gestes';
import { Icone } from './icones';

export interface PullToRefreshProps {
  onRefresh: () => unknown;
  children: ReactNode;
  /** Added to the scrolling container: `list`, `stack`, `scroll--action` … */
  className?: string;
  /** For a page that reads or sets its scroll position. */
  scrollRef?: RefObject<HTMLDivElement | null>;
}

const HAUTEUR_INDICATEUR_PX = 50;

export function PullToRefresh({ onRefresh, children, className, scrollRef }: PullToRefreshProps) {
  const propre = useRef<HTMLDivElement>(null);
  const conteneur = scrollRef ?? propre;
  const { pullDistance, isPulling, isRefreshing } = usePullToRefresh(conteneur, onRefresh);
  const pret = pullDistance >= SEUIL_TIRER_PX || isRefreshing;
  const transition = isPulling ? 'none' : undefined;
  return (
    <div className="pull-zone">
      {(pullDistance > 0 || isRefreshing) && (
        <div
          className={`pull${pret ? ' is-ready' : ''}`}
          style={{
            opacity: Math.min(pullDistance / 60, 1),
            transform: `translateY(${pullDistance - HAUTEUR_INDICATEUR_PX}px)`,
            transition,
          }}
        >
          <span style={isRefreshing ? undefined : { transform: `rotate(${Math.min(2.25 * pullDistance, 180)}deg)` }}>
            <Icone role={isRefreshing ? 'attente' : 'tirer'} />
          </span>
        </div>
      )}
      <div
        ref={conteneur}
        className={className ? `scroll ${className}` : 'scroll'}
        style={{ transform: pullDistance > 0 ? `translateY(${pullDistance}px)` : undefined, transition }}
      >
        {children}
      </div>
    </div>
  );
}
