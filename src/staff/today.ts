import { localDayKey } from '../kit/days';
import { platform } from '../link/platform';
import { monthOf } from './payroll/payrollRecords';

/** The phone's own day, "2027-01-04". */
export const today = (): string => localDayKey(new Date(platform.now()));

export const currentMonth = (): string => monthOf(today());
