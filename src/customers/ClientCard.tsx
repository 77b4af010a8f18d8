import { memo, type RefObject } from 'react';
import type { Client } from '../client-records/clientRecord';
import { IconButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { toNumber } from '../kit/cents';
import { COLORS } from '../kit/colors';
import { formatDateHeure } from '../kit/formats';
import { useEntrance } from '../kit/lists/entrance';
import { ListCard } from '../kit/lists/ListCard';
import { Name } from '../kit/Num';

export interface ClientCardProps {
  client: Client;
  /** Nothing for one that is not known. */
  zone?: string;
  category?: string;
  /** His place in the list. */
  index: number;
  /** The page has just opened: its cards enter one after another. */
  isOpening: RefObject<boolean>;
  onOpen: (client: Client) => void;
  onActions: (client: Client) => void;
}

/** One customer of the list. */
export const ClientCard = memo(function ClientCard({
  client,
  zone,
  category,
  index,
  isOpening,
  onOpen,
  onActions,
}: ClientCardProps) {
  const animationDelay = useEntrance(isOpening, index);
  const isInactive = client.status === 'inactive';
  const time = client.updatedAt || client.createdAt;
  const term = (label: string, days: unknown) => {
    const count = toNumber(days);
    return { label, value: count > 0 ? `${count}j` : '—', muted: count <= 0 };
  };
  return (
    <ListCard
      title={<Name>{client.name}</Name>}
      titleRight={<IconButton icon="other-actions" label="Actions" onClick={() => onActions(client)} />}
      breakdown={[term('Éch. NU', client.paymentDueDays), term('Éch. Emb', client.packagingDueDays)]}
      reference={client.phone || client.email || client.address || client.id}
      dateTime={time ? formatDateHeure(time) : undefined}
      statusColor={isInactive ? COLORS.disabled : undefined}
      animationDelay={animationDelay}
      onClick={() => onOpen(client)}
      onLongPress={() => onActions(client)}
      footer={
        (isInactive || zone || category) && (
          <div className="chips">
            {isInactive && <Chip>inactif</Chip>}
            {zone && (
              <Chip icon="address">
                <Name>{zone}</Name>
              </Chip>
            )}
            {category && (
              <Chip icon="price">
                <Name>{category}</Name>
              </Chip>
            )}
          </div>
        )
      }
    />
  );
});
