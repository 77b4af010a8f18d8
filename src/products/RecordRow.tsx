import type { ReactNode } from 'react';
import { Icon, type IconName } from '../kit/icons';
import { Name } from '../kit/Num';
import './products.css';

interface RecordRowProps {
  icon?: IconName;
  /** In place of the icon. */
  start?: ReactNode;
  /** Typed by people. */
  name: string;
  isDefault?: boolean;
  chip?: ReactNode;
  text: ReactNode;
  /** Its icon buttons. */
  children: ReactNode;
}

/** One record of a section of the product form. The default one has a coloured tile and a star. */
export const RecordRow = ({ icon, start, name, isDefault = false, chip, text, children }: RecordRowProps) => (
  <li className="record-row">
    {start}
    {icon && (
      <span className={isDefault ? 'tile tile--small tile--brand' : 'tile tile--small'}>
        <Icon name={icon} size={16} />
      </span>
    )}
    <span className="record-row__text">
      <span className="record-row__name">
        <Name>{name}</Name>
        {isDefault && <Icon name="default" size={14} className="is-brand" />}
        {chip}
      </span>
      <span className="action__sub">{text}</span>
    </span>
    <span className="record-row__buttons">{children}</span>
  </li>
);
