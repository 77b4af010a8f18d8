import { DepositRow } from '../../kit/entry/DepositRow';
import { Name } from '../../kit/Num';
import { isCrate, packagingName } from '../purchaseLines';
import type { LineStandings } from './closedLines';
import { type Lines, productIdOf } from './orderLines';
import { PurchaseLineRow } from './PurchaseLineRow';
import { findPackaging, type SupplierCatalog } from './supplierCatalogue';

interface PurchaseLinesProps {
  lines: Lines;
  catalog: SupplierCatalog;
  standings: LineStandings;
  supplier: string;
  onQuantity: (lineId: string, quantity: number) => void;
  onEdit: (lineId: string, focusQuantity: boolean) => void;
  onRemove: (lineId: string) => void;
}

/** The articles of the order, in the order in which they were added. */
export function PurchaseLines({ lines, catalog, standings, supplier, ...commands }: PurchaseLinesProps) {
  if (lines.length === 0) {
    return (
      <div className="entry-empty">
        <b>Aucun article saisi</b>
        <p>
          Touchez « Ajouter un article » pour chercher dans le catalogue de <Name>{supplier}</Name>.
        </p>
      </div>
    );
  }
  return (
    <ul>
      {lines.map((line) => {
        const standing = standings.get(line.id!);
        return (
          <PurchaseLineRow
            key={line.id}
            line={line}
            packaging={findPackaging(catalog, productIdOf(line), line.supplierPackagingId)}
            hasPackages={Boolean(catalog.get(productIdOf(line))?.packagings.length)}
            state={standing?.state}
            chip={standing?.chip}
            {...commands}
          />
        );
      })}
    </ul>
  );
}

/** The deposits that follow from them. */
export function PackagingLinesTab({ deposits }: { deposits: Lines }) {
  return (
    <>
      <p className="field__help">Calculés d’après les articles et les colis. Rien à saisir.</p>
      {deposits.length === 0 && (
        <p className="entry-empty">
          Aucun emballage prévu — les produits commandés n'ont pas de bouteille consignée ni de conditionnement avec
          casier.
        </p>
      )}
      <ul>
        {deposits.map((line) => (
          <DepositRow key={line.id} {...line} isCrate={isCrate(line)} designation={packagingName(line)} />
        ))}
      </ul>
    </>
  );
}
