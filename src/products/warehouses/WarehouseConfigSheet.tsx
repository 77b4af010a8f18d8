import { useState } from 'react';
import { useRecordForm } from '../../journal/useRecordForm';
import { FormSection } from '../../kit/fields/FormSection';
import { NumberField } from '../../kit/fields/NumberField';
import { ToggleField } from '../../kit/fields/ToggleField';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { isYes } from '../../kit/reads/recordValues';
import { FormSheet } from '../../kit/sheets/FormSheet';
import type { Warehouse } from '../../kit/warehouses';
import { formatQuantity } from '../amounts';
import type { ProductWarehouse, WarehouseStockRow } from '../productRecord';
import { type SettingsSends, saveWarehouseSettings, type WarehouseSettings } from './saveWarehouseSettings';
import { checkThresholds, isPurchaseClosed } from './warehouseLevels';

interface WarehouseConfigSheetProps {
  warehouse: Warehouse;
  productId: string;
  /** None when the product never lay there. */
  existingStock: WarehouseStockRow | undefined;
  existingAssign: ProductWarehouse | undefined;
  /** The server computer knows no purchase switches yet. */
  serveurAncien: boolean;
  onSaved: () => void;
  onClose: () => void;
  onDoubt: () => void;
}

export const MSG_OLD_PURCHASES =
  'Le poste serveur n’est pas encore en 2.0.28 : le bouton « Achats » n’écarte encore aucun article des bons de commande. Ne l’allumez pas avant sa mise à jour : un bouton allumé maintenant changerait ce que la mise à jour ouvrira.';

/** The thresholds of a product in one warehouse, and whether it is bought and sold there. */
export function WarehouseConfigSheet({
  warehouse,
  productId,
  existingStock,
  existingAssign,
  serveurAncien,
  ...sheet
}: WarehouseConfigSheetProps) {
  const [sends] = useState<SettingsSends>({ stock: {}, switches: {} });
  const opening = {
    minStock: existingStock?.minStock ?? ('' as const),
    maxStock: existingStock?.maxStock ?? ('' as const),
    forPurchase: isYes(existingAssign?.forPurchase),
    forSale: isYes(existingAssign?.forSale),
  };
  const settings = ({ minStock, maxStock, ...switches }: typeof opening): WarehouseSettings => ({
    ...switches,
    minStock: Number(minStock),
    maxStock: Number(maxStock),
  });
  const form = useRecordForm({
    ...sheet,
    opening,
    check: ({ minStock, maxStock }) => checkThresholds(Number(minStock), Number(maxStock)),
    save(entries, goOn) {
      const place = { productId, warehouseId: warehouse.id };
      return saveWarehouseSettings(settings(entries), settings(opening), place, sends, goOn);
    },
    timeoutText: 'Délai dépassé',
    failure: 'Erreur',
  });
  const { field } = form;
  const threshold = { decimals: 0, allowNegative: false, placeholder: '0' };

  return (
    <FormSheet
      title={
        <>
          Configurer <Name>{warehouse.name}</Name>
        </>
      }
      initialHeightPct={70}
      form={form}
      action="Enregistrer"
    >
      <p>
        Stock actuel :{' '}
        <strong>
          <Num>{formatQuantity(existingStock?.quantity)}</Num>
        </strong>
      </p>
      <div className="field-pair">
        <NumberField label="Stock minimum" {...threshold} {...field('minStock')} />
        <NumberField label="Stock maximum" {...threshold} {...field('maxStock')} />
      </div>
      <FormSection title="Disponible pour">
        <div>
          <ToggleField icon="order" label="Achats" {...field('forPurchase')} />
          <ToggleField icon="price" label="Ventes (POS)" {...field('forSale')} />
        </div>
        {serveurAncien && <Note tone="warning" text={MSG_OLD_PURCHASES} />}
        {isPurchaseClosed(form.entries.forPurchase, warehouse, serveurAncien) && (
          <Note text="Achat fermé pour cet entrepôt : cet article n’est pas proposé dans ses bons de commande. Touchez « Achats » pour l’ouvrir." />
        )}
      </FormSection>
    </FormSheet>
  );
}
