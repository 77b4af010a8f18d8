import { UNREADABLE_ANSWER } from '../kit/reads/erreurLecture';
import { currentUser } from '../link/session';

export interface NewSheet {
  id: string;
  scope?: string;
  createdByName?: string | null;
}

interface Calls<Draft, Sheet> {
  create: (draft: Draft) => Promise<{ fiche?: Sheet } | null>;
  list: () => Promise<readonly Sheet[]>;
}

/**
 * The server computer takes neither an id nor a key for a new sheet: after a creation that failed, the next press looks first
 * whether the list has one more. `settle`: the user sees the list again, and decides by himself.
 */
export function createSheetOnce<Draft extends { scope: string }, Sheet extends NewSheet>({
  create,
  list,
}: Calls<Draft, Sheet>) {
  let doubt: { text: string; before: readonly Sheet[] } | undefined;
  const settle = () => {
    doubt = undefined;
  };
  return {
    settle,
    async create(draft: Draft): Promise<Sheet> {
      const text = JSON.stringify(draft);
      const earlier = doubt?.text === text ? doubt.before : undefined;
      const before = await list();
      const made =
        earlier && before.find((sheet) => isLike(sheet, draft) && !earlier.some(({ id }) => id === sheet.id));
      if (!made) doubt = { text, before };
      const sheet = made ?? (await create(draft))?.fiche;
      if (!sheet) throw new Error(UNREADABLE_ANSWER);
      settle();
      return sheet;
    },
  };
}

/** The lists leave out one or the other of these fields. */
const isLike = ({ scope, createdByName }: NewSheet, draft: { scope: string }): boolean =>
  (scope ?? draft.scope) === draft.scope && (createdByName ?? currentUser()?.fullName) === currentUser()?.fullName;
