import { memo } from 'react';
import type { Client } from '../client-records/clientRecord';
import { useOpening } from '../kit/lists/entrance';
import { LongList } from '../kit/lists/LongList';
import { useListPlace } from '../kit/lists/listPlace';
import { ClientCard, type ClientCardProps } from './ClientCard';
import type { ClientChoices } from './clientReads';

interface ClientRowsProps extends Pick<ClientCardProps, 'onOpen' | 'onActions'> {
  clients: readonly Client[];
  /** Names what chose these customers: with other filters, another list begins. */
  chosenBy: string;
  /** They give the names of zones and tariffs. */
  choices: ClientChoices;
}

const CARD_HEIGHT_PX = 142;

/** The cards of the list. A typed letter is drawn before them. */
export const ClientRows = memo(function ClientRows({ clients, chosenBy, choices, ...commands }: ClientRowsProps) {
  const isOpening = useOpening();
  const place = useListPlace(chosenBy);
  return (
    <LongList items={clients} of={chosenBy} heightPx={CARD_HEIGHT_PX} place={place}>
      {(client, index) => (
        <ClientCard
          key={client.id}
          client={client}
          zone={nameIn(choices.zones, client.deliveryZoneId)}
          category={nameIn(choices.categories, client.pricingCategoryId)}
          index={index}
          isOpening={isOpening}
          {...commands}
        />
      )}
    </LongList>
  );
});

const nameIn = (rows: readonly { id: string; name?: string }[], wanted?: string | null): string | undefined =>
  rows.find(({ id }) => id === wanted)?.name;
