import type { BreakageLine, BreakageSheet } from '../areas/breakage';
import type { Calendar } from './calendar';
import { BOTTLES, CRATES, PRODUCTS } from './catalogue';

export const sampleBreakageSheets = ({ day, today }: Calendar): readonly BreakageSheet[] => [
  sheet(12, 'product', today(0.1)),
  sheet(13, 'packaging', day(1)),
  sheet(14, 'packaging', today(0.2)),
  sheet(9, 'product', day(8), 'validated'),
];

const sheet = (number: number, scope: string, date: string, status = 'draft'): BreakageSheet => ({
  id: `FC${number}`,
  number: `FC-${String(number).padStart(4, '0')}`,
  scope,
  status,
  date,
  warehouseId: '3',
});

export const sampleBreakageLines = (): readonly BreakageLine[] => [
  line(1, 'FC12', 'P1', 3, { enteredBy: 'U-comptage', employeeId: 'E1' }),
  // Found again: it comes back.
  line(2, 'FC12', 'P3', -2, { enteredBy: 'U-comptage', employeeId: 'E2', notes: 'Retrouvées derrière la palette' }),
  // Its employee has left since.
  line(3, 'FC12', 'P6', 1, { enteredBy: 'U-comptage', employeeId: 'E4' }),
  line(4, 'FC12', 'P2', 2.5, { enteredBy: 'U-comptage2', employeeId: 'E3' }),
  line(5, 'FC12', 'P1', 12, { employeeId: 'E3' }),
  line(6, 'FC13', 'B1', 24, { enteredBy: 'U-comptage', employeeId: 'E2' }),
  line(7, 'FC9', 'P3', 4, { enteredBy: 'U-comptage', employeeId: 'E2' }),
];

function line(
  number: number,
  sheetId: string,
  itemId: string,
  quantity: number,
  fields: Partial<BreakageLine>,
): BreakageLine {
  const product = PRODUCTS.find(({ id }) => id === itemId);
  const packaging = [...BOTTLES, ...CRATES].find(({ id }) => id === itemId);
  return {
    id: `L${number}`,
    sheetId,
    itemType: product ? 'product' : BOTTLES.some(({ id }) => id === itemId) ? 'bottle' : 'crate',
    itemId,
    itemName: product?.name ?? packaging!.designation,
    quantity,
    ...fields,
  };
}
