import type { ReactNode } from 'react';
import type { Client } from '../client-records/clientRecord';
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
    <span className="order-figures">
      <Figure
        label="Encours NU"
        value={<Num>{formatAriary(data.merchandiseOutstanding)}</Num>}
        limit={ceiling(merchandiseCeiling)}
      />
      <Figure
        label="Encours emballage"
        value={<Num>{formatAriary(data.packagingOutstanding)}</Num>}
        limit={ceiling(packagingCeiling)}
      />
      <Figure
        label="Bordereaux"
        value={libelleBordereauxEnCours(data.slipCount)}
        limit={avecPlafonds && outstandingDeliveryLimit != null && `limite ${outstandingDeliveryLimit}`}
      />
    </span>
  );
}

interface FigureProps {
  label: string;
  value: ReactNode;
  limit?: string | false;
}

/** A small label over its figure. */
export const Figure = ({ label, value, limit }: FigureProps) => (
  <span className="order-figures__one">
    <span className="caps">{label}</span>
    <b>{value}</b>
    {limit && <small>{limit}</small>}
  </span>
);
