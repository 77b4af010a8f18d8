import { createContext } from 'react';

/**
 * True inside an editor whose record another station holds. Its sheets draw in a layer of their own, out of the
 * editor's reach: each reads this, and while it is true stays mounted with all that was typed, but hidden and inert.
 */
export const FeuillesMasquees = createContext(false);
