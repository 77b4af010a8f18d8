/**
 * Colours by role, for what a page hands to a component (stripe of a card, colour of a figure). Everything else
 * takes its colour from a class of kit.css. The values stand in styles/tokens.css.
 */

/** What a coloured tile, chip, box or button can say. The names are those of the classes: `tile--success`. */
export type Tone = 'brand' | 'danger' | 'success' | 'warning' | 'info';

/** For text, icons and stripes. */
export const COLORS = {
  brand: 'var(--color-brand)',
  danger: 'var(--color-brand-dark)',
  success: 'var(--color-success)',
  warning: 'var(--color-warning)',
  info: 'var(--color-info)',
  normal: 'var(--color-text)',
  muted: 'var(--color-text-muted)',
  disabled: 'var(--color-text-disabled)',
} as const satisfies Record<Tone | 'normal' | 'muted' | 'disabled', string>;

export type Color = (typeof COLORS)[keyof typeof COLORS];

/** The twelve stripes that tell customers apart, in their fixed order. They never carry a meaning. */
export const CLIENT_PALETTE = Array.from({ length: 12 }, (_, index) => `var(--stripe-${index + 1})`);
