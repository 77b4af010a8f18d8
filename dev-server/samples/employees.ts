import type { StaffMember } from '../areas/payroll';
import type { Calendar } from './calendar';
import { FAMILIES } from './customers';

export const sampleEmployees = ({ dayKey }: Calendar): readonly StaffMember[] => [
  employee('E1', 'Solofo', 'Rakotondrabe', 'driver', 450_000, {
    phone: '034 00 000 11',
    email: 'solofo@boissons-du-lac.example',
    address: 'Lot IV K 12, Tsarafandry',
    nationalId: '101 234 567 890',
    hireDate: dayKey(900),
    emergencyContact: 'Vola Rakotondrabe',
    emergencyPhone: '034 00 000 12',
    notes: 'Permis C valable jusqu’en 2029.\nNe conduit pas la nuit.',
  }),
  employee('E2', 'Marie Joséphine Voahangy Lalaina', 'Andriantsitohainamananarivo', 'manager', 112_450_000, {
    status: 'on_leave',
    phone: '034 00 000 21',
    hireDate: dayKey(2_000),
  }),
  employee('E3', 'Bema', 'Zafy', 'security', 220_000, {
    status: 'terminated',
    phone: '034 00 000 31',
    hireDate: dayKey(700),
    endDate: dayKey(50),
  }),
  employee('E4', 'Rivo', 'Randria', 'driver', 400_000, { deletedAt: '2024-05-02T08:00:00.000Z' }),
  employee('E5', 'Haja', 'Mamonjy', 'other', 850.5, {
    customPosition: 'Convoyeur de nuit',
    currency: 'EUR',
    phone: '034 00 000 51',
    hireDate: dayKey(120),
  }),
  // From before these fields existed.
  { id: 'E6', firstName: 'Nirina', lastName: 'Fetra', baseSalary: 0, updatedAt: '2024-02-29T06:30:00.000Z' },
  // Whoever has benefits is paid at the office.
  employee('E7', 'Lalao', 'Benja', 'cashier', 380_000, { benefits: [{ label: 'Panier mensuel', amount: 25_000 }] }),
  employee('E8', 'Toky', 'Vola', 'warehouse', 300_000),
  employee('E9', 'Mamy', 'Zafy', 'delivery_helper', 280_000),
  employee('E10', 'Soa', 'Lova', 'cleaner', 250_000),
];

const employee = (
  id: string,
  firstName: string,
  lastName: string,
  position: string,
  baseSalary: number,
  fields: Partial<StaffMember> = {},
): StaffMember => ({
  id,
  firstName,
  lastName,
  position,
  baseSalary,
  currency: 'MGA',
  status: 'active',
  createdAt: '2024-02-01T06:00:00.000Z',
  updatedAt: '2024-02-01T06:00:00.000Z',
  ...fields,
});

const POSITIONS = ['driver', 'delivery_helper', 'warehouse', 'sales_rep'];

/** With the sample ones there are 300. */
export const manyEmployees = (known: number): StaffMember[] =>
  Array.from({ length: 300 - known }, (_, n) =>
    employee(
      `E${100 + n}`,
      FAMILIES[n % FAMILIES.length]!,
      `Ravelona ${n}`,
      POSITIONS[n % POSITIONS.length]!,
      250_000 + 1_000 * n,
      { phone: `034 11 ${100 + (n % 900)} ${10 + (n % 90)}` },
    ),
  );
