import { exceeds, toNumber } from '../../kit/cents';
import { readSoon } from '../../kit/reads/reads';
import { isTrue } from '../../kit/reads/recordValues';
import { isMissing } from '../../link/errors';
import type { MobileUser } from '../../link/session';
import { parseAssignedUserIds, type Treasury } from '../../treasury/treasuryRecord';
import { readTreasury } from '../../treasury/useTreasuries';

type LectureCaisse = { status: 'found'; doc: Treasury } | { status: 'notFound' | 'error'; doc?: undefined };

/**
 * A look at the cash box before money leaves it. Gives the reason why it cannot, else null: a cash box that cannot be read
 * holds nothing up, for the server computer decides in any case.
 */
export async function verifierCaisseAvantSortie(
  read: () => Promise<LectureCaisse>,
  amount: number,
  sayInsufficient: (name: string, balance: number) => string,
  user?: Pick<MobileUser, 'id' | 'role'> | null,
): Promise<string | null> {
  if (!(amount > 0)) return null;
  const { status, doc }: Partial<LectureCaisse> = (await readSoon(read)) ?? {};
  if (status === 'notFound') return 'Caisse introuvable';
  if (!doc) return null;
  const { assignedUserIds, isOpen, name } = doc;
  const isAssigned = () => assignedUserIds === undefined || parseAssignedUserIds(assignedUserIds).includes(user!.id);
  if (user && user.role !== 'admin' && !isAssigned()) return "Accès refusé : vous n'êtes pas affecté à cette caisse";
  if (!isTrue(isOpen)) return 'Caisse fermée';
  const balance = toNumber(doc.balance);
  return exceeds(amount, balance) ? sayInsufficient(name ?? '', balance) : null;
}

export const lireCaisse = (id: string) => async (): Promise<LectureCaisse> => {
  try {
    return { status: 'found', doc: await readTreasury(id) };
  } catch (error) {
    return { status: isMissing(error) ? 'notFound' : 'error' };
  }
};
