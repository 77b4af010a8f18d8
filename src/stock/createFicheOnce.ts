import { UNREADABLE_ANSWER } from '../kit/reads/erreurLecture';
import { currentUser } from '../link/session';

export interface NewFiche {
  id: string;
  scope?: string;
  createdByName?: string | null;
}

interface Calls<Draft, Fiche> {
  create: (draft: Draft) => Promise<{ fiche?: Fiche } | null>;
  list: () => Promise<readonly Fiche[]>;
}

/**
 * The server computer takes neither an id nor a key for a new fiche: after a creation that failed, the next press looks first
 * whether the list has one more. `settle`: the user sees the list again, and decides by himself.
 */
export function createFicheOnce<Draft extends { scope: string }, Fiche extends NewFiche>({
  create,
  list,
}: Calls<Draft, Fiche>) {
  let doubt: { text: string; before: readonly Fiche[] } | undefined;
  const settle = () => {
    doubt = undefined;
  };
  return {
    settle,
    async create(draft: Draft): Promise<Fiche> {
      const text = JSON.stringify(draft);
      const earlier = doubt?.text === text ? doubt.before : undefined;
      const before = await list();
      const made =
        earlier && before.find((fiche) => isLike(fiche, draft) && !earlier.some(({ id }) => id === fiche.id));
      if (!made) doubt = { text, before };
      const fiche = made ?? (await create(draft))?.fiche;
      if (!fiche) throw new Error(UNREADABLE_ANSWER);
      settle();
      return fiche;
    },
  };
}

/** The lists leave out one or the other of these fields. */
const isLike = ({ scope, createdByName }: NewFiche, draft: { scope: string }): boolean =>
  (scope ?? draft.scope) === draft.scope && (createdByName ?? currentUser()?.fullName) === currentUser()?.fullName;
