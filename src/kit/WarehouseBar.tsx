import { useSyncExternalStore } from 'react';
import { peutChangerEntrepot } from './entrepots';
import { toucher } from './gestes';
import { Icone } from './icones';
import { abonnerRechercheEnTete, rechercheEnTeteOuverte } from './rechercheEnTete';

export interface WarehouseBarProps {
  name: string;
  /** Offers the change to those who have another warehouse. */
  onChange?: () => void;
}

/** The active warehouse, under the header of the list pages. It leaves its place to an open search. */
export function WarehouseBar({ name, onChange }: WarehouseBarProps) {
  const rechercheOuverte = useSyncExternalStore(abonnerRechercheEnTete, rechercheEnTeteOuverte);
  if (rechercheOuverte) return null;

  const contenu = (
    <>
      <span className="tile tile--small tile--brand">
        <Icone role="entrepot" taille={16} />
      </span>
      <bdi className="warehouse__name cut" data-zuvi-brut="">
        {name}
      </bdi>
    </>
  );
  if (!onChange || !peutChangerEntrepot()) {
    return (
      <section className="warehouse" aria-label={`Entrepôt actif : ${name}`}>
        {contenu}
      </section>
    );
  }
  return (
    <button
      type="button"
      className="warehouse tap"
      aria-label={`Changer d'entrepôt — actif : ${name}`}
      onClick={(evenement) => {
        toucher(evenement, 8);
        onChange();
      }}
    >
      {contenu}
      <span className="caps warehouse__change">Changer</span>
    </button>
  );
}
