import { type ReactNode, useRef } from 'react';
import { PULL_THRESHOLD_PX, usePullToRefresh } from '../gestures';
import { Icon } from '../icons';

export interface PullToRefreshProps {
  onRefresh: () => unknown;
  children: ReactNode;
  /** Added to the scrolling container: `list`, `stack`, `scroll--action` … */
  className?: string;
}

const INDICATOR_HEIGHT_PX = 50;

export function PullToRefresh({ onRefresh, children, className }: PullToRefreshProps) {
  const container = useRef<HTMLDivElement>(null);
  const { pullDistance, isPulling, isRefreshing } = usePullToRefresh(container, onRefresh);
  const ready = pullDistance >= PULL_THRESHOLD_PX || isRefreshing;
  const transition = isPulling ? 'none' : undefined;
  return (
    <div className="pull-zone">
      {(pullDistance > 0 || isRefreshing) && (
        <div
          className={`pull${ready ? ' is-ready' : ''}`}
          style={{
            opacity: Math.min(pullDistance / 60, 1),
            transform: `translateY(${pullDistance - INDICATOR_HEIGHT_PX}px)`,
            transition,
          }}
        >
          <span style={isRefreshing ? undefined : { transform: `rotate(${Math.min(2.25 * pullDistance, 180)}deg)` }}>
            <Icon name={isRefreshing ? 'waiting' : 'pull'} />
          </span>
        </div>
      )}
      <div
        ref={container}
        className={className ? `scroll ${className}` : 'scroll'}
        style={{ transform: pullDistance > 0 ? `translateY(${pullDistance}px)` : undefined, transition }}
      >
        {children}
      </div>
    </div>
  );
}
