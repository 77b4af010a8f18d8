import { formatNombre } from '../formats';

/** How far back a partly loaded list goes, and how to see more. */
interface Counts {
  /** The rows that the page's filter keeps. */
  retenus: number;
  /** The rows read from the server. */
  lus: number;
  /** The kept rows that the page displays. */
  affiches: number;
}

export function consigneTotauxMouvements({ retenus, lus, affiches }: Counts): string {
  return retenus > affiches
    ? `Totaux des ${formatNombre(retenus)} mouvements retenus, parmi les ${formatNombre(lus)} plus récents déjà lus. Pour remonter plus loin : « Afficher … de plus », puis « Charger plus ».`
    : `Totaux des ${formatNombre(retenus)} mouvements retenus, parmi les ${formatNombre(lus)} plus récents déjà lus. Pour remonter plus loin : « Charger plus ».`;
}

export function consigneRechercheBons({ retenus, lus, affiches }: Counts): string {
  return retenus > affiches
    ? `La recherche porte sur les ${formatNombre(lus)} bons déjà lus. Pour remonter plus loin : « Afficher … de plus », puis « Charger plus ».`
    : `La recherche porte sur les ${formatNombre(lus)} bons déjà lus. Pour remonter plus loin : « Charger plus ».`;
}
