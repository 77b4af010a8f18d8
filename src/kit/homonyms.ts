/**
 * French words with two senses, which other languages keep apart. A space at the end, which nobody sees, makes each a
 * text of its own for the translation.
 */

/** The button that goes back. "Retour" alone is what comes back: goods, packaging. */
export const BACK = 'Retour ';

/** The button that takes back what was sent. "Annuler" alone leaves a sheet. */
export const CANCEL_TRANSFER = 'Annuler ';

/** Into and out of the stock. "Entrée" and "Sortie" alone are money. */
export const STOCK_IN = 'Entrée ';
export const STOCK_OUT = 'Sortie ';

/** What a person's family is called. "Nom" alone names a thing, a customer, a supplier. */
export const FAMILY_NAME = 'Nom ';

/** Money for the way to work. "Transport" alone is what a delivery costs. */
export const TRANSPORT_ALLOWANCE = 'Transport ';
