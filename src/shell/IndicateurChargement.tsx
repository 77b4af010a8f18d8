import { Icone } from '../kit/icones';

/** In place of a screen or page while its code loads. */
export function IndicateurChargement() {
  return (
    <div className="loading" role="status" aria-label="Chargement">
      <Icone role="attente" taille={32} />
    </div>
  );
}
