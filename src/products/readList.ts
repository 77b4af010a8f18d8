import { UNREADABLE_ANSWER } from '../kit/erreurLecture';
import { recordsOf } from '../kit/recordValues';
import { apiRequest } from '../link/apiRequest';

/** The live rows of a whole collection. An answer that is no list is a failed read. */
export async function readList<Row extends object>(path: string, unreadable = UNREADABLE_ANSWER): Promise<Row[]> {
  const answer = await apiRequest<unknown>(path);
  if (!Array.isArray(answer)) throw new Error(unreadable);
  return recordsOf<Row & { deletedAt?: unknown }>(answer).filter(({ deletedAt }) => !deletedAt);
}
