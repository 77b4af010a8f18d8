import type { Tone } from '../kit/colors';

/** Somebody who works, or has worked, for the business. */
export interface Employee {
  id: string;
  firstName?: string | null;
  lastName?: string | null;
  phone?: string | null;
  email?: string | null;
  address?: string | null;
  /** The number of his identity card, "CIN". */
  nationalId?: string | null;
  /** A key of `EMPLOYEE_POSITIONS`. */
  position?: string | null;
  /** The name of a position that the table does not have. */
  customPosition?: string | null;
  /** Days. */
  hireDate?: string | null;
  endDate?: string | null;
  /** For a month, in `currency`. */
  baseSalary?: number | null;
  /** "MGA" where it is missing. All records of his pay take it. */
  currency?: string | null;
  /** A key of `EMPLOYEE_STATUSES`: read it with `employeeStatus`. */
  status?: string | null;
  notes?: string | null;
  /** Whom to warn, and his telephone. */
  emergencyContact?: string | null;
  emergencyPhone?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
  deletedAt?: string | null;
}

/** In the order in which they are offered. */
export const EMPLOYEE_POSITIONS = {
  driver: { label: 'Chauffeur' },
  delivery_helper: { label: 'Aide-livreur' },
  warehouse: { label: 'Magasinier' },
  cashier: { label: 'Caissier(ère)' },
  accountant: { label: 'Comptable' },
  sales_rep: { label: 'Commercial' },
  manager: { label: 'Manager' },
  director: { label: 'Directeur' },
  maintenance: { label: 'Maintenance' },
  security: { label: 'Sécurité' },
  cleaner: { label: "Agent d'entretien" },
  debt_collector: { label: 'Recouvreur' },
  other: { label: 'Autre' },
} as const satisfies Record<string, { label: string }>;

/** No tone is neutral. */
export const EMPLOYEE_STATUSES = {
  active: { label: 'Actif', tone: 'success' },
  on_leave: { label: 'En congé', tone: 'warning' },
  terminated: { label: 'Terminé', tone: undefined },
} as const satisfies Record<string, { label: string; tone?: Tone }>;

export type EmployeeStatus = keyof typeof EMPLOYEE_STATUSES;

/** One that is missing or unknown counts as "active". */
export const employeeStatus = ({ status }: Pick<Employee, 'status'>): EmployeeStatus =>
  EMPLOYEE_STATUSES[status as EmployeeStatus] ? (status as EmployeeStatus) : 'active';

export const employeeName = ({ firstName, lastName }: Pick<Employee, 'firstName' | 'lastName'>): string =>
  `${firstName ?? ''} ${lastName ?? ''}`.trim();

/** `isOwn`: typed by people, and so never translated. */
export function employeePosition({ position, customPosition }: Pick<Employee, 'position' | 'customPosition'>): {
  text: string;
  isOwn: boolean;
} {
  if (position === 'other' && customPosition) return { text: customPosition, isOwn: true };
  const known = EMPLOYEE_POSITIONS[position as keyof typeof EMPLOYEE_POSITIONS];
  return { text: known?.label ?? (position || '—'), isOwn: !known && Boolean(position) };
}

export const currencyOf = ({ currency }: Pick<Employee, 'currency'>): string => currency || 'MGA';

/** Behind an amount that is typed. */
export function currencyUnit(employee: Pick<Employee, 'currency'>): string {
  const currency = currencyOf(employee);
  return currency === 'MGA' ? 'Ar' : currency;
}
