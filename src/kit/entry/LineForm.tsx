import type { ReactNode } from 'react';
import { onEnterKey } from '../fields/Field';

interface LineFormProps {
  /** The keyboard's "done", wherever it is pressed. */
  onEnter: () => unknown;
  children: ReactNode;
}

/** The fields of one line of a document. */
export const LineForm = ({ onEnter, children }: LineFormProps) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the fields in it take the keys
  <div className="entry-form" onKeyDown={onEnterKey(onEnter)}>
    {children}
  </div>
);
