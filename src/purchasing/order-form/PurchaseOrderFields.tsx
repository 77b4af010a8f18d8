import { AddArticleButton } from '../../kit/entry/AddArticleButton';
import { Field } from '../../kit/fields/Field';
import { useScreenState } from '../../kit/screenState';
import { PickerField } from '../../kit/sheets/PickerSheet';
import { TRANSPORT_MODE_LABELS } from '../purchaseOrder';
import { withoutModeText } from './PurchaseOrderFooter';
import type { PurchaseEntry } from './purchaseEntry';

interface PurchaseOrderFieldsProps {
  entry: PurchaseEntry;
  disabled: boolean;
  onWarehouse: () => void;
  onTransport: () => void;
  onArticle: () => void;
}

/** Where the order goes to, when, and at what cost; and the way to its articles. */
export function PurchaseOrderFields({ entry, disabled, ...opens }: PurchaseOrderFieldsProps) {
  const { entered, figures, plan } = useScreenState(entry.view);
  const { mode, total } = figures.transport;
  return (
    <fieldset disabled={disabled} className="purchase-form__fields">
      <PickerField
        label="Entrepôt destinataire"
        leadingIcon="warehouse"
        displayValue={plan.choice.warehouse}
        placeholder="Choisir l’entrepôt"
        error={!entered.warehouseId && !plan.isWarehouseOptional}
        onClick={opens.onWarehouse}
      />
      <div className="purchase-form__pair">
        <Field
          kind="date"
          label="Réception prévue"
          required
          value={entered.expectedDate}
          onChange={entry.setExpectedDate}
          error={!entered.expectedDate}
        />
        <PickerField
          label="Transport"
          displayValue={
            <span>{mode === 'none' && total > 0 ? withoutModeText(total) : TRANSPORT_MODE_LABELS[mode]}</span>
          }
          onClick={opens.onTransport}
        />
      </div>
      <AddArticleButton onClick={opens.onArticle} />
    </fieldset>
  );
}
