import { type ReactNode, useState } from 'react';
import { SearchField } from '../../kit/fields/SearchField';
import { formatAriary } from '../../kit/formats';
import { tapFeedback } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { LongList } from '../../kit/lists/LongList';
import { searchIn } from '../../kit/lists/search';
import { Name, Num } from '../../kit/Num';
import type { SupplierSettlement } from '../../purchasing/supplierRecord';
import { refBordereau, refBordereauDiese } from '../settlementRecord';

interface TargetListProps {
  targets: readonly SupplierSettlement[];
  search: string;
  onSearch: (search: string) => void;
  /** Told when the search finds none. */
  noMatch: ReactNode;
  /** Under the reference of each. */
  detailOf?: (target: SupplierSettlement) => ReactNode;
  /** The document is on its way to this one. */
  busyId?: string;
  disabled: boolean;
  onChoose: (target: SupplierSettlement) => void;
}

const ROW_HEIGHT_PX = 57;

/** The settlements to which a document can go. */
export function TargetList({ targets, search, onSearch, noMatch, busyId, disabled, ...row }: TargetListProps) {
  // No row moves under the thumb, as one tap may be all it takes: what is read later stands at the end, what goes stays.
  const [opened] = useState(targets);
  const inPlace = [...new Map([...opened, ...targets].map((target) => [target.id, target])).values()];
  const found = searchIn(inPlace, search, (target) => [target.number, refBordereau(target)]);
  return (
    <>
      <fieldset disabled={disabled}>
        <SearchField value={search} onChange={onSearch} placeholder="Rechercher par numéro…" />
      </fieldset>
      {found.length === 0 && noMatch}
      <div>
        <LongList items={found} of={search} heightPx={ROW_HEIGHT_PX}>
          {(target) => (
            <button
              key={target.id}
              type="button"
              className="action tap"
              disabled={disabled || !targets.includes(target)}
              onClick={(event) => {
                tapFeedback(event);
                row.onChoose(target);
              }}
            >
              <span className="action__text">
                <span className="action__label">
                  <Name>{refBordereauDiese(target)}</Name>
                </span>
                {row.detailOf && <span className="action__sub">{row.detailOf(target)}</span>}
              </span>
              {target.id === busyId ? (
                <Icon name="waiting" />
              ) : (
                <span className="target__amount">
                  <Num>{formatAriary(target.amount)}</Num>
                  <span className="action__sub">solde actuel</span>
                </span>
              )}
            </button>
          )}
        </LongList>
      </div>
    </>
  );
}
