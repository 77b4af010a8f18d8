/**
 * Colours by role, for what a page hands to a component (stripe of a card, colour of a figure). Everything else
 * takes its colour from a class of kit.css. The values stand in styles/tokens.css.
 */

/** What a coloured tile, chip, box or button can say. The names are those of the classes: `tile--success`. */
export type Ton = 'brand' | 'danger' | 'success' | 'warning' | 'info';

/** For text, icons and stripes. */
export const COULEURS = {
  brand: 'var(--color-brand)',
  danger: 'var(--color-brand-dark)',
  success: 'var(--color-success)',
  warning: 'var(--color-warning)',
  info: 'var(--color-info)',
  normal: 'var(--color-text)',
  muted: 'var(--color-text-muted)',
  disabled: 'var(--color-text-disabled)',
} as const satisfies Record<Ton | 'normal' | 'muted' | 'disabled', string>;

export type Couleur = (typeof COULEURS)[keyof typeof COULEURS];

/** The twelve stripes that tell customers apart, in their fixed order. They never carry a meaning. */
export const BANDES_CLIENT = Array.from({ length: 12 }, (_, rang) => `var(--stripe-${rang + 1})`);
