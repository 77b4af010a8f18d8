/** What the sheet of one order line shows and gives back for the choices made in it so far. */
import { sameAmount } from '../../kit/cents';
import { estNombreColisValide } from '../../kit/fields/quantity';
import type { ProductPackaging } from '../../products/productRecord';
import { trouverColis } from '../colisDeVente';
import type { DocumentLine } from '../orderRecord';
import {
  type ChoixTarif,
  type ChosenTariff,
  chosenTariff,
  colisIndisponiblePourTarif,
  type EtatTarifs,
  keyOf,
  tarifDeLigne,
  tariffChange,
  withOwnPrice,
} from './lineTariffs';

export interface LineEditInput {
  line: DocumentLine;
  quantity: number | '';
  /** The chosen package, null for the single unit; absent as long as none was chosen. */
  chosen: ProductPackaging | null | undefined;
  /** The key of the chosen tariff; absent as long as none was chosen. */
  chosenKey: string | undefined;
  packagings: readonly ProductPackaging[];
  colisLisibles: boolean;
  peutTarifLigne: boolean;
  etatTarifs: EtatTarifs;
  choixTarifs: (packaging: ProductPackaging | null) => ChoixTarif[] | null;
  prixPour: (packaging: ProductPackaging | null) => number;
}

export interface LineEdit {
  isRepacked: boolean;
  /** The id of the package in force; none for the single unit. */
  packagingId: string | undefined;
  unitPrice: number;
  total: number;
  /** All units, where the line is sold in packages. */
  units: number | undefined;
  /** The tariffs are shown, or why there are none. */
  showsTariffs: boolean;
  colisIndisponible: boolean;
  tariffs: readonly ChoixTarif[] | null;
  key: string;
  /** The line's own tariff cannot price what was chosen: the order would be refused. */
  isBlocked: boolean;
  /** The price on the line, where another one is about to replace it. */
  priceBefore: number | undefined;
  /** What to give back, or null while the line cannot be confirmed. */
  result: {
    quantity: number;
    packaging: ProductPackaging | null | undefined;
    tariff: ChosenTariff | undefined;
  } | null;
}

export function lineEdit(input: LineEditInput): LineEdit {
  const { line, quantity, chosen, packagings, etatTarifs } = input;
  const own = tarifDeLigne(line);
  const linePackagingId = line.packagingId || undefined;
  const isRepacked = chosen !== undefined && chosen?.id !== linePackagingId;
  // The lists may have been read again since the package was chosen: what is shown is what the line will cost.
  const packaging = trouverColis(packagings, isRepacked ? chosen?.id : linePackagingId) ?? (isRepacked ? chosen : null);
  const isValid = estNombreColisValide(quantity);
  const counted = isValid ? quantity : 0;

  const mayHaveTariff = input.peutTarifLigne && (input.colisLisibles || !linePackagingId);
  const priced = isRepacked ? { packagingId: packaging?.id, unitsPerPackage: packaging?.unitsPerPackage } : line;
  const colisIndisponible = mayHaveTariff && colisIndisponiblePourTarif(priced, packaging);
  const offered = mayHaveTariff && !colisIndisponible && etatTarifs.etat === 'ok' ? input.choixTarifs(packaging) : null;
  const tariffs = offered && !isRepacked ? withOwnPrice(offered, line) : offered;
  const key = input.chosenKey ?? (own ? keyOf(own) : 'client');
  const change = tariffs ? tariffChange(tariffs, key, line) : undefined;
  const isRefused = tariffs?.some(({ cle, nonPropose }) => cle === key && nonPropose) ?? false;
  const isBlocked = input.peutTarifLigne && own !== null && (colisIndisponible || isRefused);

  const unitPrice = change?.unitPrice ?? (isRepacked ? input.prixPour(packaging) : line.unitPrice);
  const { unitsPerPackage } = priced;
  return {
    isRepacked,
    packagingId: priced.packagingId || undefined,
    unitPrice,
    total: counted * unitPrice,
    units: unitsPerPackage ? counted * unitsPerPackage : undefined,
    showsTariffs: mayHaveTariff && (colisIndisponible || etatTarifs.etat !== 'ok' || Boolean(tariffs?.length)),
    colisIndisponible,
    tariffs,
    key,
    isBlocked,
    priceBefore: change && !isBlocked && !sameAmount(unitPrice, line.unitPrice) ? line.unitPrice : undefined,
    result:
      isBlocked || !isValid
        ? null
        : { quantity, packaging: isRepacked ? packaging : undefined, tariff: change && chosenTariff(change) },
  };
}
