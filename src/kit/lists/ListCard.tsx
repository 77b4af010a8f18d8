import { type ReactNode, useId, useRef } from 'react';
import type { Color } from '../colors';
import { tapFeedback, useLongPress } from '../gestures';
import { Icon } from '../icons';
import { Num } from '../Num';

export interface BreakdownItem {
  label: string;
  value: ReactNode;
  color?: Color;
  /** A part at zero. */
  muted?: boolean;
  /** The figure that leads, at the end edge. */
  emphasis?: boolean;
}

export interface ListCardProps {
  title: ReactNode;
  /** Chip or small button. A button in it, or in the footer, does not open the card. */
  titleRight?: ReactNode;
  breakdown?: BreakdownItem[];
  /** A plain text is data and stays as it is; an element marks what of it is translated. */
  reference?: ReactNode;
  dateTime?: string;
  /** Stripe along the start edge. */
  statusColor?: string;
  onClick?: () => void;
  onLongPress?: () => void;
  /** The card is ticked by `onClick`, not opened. */
  checked?: boolean;
  /** It cannot be chosen now. */
  dimmed?: boolean;
  footer?: ReactNode;
  /** In ms: cards enter one after another, `index * 25` for instance. Without it the card is simply there. */
  animationDelay?: number;
  /** First card of another customer: more space above. */
  startsGroup?: boolean;
}

const LAST_ENTERS_AFTER_MS = 200;

/**
 * One row of a list. Long lists wrap it in a `memo` component of their own that takes the record, so that a typed
 * letter or a right tested by the page does not draw every card again.
 */
export function ListCard({
  title,
  titleRight,
  breakdown = [],
  reference,
  dateTime,
  statusColor,
  onClick,
  onLongPress,
  checked,
  dimmed = false,
  footer,
  animationDelay,
  startsGroup = false,
}: ListCardProps) {
  const card = useRef<HTMLElement>(null);
  // Read out with its reference and its leading figure: one customer has several cards.
  const name = useId();
  const longPress = useLongPress(() => onLongPress?.());
  // Further cards are below the screen: hundreds of animations would hold up those that are seen.
  const enters = animationDelay !== undefined && animationDelay < LAST_ENTERS_AFTER_MS;
  let classes = enters ? 'row-card tap is-entering' : 'row-card tap';
  if (statusColor) classes += ' row-card--stripe';
  if (startsGroup) classes += ' is-new-group';
  if (checked) classes += ' is-chosen';
  if (dimmed) classes += ' is-dimmed';
  return (
    <article
      ref={card}
      className={classes}
      style={enters ? { animationDelay: `${animationDelay}ms` } : undefined}
      {...(onLongPress ? longPress : undefined)}
    >
      {statusColor && <span className="row-card__stripe" style={{ background: statusColor }} />}
      <div className={checked ? 'row-card__top is-checked' : 'row-card__top'}>
        {checked !== undefined && (
          <span className="check">
            <Icon name="tick" size={16} />
          </span>
        )}
        {onClick ? (
          <button
            type="button"
            aria-pressed={checked}
            className="row-card__title row-card__open clamp-2"
            id={name}
            aria-labelledby={`${name} ${name}reference ${name}figure`}
            onClick={(e) => {
              tapFeedback({ currentTarget: card.current, clientX: e.clientX, clientY: e.clientY }, 6);
              onClick();
            }}
          >
            {title}
          </button>
        ) : (
          <div className="row-card__title clamp-2">{title}</div>
        )}
        {titleRight}
      </div>
      {breakdown.length > 0 && (
        <div className="figures">
          {breakdown.map((element) => (
            <BreakdownCell key={element.label} id={element.emphasis ? `${name}figure` : undefined} {...element} />
          ))}
        </div>
      )}
      {(reference || dateTime) && (
        <p className={`row-card__meta${breakdown.length > 0 ? ' row-card__meta--ruled' : ''}`}>
          {reference && (
            <b id={`${name}reference`} className="num" data-zuvi-brut={typeof reference === 'string' ? '' : undefined}>
              {reference}
            </b>
          )}
          {reference && dateTime && ' · '}
          {dateTime && <Num>{dateTime}</Num>}
        </p>
      )}
      {footer && <div className="row-card__foot">{footer}</div>}
    </article>
  );
}

export function BreakdownCell({
  label,
  value,
  color,
  muted = false,
  emphasis = false,
  id,
}: BreakdownItem & { id?: string }) {
  return (
    <span className={emphasis ? 'figure figure--strong figure--end' : 'figure'}>
      <span className="caps">{label}</span>
      <span id={id} className={muted ? 'figure__value is-off' : 'figure__value'} style={muted ? undefined : { color }}>
        {value}
      </span>
    </span>
  );
}
