import type { Employee } from '../areas/breakage';

export const EMPLOYEES: readonly Employee[] = [
  { id: 'E1', firstName: 'Solofo', lastName: 'Rakotondrabe' },
  { id: 'E2', firstName: 'Marie Joséphine Voahangy Lalaina', lastName: 'Andriantsitohainamananarivo' },
  { id: 'E3', firstName: 'Bema', lastName: 'Zafy' },
  { id: 'E4', firstName: 'Rivo', lastName: 'Randria', deletedAt: '2024-05-02T08:00:00.000Z' },
];
