import type { ReactNode } from 'react';

interface TexteProps {
  children: ReactNode;
  className?: string;
}

const classes = (propre: string, ajoutees?: string) => (ajoutees ? `${propre} ${ajoutees}` : propre);

/** An amount, a date, a count, a phone number: read from left to right in every language, never broken. */
export function Num({ children, className }: TexteProps) {
  return <span className={classes('num', className)}>{children}</span>;
}

/** A code that people compare or spell out. It is data: the translation leaves it alone. */
export function Code({ children, className }: TexteProps) {
  return (
    <span className={classes('code', className)} data-zuvi-brut="">
      {children}
    </span>
  );
}

/**
 * A name typed by people, standing alone: it keeps its own direction, and the translation leaves it alone. Inside a
 * sentence use a plain `<bdi>`: the sentence is translated as a whole.
 */
export function Nom({ children, className }: TexteProps) {
  return (
    <bdi className={className} data-zuvi-brut="">
      {children}
    </bdi>
  );
}
