import { expect, test } from 'vitest';
import { countByStatus, type EmployeeFilters, filterEmployees, searchEmployees, searchTexts } from './employeeFilters';

const employees = [
  { id: 'driver', firstName: 'Élodie', lastName: 'Zafy', position: 'driver', status: 'active', phone: '034 11' },
  { id: 'away', firstName: 'Soa', lastName: 'Driver', position: 'cashier', status: 'on_leave' },
  { id: 'gone', firstName: 'Bema', lastName: 'Zafy', position: 'driver', status: 'terminated' },
  // From before there was a status.
  { id: 'old', firstName: 'Nirina', lastName: null, status: null },
];

test.each<[EmployeeFilters['status'], string, string, string[]]>([
  ['active', 'all', '', ['driver', 'away', 'old']],
  ['on_leave', 'all', '', ['away']],
  ['terminated', 'all', '', ['gone']],
  ['all', 'driver', '', ['driver', 'gone']],
  ['active', 'driver', 'elodie z', ['driver']],
  // The code of the position is found, its label is not.
  ['all', 'all', ' driver ', ['driver', 'away', 'gone']],
  ['all', 'all', 'chauffeur', []],
  ['all', 'all', '034', ['driver']],
])('employees of status %s and position %s, searched by "%s"', (status, position, search, shown) => {
  const filtered = filterEmployees(employees, { status, position });
  expect(searchEmployees(filtered, searchTexts(employees), search).map(({ id }) => id)).toEqual(shown);
});

test('whoever is on leave counts among those who work here', () => {
  expect(countByStatus(employees)).toEqual({ active: 3, terminated: 1, all: 4 });
});
