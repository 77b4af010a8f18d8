import { Fragment, type ReactNode } from 'react';
import { Icon, type IconName } from '../kit/icons';
import { Name, Num } from '../kit/Num';

interface LineRowProps {
  icon?: IconName;
  /** Data; "—" stands for none. */
  name: string | undefined;
  /** Set apart by middle dots. What is absent or false is left out. */
  details: readonly ReactNode[];
  amount: string;
}

/** One line of a purchase order or a supplier's document. */
export function LineRow({ icon, name, details, amount }: LineRowProps) {
  const shown = details.filter(Boolean);
  return (
    <div className="ledger">
      {icon && <Icon name={icon} className="is-muted" />}
      <div className="ledger__main">
        <p className="ledger__line">
          <span className="ledger__title">{name ? <Name>{name}</Name> : '—'}</span>
          <Num className="ledger__amount">{amount}</Num>
        </p>
        {shown.length > 0 && (
          <p className="action__sub">
            {shown.map((detail, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the details of a line never move
              <Fragment key={index}>
                {index > 0 && ' · '}
                {detail}
              </Fragment>
            ))}
          </p>
        )}
      </div>
    </div>
  );
}
