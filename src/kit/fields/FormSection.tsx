import { type ReactNode, useId } from 'react';
import { Icon, type IconName } from '../icons';

interface FormSectionProps {
  title: ReactNode;
  icon?: IconName;
  /** How many there are to choose from. */
  count?: number;
  /** One line under the title. */
  help?: ReactNode;
  children: ReactNode;
}

/** Fields of a sheet that belong together. */
export function FormSection({ title, icon, count, help, children }: FormSectionProps) {
  const id = useId();
  return (
    <section className="stack" aria-labelledby={id}>
      <div>
        <div className="form-section">
          {icon && <Icon name={icon} />}
          <h3 id={id}>{title}</h3>
          {count !== undefined && <span className="badge">{count}</span>}
        </div>
        {help && <p className="action__sub">{help}</p>}
      </div>
      {children}
    </section>
  );
}
