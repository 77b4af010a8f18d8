import { EmptyState } from '../kit/EmptyState';
import { formatAriary } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import type { PackagingAggregate } from '../slips/slipCalculations';

interface SlipPackagingSheetProps {
  onClose: () => void;
  aggregates: readonly PackagingAggregate[];
}

type Counts = Pick<PackagingAggregate, 'delivered' | 'returned' | 'remaining'>;

/** Of each bottle and crate of a slip: how many went out, came back, and are still with the customer. */
export function SlipPackagingSheet({ onClose, aggregates }: SlipPackagingSheetProps) {
  const sum = (field: keyof Counts | 'remainingValue') => aggregates.reduce((total, item) => total + item[field], 0);
  return (
    <BottomSheet onClose={onClose} title="Détails emballages" initialHeightPct={75}>
      {aggregates.length === 0 ? (
        <EmptyState icon="packaging" title="Aucun emballage sur ce bordereau" />
      ) : (
        <table className="packaging">
          <thead>
            <tr className="caps">
              <th>Désignation</th>
              <th>Vendu</th>
              <th>Retour</th>
              <th>Reste</th>
            </tr>
          </thead>
          <tbody>
            {aggregates.map((item) => (
              <tr key={`${item.itemType} ${item.itemId}`}>
                <th>
                  <span className="clamp-2">
                    <Name>{item.designation}</Name>
                  </span>
                  <span className="action__sub">
                    {item.itemType === 'bottle' ? 'Bouteille' : 'Casier'}
                    {item.unitPrice > 0 && (
                      <>
                        {' · '}
                        <Num>{formatAriary(item.unitPrice)}/u</Num>
                      </>
                    )}
                  </span>
                </th>
                <CountCells {...item} />
              </tr>
            ))}
          </tbody>
          <tfoot>
            <tr>
              <th>
                Total
                <span className="action__sub">
                  {'Valeur reste : '}
                  <Num>{formatAriary(sum('remainingValue'))}</Num>
                </span>
              </th>
              <CountCells delivered={sum('delivered')} returned={sum('returned')} remaining={sum('remaining')} />
            </tr>
          </tfoot>
        </table>
      )}
    </BottomSheet>
  );
}

function CountCells({ delivered, returned, remaining }: Counts) {
  const look = remaining > 0 ? 'is-warning' : remaining < 0 ? 'is-brand' : 'is-soft';
  return (
    <>
      <td>
        <Num>{delivered}</Num>
      </td>
      <td>
        <Num>{returned > 0 ? `−${returned}` : 0}</Num>
      </td>
      <td>
        <Num className={`packaging__rest ${look}`}>{remaining}</Num>
      </td>
    </>
  );
}
