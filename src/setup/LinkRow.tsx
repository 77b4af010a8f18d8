import type { ReactNode } from 'react';
import type { Tone } from '../kit/colors';
import { Icon, type IconName } from '../kit/icons';

interface LinkRowProps {
  icon: IconName;
  tone?: Tone;
  title: string;
  children?: ReactNode;
}

/** One fact about the link to the server computer. */
export const LinkRow = ({ icon, tone, title, children }: LinkRowProps) => (
  <div className="action">
    <span className={tone ? `tile tile--${tone}` : 'tile'}>
      <Icon name={icon} />
    </span>
    <span className="action__text">
      <span className="action__label">{title}</span>
      {children && <span className="action__sub">{children}</span>}
    </span>
  </div>
);
