import { useSyncExternalStore } from 'react';
import { onTap } from './gestures';
import { Icon } from './icons';
import { abonnerRechercheEnTete, isHeaderSearchOpen } from './lists/headerSearch';
import { peutChangerEntrepot } from './warehouses';

export interface WarehouseBarProps {
  name: string;
  /** Offers the change to those who have another warehouse. */
  onChange?: () => void;
}

/** The active warehouse, under the header of the list pages. It leaves its place to an open search. */
export function WarehouseBar({ name, onChange }: WarehouseBarProps) {
  const searchOpen = useSyncExternalStore(abonnerRechercheEnTete, isHeaderSearchOpen);
  if (searchOpen) return null;

  const content = (
    <>
      <span className="tile tile--small tile--brand">
        <Icon name="warehouse" size={16} />
      </span>
      <bdi className="warehouse__name cut" data-zuvi-brut="">
        {name}
      </bdi>
    </>
  );
  if (!onChange || !peutChangerEntrepot()) {
    return (
      <section className="warehouse" aria-label={`Entrepôt actif : ${name}`}>
        {content}
      </section>
    );
  }
  return (
    <button
      type="button"
      className="warehouse tap"
      aria-label={`Changer d'entrepôt — actif : ${name}`}
      onClick={onTap(onChange, 8)}
    >
      {content}
      <span className="caps warehouse__change">Changer</span>
    </button>
  );
}
