import type { ReactNode } from 'react';

interface TotalLineProps {
  label: string;
  /** The amount, in a `Num`. */
  children: ReactNode;
}

/** What the fields of a sheet come to. */
export const TotalLine = ({ label, children }: TotalLineProps) => (
  <p className="total-line">
    <span>{label}</span>
    <b>{children}</b>
  </p>
);
