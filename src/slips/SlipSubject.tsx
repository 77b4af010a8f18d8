import type { ReactNode } from 'react';
import { Name, Num } from '../kit/Num';
import type { SettlementSlip } from './slipRecord';

interface SlipSubjectProps {
  slip: Pick<SettlementSlip, 'id' | 'number' | 'clientName'>;
  /** What follows the slip's number. */
  children?: ReactNode;
}

/** Whose slip a sheet is about: the first thing in it. */
export const SlipSubject = ({ slip, children }: SlipSubjectProps) => (
  <div className="subject">
    <p className="subject__name clamp-2">
      <CustomerName slip={slip} />
    </p>
    <p className="subject__line">
      <Num>{slip.number || slip.id}</Num>
      {children}
    </p>
  </div>
);

export const CustomerName = ({ slip: { clientName } }: SlipSubjectProps) =>
  clientName ? <Name>{clientName}</Name> : 'Sans client';
