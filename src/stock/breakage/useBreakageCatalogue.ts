import { useState } from 'react';
import { derniereLecture } from '../../kit/reads/derniereLecture';
import { type CatalogueCasse, chargerCatalogueCasse } from './casseApi';

/** What the lines of a fiche can name. It is read after each reading of the fiche, which tells its scope. */
export function useBreakageCatalogue() {
  const [catalogue, setCatalogue] = useState<CatalogueCasse>({ articles: [], employes: [], illisibles: false });
  const [latest] = useState(derniereLecture);
  return {
    catalogue,
    async readCatalogue(scope: string) {
      const number = latest.demarrer();
      const read = await chargerCatalogueCasse(scope);
      if (latest.estLaDerniere(number)) setCatalogue(read);
    },
  };
}
