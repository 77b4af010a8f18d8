/* Whole quantities as they are counted up and down; the empty text counts as 0. */

type Quantity = number | '';

export const estNombreColisValide = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 1;

/** What a field says once the user has left it. */
export const normaliserQuantite = (value: unknown): number => (estNombreColisValide(value) ? Math.floor(value) : 1);

export const augmenterQuantite = (quantity: Quantity, step = 1): number => Number(quantity) + step;

export const diminuerQuantite = (quantity: Quantity, step = 1, lowest = 1): number =>
  Math.max(lowest, Number(quantity) - step);
