import type { ReactNode } from 'react';
import type { Tone } from './colors';
import { Icon, type IconName } from './icons';
import { Num } from './Num';

export interface KpiTileProps {
  icon?: IconName;
  label: ReactNode;
  /** "—" without one. */
  value?: ReactNode;
  /** Compares or explains the value. */
  text?: ReactNode;
  /** Of the icon. */
  tone?: Tone;
  /** Of the value, where it says something by itself: red for money that is missing. */
  valueTone?: Tone;
  /** The figure that leads the page: it takes the whole line. */
  large?: boolean;
}

/** One figure among its like, in `.kpis`: two to a line, or three with `.kpis--three`. */
export function KpiTile({ icon, label, value, text, tone, valueTone, large = false }: KpiTileProps) {
  return (
    <section className={large ? 'card kpi kpi--wide' : 'card kpi'}>
      <div className="kpi__head">
        <h2 className="kpi__label">{label}</h2>
        {icon && (
          <span className={tone ? `tile tile--small tile--${tone}` : 'tile tile--small'}>
            <Icon name={icon} size={16} />
          </span>
        )}
      </div>
      <p className={valueTone ? `kpi__value is-${valueTone}` : 'kpi__value'}>
        <Num>{value ?? '—'}</Num>
      </p>
      {text && <p className="kpi__sub">{text}</p>}
    </section>
  );
}
