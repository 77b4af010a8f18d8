import { Children, type ReactNode, useId } from 'react';
import { Icon, type IconName } from './icons';
import { Code } from './Num';

export interface DetailSectionProps {
  title: ReactNode;
  /** A short second line: "12 entrées". */
  text?: ReactNode;
  /** Before the title, in place of its bar: at the end it would look like a button. */
  icon?: IconName;
  /** A small button or a chip at the end of the title. */
  button?: ReactNode;
  /** Without any, the section is not shown: a page writes `{client.phone && <InfoRow …/>}` and no more. */
  children: ReactNode;
}

/** A titled card of a detail page. */
export function DetailSection({ title, text, icon, button, children }: DetailSectionProps) {
  const id = useId();
  if (Children.toArray(children).every((child) => child === '')) return null;
  return (
    <section className="card card--rows" aria-labelledby={id}>
      <div className="card__head">
        {icon && <Icon name={icon} className="is-brand" />}
        <div className={icon ? 'card__title' : 'card__title card__title--bar'}>
          <h2 id={id}>{title}</h2>
          {text && <p className="card__text">{text}</p>}
        </div>
        {button}
      </div>
      {children}
    </section>
  );
}

export interface InfoRowProps {
  icon?: IconName;
  label: ReactNode;
  /** An amount stands in `Num`, a name in `Name`. */
  value: ReactNode;
  /** An id or another code that people compare. */
  mono?: boolean;
}

/** One labelled value. A long one takes the next line. */
export function InfoRow({ icon, label, value, mono = false }: InfoRowProps) {
  return (
    <dl className="info-row">
      {icon && <Icon name={icon} />}
      <dt>{label}</dt>
      <dd>{mono ? <Code>{value}</Code> : value}</dd>
    </dl>
  );
}
