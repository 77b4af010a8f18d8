import { type ReactNode, useId, useState } from 'react';
import { onTap } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Note } from '../../kit/Note';
import { useReloadOnReconnect } from '../../kit/online';
import { BandeauReessayer } from '../../kit/reads/BandeauReessayer';
import type { Read } from '../../kit/reads/useRead';
import '../products.css';

interface ProductFormSectionProps {
  title: string;
  count?: number;
  /** What belongs to a product needs one that exists. */
  productId: string | undefined;
  children: ReactNode;
}

/** One kind of record that belongs to a product, in a card that folds. */
export function ProductFormSection({ title, count, productId, children }: ProductFormSectionProps) {
  const [isOpen, setOpen] = useState(true);
  const body = useId();
  const head = (
    <>
      <h3 className="caps">{title}</h3>
      {count !== undefined && <span className="badge">{count}</span>}
    </>
  );
  if (!productId) {
    return (
      <section className="card card--pad">
        <div className="form-section is-muted">{head}</div>
        <p className="field__help">Enregistre d'abord le produit pour gérer cette section.</p>
      </section>
    );
  }
  return (
    <section className="card">
      <button
        type="button"
        className="fold tap"
        aria-expanded={isOpen}
        aria-controls={body}
        onClick={onTap(() => setOpen(!isOpen), 8)}
      >
        {head}
        <Icon name={isOpen ? 'fold' : 'unfold'} />
      </button>
      {isOpen && (
        <div className="fold__body stack" id={body}>
          {children}
        </div>
      )}
    </section>
  );
}

interface SectionReadProps<T> {
  read: Read<T>;
  /** Of the banner that tells a failure. */
  failed?: string;
  children: (data: T) => ReactNode;
}

/** What a section shows of its records. As long as they are not read, it never says that there are none. */
export function SectionRead<T>({
  read: { data, reading, error, cause, refresh },
  failed,
  children,
}: SectionReadProps<T>) {
  useReloadOnReconnect(error !== null && !reading, refresh);
  if (error !== null && !reading) return <BandeauReessayer titre={failed} erreur={cause} onRetry={refresh} />;
  if (data === undefined || error !== null) return <Note icon="waiting" text="Chargement…" />;
  return children(data);
}
