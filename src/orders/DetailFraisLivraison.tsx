import type { DeliveryFeeMode } from '../client-records/clientRecord';
import { FoldButton } from '../kit/FoldButton';
import { formatAriary } from '../kit/formats';
import { Icon } from '../kit/icons';
import { Name, Num } from '../kit/Num';
import type { FraisLivraison } from './deliveryFee';

export interface DetailFraisLivraisonProps {
  info: Pick<FraisLivraison, 'mode' | 'zoneName' | 'unitFee' | 'unitCount'>;
  fee: number;
  label: string;
  open: boolean;
  onToggle: () => void;
}

const MODES: Partial<Record<DeliveryFeeMode, string>> = {
  flat: 'Forfaitaire',
  per_bottle: 'Par bouteille',
  per_package: 'Par colis',
};

/** The delivery fee of a document, which unfolds to how it was worked out. */
export function DetailFraisLivraison({ info, fee, label, open, onToggle }: DetailFraisLivraisonProps) {
  const { mode, zoneName } = info;
  return (
    <div>
      <FoldButton isOpen={open} onToggle={onToggle} className="order-fold">
        <Icon name="deliveries" size={16} />
        <span className="order-fold__text">
          <span>Livraison</span>
          {label && ' · '}
          {label && <span>{label}</span>}
        </span>
        <Icon name={open ? 'fold' : 'unfold'} size={16} />
        <Num>{formatAriary(fee)}</Num>
      </FoldButton>
      {open && (
        <dl className="facts order-fold__detail">
          {zoneName && (
            <div>
              <dt>Zone</dt>
              <dd>
                <Name>{zoneName}</Name>
              </dd>
            </div>
          )}
          <div>
            <dt>Mode</dt>
            <dd>{MODES[mode] ?? mode}</dd>
          </div>
          <div>
            <dt>Calcul</dt>
            <dd>{calculation(info, fee)}</dd>
          </div>
        </dl>
      )}
    </div>
  );
}

/** With the word for what is counted. */
function calculation({ mode, unitFee, unitCount }: DetailFraisLivraisonProps['info'], fee: number): string {
  const unit = formatAriary(unitFee);
  const total = formatAriary(fee);
  if (mode === 'flat') return `${unit} × ${unitCount} forfait = ${total}`;
  if (mode !== 'per_bottle') return `${unit} × ${unitCount} colis = ${total}`;
  return unitCount > 1 ? `${unit} × ${unitCount} bouteilles = ${total}` : `${unit} × ${unitCount} bouteille = ${total}`;
}
