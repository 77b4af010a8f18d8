import { Icon } from '../kit/icons';

/** In place of a screen or page while its code loads. */
export function IndicateurChargement() {
  return (
    <div className="loading" role="status" aria-label="Chargement">
      <Icon name="waiting" size={32} />
    </div>
  );
}
