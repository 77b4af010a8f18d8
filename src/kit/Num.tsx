import type { ReactNode } from 'react';

interface TextProps {
  children: ReactNode;
  className?: string;
}

const classes = (own: string, added?: string) => (added ? `${own} ${added}` : own);

/** An amount, a date, a count, a phone number: read from left to right in every language, never broken. */
export function Num({ children, className }: TextProps) {
  return <span className={classes('num', className)}>{children}</span>;
}

/** A code that people compare or spell out. It is data: the translation leaves it alone. */
export function Code({ children, className }: TextProps) {
  return (
    <span className={classes('code', className)} data-zuvi-brut="">
      {children}
    </span>
  );
}

/**
 * A name typed by people: it keeps its own direction, and the translation leaves it alone. A sentence around it is
 * translated in two pieces; one that needs its name in another place takes it as a plain value instead.
 */
export function Name({ children, className }: TextProps) {
  return (
    <bdi className={className} data-zuvi-brut="">
      {children}
    </bdi>
  );
}
