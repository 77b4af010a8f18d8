import type { ReactNode } from 'react';
import { Icon, type IconName } from '../icons';

export interface RecordRowProps {
  icon?: IconName;
  /** In place of the icon. */
  start?: ReactNode;
  /** A name typed by people stands in `Name`, an amount in `Num`. */
  title: ReactNode;
  /** It has a coloured tile and a star. */
  isDefault?: boolean;
  chip?: ReactNode;
  /** Under the title, joined by middle dots. Empty ones are left out. */
  facts: ReactNode[];
  /** What else there is to say, in lines of their own. */
  notes?: ReactNode;
  /** Its icon buttons. */
  children?: ReactNode;
}

/** One record among its like, in a list of a section. */
export const RecordRow = ({ icon, start, title, isDefault = false, chip, facts, notes, children }: RecordRowProps) => (
  <li className="record-row">
    {start}
    {icon && (
      <span className={isDefault ? 'tile tile--small tile--brand' : 'tile tile--small'}>
        <Icon name={icon} size={16} />
      </span>
    )}
    <div className="record-row__text">
      <p className="record-row__name">
        {title} {isDefault && <Icon name="default" size={14} className="is-brand" />} {chip}
      </p>
      <div className="record-row__facts is-soft">
        <p className="meta__row">
          {facts.filter(Boolean).map((fact, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the facts of a row never move
            <span key={index}>
              <span className="meta__dot">·</span>
              {fact}
            </span>
          ))}
        </p>
      </div>
      {notes}
    </div>
    <span className="record-row__buttons">{children}</span>
  </li>
);
