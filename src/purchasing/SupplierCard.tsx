import { memo, type RefObject } from 'react';
import { IconButton } from '../kit/Button';
import { Icon } from '../kit/icons';
import { useEntrance } from '../kit/lists/entrance';
import { ListCard } from '../kit/lists/ListCard';
import { Code, Name, Num } from '../kit/Num';
import type { Supplier } from './supplierRecord';

interface SupplierCardProps {
  supplier: Supplier;
  /** His place in the list. */
  index: number;
  /** The page has just opened: its cards enter one after another. */
  isOpening: RefObject<boolean>;
  onOpen: (supplier: Supplier) => void;
  /** None for a user who may do nothing with him. */
  onActions?: (supplier: Supplier) => void;
}

/** One supplier of the list. */
export const SupplierCard = memo(function SupplierCard({
  supplier,
  index,
  isOpening,
  onOpen,
  onActions,
}: SupplierCardProps) {
  const animationDelay = useEntrance(isOpening, index);
  const { id, name, phone, email, address, paymentTerms } = supplier;
  return (
    <ListCard
      title={<Name>{name}</Name>}
      titleRight={
        onActions && <IconButton icon="other-actions" label="Plus d'actions" onClick={() => onActions(supplier)} />
      }
      animationDelay={animationDelay}
      onClick={() => onOpen(supplier)}
      footer={
        <div className="supplier-card">
          {(phone || email) && (
            <p>
              {phone && (
                <span>
                  <Icon name="call" size={14} />
                  <Num>{phone}</Num>
                </span>
              )}
              {email && (
                <span className="supplier-card__long">
                  <Icon name="write" size={14} />
                  <Name className="cut">{email}</Name>
                </span>
              )}
            </p>
          )}
          <p>
            {address && (
              <span className="supplier-card__long">
                <Icon name="address" size={14} />
                <Name className="cut">{address}</Name>
              </span>
            )}
            {Boolean(paymentTerms) && <Num>{`${paymentTerms}j`}</Num>}
            <Code>#{id}</Code>
          </p>
        </div>
      }
    />
  );
});
