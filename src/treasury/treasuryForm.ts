/** What the form of a treasury reads, checks and saves. */
import { type NewEntry, storeOnce } from '../journal/storeOnce';
import { sortByName } from '../kit/lists/nameOrder';
import { recordPath } from '../kit/reads/reads';
import { isList, isTrue, recordsOf, withTexts } from '../kit/reads/recordValues';
import type { Warehouse } from '../kit/warehouses';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';
import { currentUser, type MobileUser } from '../link/session';
import { parseAssignedUserIds, TREASURY_TYPES, type Treasury } from './treasuryRecord';

/** As they are typed. */
export interface TreasuryFields {
  name: string;
  type: string;
  currency: string;
  warehouseId: string | null;
  assignedUserIds: string[];
}

export const fieldsOf = (treasury?: Treasury): TreasuryFields => ({
  name: treasury?.name ?? '',
  type: treasury?.type || 'cash',
  currency: treasury?.currency || 'MGA',
  warehouseId: treasury?.warehouseId || null,
  assignedUserIds: parseAssignedUserIds(treasury?.assignedUserIds),
});

export function whatIsWrong({ name, type }: TreasuryFields): string | undefined {
  if (!name.trim()) return 'Le nom de la caisse est requis';
  return type in TREASURY_TYPES ? undefined : 'Type de caisse invalide';
}

/** Fails when another treasury has this name. Where the list cannot be read, any name will do. */
export async function checkName({ name }: TreasuryFields, ownId: string | undefined): Promise<void> {
  const key = (text: string | null | undefined) => (text ?? '').trim().toLowerCase();
  const treasuries = await readRows<Treasury>('/treasuries');
  if (treasuries.some((other) => other.id !== ownId && key(other.name) === key(name))) {
    throw new Error(`Une caisse nommée "${name.trim()}" existe déjà`);
  }
}

/** `treasury`: the existing one. `entry`: what the sheet keeps of a new one. */
export async function saveTreasury(
  typed: TreasuryFields,
  treasury: Treasury | undefined,
  entry: NewEntry,
): Promise<void> {
  const fields = { ...typed, name: typed.name.trim(), currency: typed.currency || 'MGA' };
  if (treasury) {
    // Users that could not be read stay, unless others were chosen.
    const isKept = typed.assignedUserIds.length === 0 && !isList(treasury.assignedUserIds);
    const body = isKept ? { ...fields, assignedUserIds: undefined } : fields;
    await apiRequest(recordPath('treasuries', treasury.id), { method: 'PATCH', body });
    return;
  }
  const now = new Date(platform.now()).toISOString();
  const { id: createdByUserId, fullName, username } = currentUser() ?? {};
  await storeOnce(entry, newTreasuryId, 'treasuries', fields, {
    balance: 0,
    isOpen: false,
    createdAt: now,
    updatedAt: now,
    createdByUserId,
    createdByUserName: fullName || username,
  });
}

const newTreasuryId = (): string => `T${platform.now()}${String(Math.floor(1000 * Math.random())).padStart(3, '0')}`;

/** Missing flags mean that the row is in use. */
interface Listed {
  deletedAt?: unknown;
  isActive?: unknown;
}

export type User = Pick<MobileUser, 'id' | 'username' | 'fullName'>;

/** The users and warehouses that a treasury can have; none of those that cannot be read. */
export async function readChoices() {
  const [users, warehouses] = await Promise.all([
    readRows<User & Listed>('/users'),
    readRows<Warehouse>('/warehouses'),
  ]);
  const isInUse = ({ deletedAt, isActive }: Listed) => !deletedAt && (isActive == null || isTrue(isActive));
  return {
    users: sortByName(users.filter(isInUse), ({ fullName, username }) => fullName || username),
    warehouses: warehouses.filter(isInUse),
  };
}

const readRows = async <Row extends object>(path: string) =>
  withTexts(recordsOf<Row>(await apiRequest(path).catch(() => [])));
