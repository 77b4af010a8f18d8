import type { Client } from '../client-records/clientRecord';
import { TotalCell } from '../kit/entry/TotalsFooter';
import { formatAriary } from '../kit/formats';
import { Num } from '../kit/Num';
import { type ClientEncours, libelleBordereauxEnCours } from './outstanding';

export interface BandeEncoursProps {
  data: ClientEncours;
  client: Pick<Client, 'merchandiseCeiling' | 'packagingCeiling' | 'outstandingDeliveryLimit'>;
  avecPlafonds: boolean;
}

/** What a customer owes, beside his ceilings. */
export function BandeEncours({ data, client, avecPlafonds }: BandeEncoursProps) {
  const { merchandiseCeiling, packagingCeiling, outstandingDeliveryLimit } = client;
  const ceiling = (value: number | null | undefined) =>
    avecPlafonds && value != null && `plafond ${formatAriary(value)}`;
  return (
    <span className="total-cells">
      <TotalCell
        label="Encours NU"
        value={<Num>{formatAriary(data.merchandiseOutstanding)}</Num>}
        limit={ceiling(merchandiseCeiling)}
      />
      <TotalCell
        label="Encours emballage"
        value={<Num>{formatAriary(data.packagingOutstanding)}</Num>}
        limit={ceiling(packagingCeiling)}
      />
      <TotalCell
        label="Bordereaux"
        value={libelleBordereauxEnCours(data.slipCount)}
        limit={avecPlafonds && outstandingDeliveryLimit != null && `limite ${outstandingDeliveryLimit}`}
      />
    </span>
  );
}
