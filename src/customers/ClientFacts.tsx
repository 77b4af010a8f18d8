import { clientWarehouseIds } from '../client-records/clientMatching';
import { type Client, FEE_MODE_LABELS } from '../client-records/clientRecord';
import { Chip } from '../kit/Chip';
import { toNumber } from '../kit/cents';
import { DetailSection, InfoRow } from '../kit/DetailSection';
import { formatAriary } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import type { ClientChoices } from './clientReads';

interface ClientFactsProps {
  client: Client;
  /** They give the names of what the customer holds as ids. */
  choices: ClientChoices;
}

/** All that is written down about a customer, by section. One that would be empty is not shown. */
export function ClientFacts({ client, choices }: ClientFactsProps) {
  const { phone, email, address, deliveryFeeMode: feeMode, outstandingDeliveryLimit: limit } = client;
  const zone = choices.zones.find(({ id }) => id === client.deliveryZoneId);
  const category = choices.categories.find(({ id }) => id === client.pricingCategoryId);
  const warehouses = clientWarehouseIds(client).flatMap(
    (wanted) => choices.warehouses.find(({ id }) => String(id) === wanted) ?? [],
  );
  return (
    <>
      <DetailSection title="Coordonnées">
        {phone && <InfoRow icon="call" label="Téléphone" value={<Num>{phone}</Num>} />}
        {email && <InfoRow icon="write" label="Email" value={<Name>{email}</Name>} />}
        {address && (
          <InfoRow icon="address" label="Adresse" value={<Name className="client__address">{address}</Name>} />
        )}
      </DetailSection>
      <DetailSection title="Livraison">
        {zone && <InfoRow icon="deliveries" label="Zone" value={<Name>{zone.name}</Name>} />}
        {feeMode && feeMode !== 'none' && (
          <InfoRow icon="finances" label="Mode de frais" value={FEE_MODE_LABELS[feeMode] ?? feeMode} />
        )}
      </DetailSection>
      <DetailSection title="Tarification">
        {category && <InfoRow icon="price" label="Catégorie tarifaire" value={<Name>{category.name}</Name>} />}
      </DetailSection>
      <DetailSection title="Échéances">
        {daysRow('Paiement (NU)', client.paymentDueDays)}
        {daysRow('Emballage', client.packagingDueDays)}
      </DetailSection>
      <DetailSection title="Plafonds crédit">
        {ceilingRow('Plafond Marchandise (NU)', client.merchandiseCeiling)}
        {ceilingRow('Plafond Emballage', client.packagingCeiling)}
        {limit != null && (
          <InfoRow icon="slips" label="Limite bordereaux en cours" value={<Num>{toNumber(limit)}</Num>} />
        )}
      </DetailSection>
      <DetailSection title={`Entrepôts (${warehouses.length})`}>
        {warehouses.length > 0 && (
          <div className="chips client__warehouses">
            {warehouses.map(({ id, name }) => (
              <Chip key={id}>
                <Name>{name}</Name>
              </Chip>
            ))}
          </div>
        )}
      </DetailSection>
    </>
  );
}

function daysRow(label: string, days: unknown) {
  const count = toNumber(days);
  return count > 0 && <InfoRow icon="agenda" label={label} value={count > 1 ? `${count} jours` : `${count} jour`} />;
}

const ceilingRow = (label: string, ceiling: number | null | undefined) =>
  ceiling != null && <InfoRow icon="protected" label={label} value={<Num>{formatAriary(ceiling)}</Num>} />;
