import { listOf } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';

/** The live rows of a whole collection. An answer that is no list is a failed read. */
export const readList = async <Row extends object>(path: string, unreadable?: string): Promise<Row[]> =>
  listOf<Row & { deletedAt?: unknown }>(await apiRequest(path), unreadable).filter(({ deletedAt }) => !deletedAt);
