import type { FormNotice } from '../kit/BandeauAvis';
import { msgColisIllisibles, msgColisRelectureImpossible } from './colisDeVente';
import type { Catalogue } from './orderCatalogue';
import { avisReferencesIllisibles } from './orderChecks';
import type { OrderEntry } from './orderEntry';

/** What is known of the catalogue only once it has been read. */
export function readNotices({ loading, error, stockError, unreadable }: Catalogue) {
  return {
    references: loading ? null : avisReferencesIllisibles(unreadable),
    stock:
      loading || error !== null || stockError === null
        ? null
        : `Stock des entrepôts illisible (${stockError}) : les stocks affichés peuvent être faux. La commande reste possible.`,
  };
}

/** All that is missing or old while articles are chosen. */
export function searchNotices(catalogue: Catalogue, entry: OrderEntry): FormNotice[] {
  const { colis } = catalogue;
  const { references, stock } = readNotices(catalogue);
  const retry = { libelle: 'Réessayer', onClick: () => void entry.catalogue.relireColisEtPrix(true) };
  const notices: FormNotice[] = [];
  if (colis.etat === 'erreur') {
    notices.push({ cle: 'colis', niveau: 'erreur', message: msgColisIllisibles(colis.erreur), action: retry });
  }
  if (references) {
    const reload = { libelle: 'Recharger', onClick: entry.reload };
    notices.push({ cle: 'references', niveau: 'erreur', message: references, action: reload });
  }
  if (colis.etat === 'ok' && colis.erreurRelecture !== null) {
    const message = msgColisRelectureImpossible(colis.erreurRelecture);
    notices.push({ cle: 'colis-relecture', niveau: 'avertissement', message, action: retry });
  }
  if (stock) notices.push({ cle: 'stock', niveau: 'avertissement', message: stock });
  return notices;
}
