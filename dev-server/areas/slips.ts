import type { Office } from '../area';
import { checkRight } from '../rights';
import { fillSlips } from '../samples/fill';
import type { Slip } from './slipBook';

/** The right behind each field by which the phone changes a slip directly. */
const RIGHTS = {
  archivedAt: 'settlements:archive',
  litigeReason: 'settlements:litige',
  rescheduledRecoveryDate: 'settlements:reschedule',
};

/** The customers' settlement slips: read as one list, and changed in their status and days. */
export function slips(office: Office) {
  const slips = office.collection<Slip>('settlement_slips');
  fillSlips(office);

  office.call('GET /settlementSlips/list', () => slips.rows());

  office.call('PATCH /settlement_slips/:id', ({ id, body, user }) => {
    for (const [field, right] of Object.entries(RIGHTS)) if (field in body) checkRight(user, right);
    return slips.update(id, body);
  });
}
