import { IconButton } from '../../kit/Button';
import { Chip } from '../../kit/Chip';
import { RecordRow } from '../../kit/lists/RecordRow';
import { Name, Num } from '../../kit/Num';
import { isTrue } from '../../kit/reads/recordValues';
import { formatPrice } from '../amounts';
import { discountFact } from '../discountFact';
import type { ProductPackaging } from '../productRecord';
import type { Phase } from './packagingState';
import { estPlusVendu } from './salePackageStates';

interface SalePackagingRowProps {
  packaging: ProductPackaging;
  /** An action on it runs. */
  phase: Phase | undefined;
  /** An action on any package runs. */
  disabled: boolean;
  /** Why it can be neither taken off sale nor brought back. */
  cannotSwitchSale: string | undefined;
  onEdit: () => void;
  onSwitchSale: () => void;
  onRemove: () => void;
}

const PHASES: Record<Phase, string | undefined> = {
  attente: undefined,
  verification: 'Vérification…',
  ecriture: 'Enregistrement…',
};

export function SalePackagingRow({ packaging, phase = 'attente', disabled, ...row }: SalePackagingRowProps) {
  const { label, unitsPerPackage, salePrice, discount } = packaging;
  const isOff = estPlusVendu(packaging);
  return (
    <RecordRow
      icon="order"
      title={<Name>{label}</Name>}
      isDefault={isTrue(packaging.isDefaultSale)}
      chip={isOff && <Chip>Plus vendu</Chip>}
      facts={
        PHASES[phase]
          ? [PHASES[phase]]
          : [`${unitsPerPackage || 1} u.`, <Num key="price">{formatPrice(salePrice)}</Num>, discountFact(discount)]
      }
    >
      <IconButton icon="edit" label="Modifier" disabled={disabled} onClick={row.onEdit} />
      <IconButton
        icon={isOff ? 'show' : 'hide'}
        label={row.cannotSwitchSale ?? (isOff ? 'Remettre en vente' : 'Ne plus vendre')}
        disabled={disabled || row.cannotSwitchSale !== undefined}
        onClick={row.onSwitchSale}
      />
      <IconButton
        icon="delete"
        label="Supprimer ce conditionnement"
        busy={phase !== 'attente'}
        disabled={disabled}
        onClick={row.onRemove}
      />
    </RecordRow>
  );
}
