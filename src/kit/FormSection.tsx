import { type ReactNode, useId } from 'react';

interface FormSectionProps {
  title: ReactNode;
  /** How many there are to choose from. */
  count?: number;
  /** One line under the title. */
  help?: ReactNode;
  children: ReactNode;
}

/** Fields of a sheet that belong together. */
export function FormSection({ title, count, help, children }: FormSectionProps) {
  const id = useId();
  return (
    <section className="stack" aria-labelledby={id}>
      <div>
        <div className="form-section">
          <h3 id={id}>{title}</h3>
          {count !== undefined && <span className="badge">{count}</span>}
        </div>
        {help && <p className="action__sub">{help}</p>}
      </div>
      {children}
    </section>
  );
}
