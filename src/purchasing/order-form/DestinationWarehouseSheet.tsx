import { Note, NoteButton } from '../../kit/Note';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { OptionRow } from '../../kit/sheets/PickerSheet';
import { type DestinationWarehousePlan, optionNote, warehouseLabel } from '../order-lines/destinationWarehouse';
import { unreadableWarehousesText } from './purchaseNotices';

interface DestinationWarehouseSheetProps {
  plan: DestinationWarehousePlan;
  value: string | null;
  isNew: boolean;
  /** No warehouse is known yet. */
  reading: boolean;
  /** Why none is known at all, or null. */
  error: string | null;
  onReload: () => void;
  onChoose: (warehouseId: string) => void;
  onClose: () => void;
}

/** Into which warehouse the order is to come. */
export function DestinationWarehouseSheet({
  plan: { options, exclus },
  value,
  isNew,
  reading,
  error,
  onReload,
  onChoose,
  onClose,
}: DestinationWarehouseSheetProps) {
  return (
    <BottomSheet
      onClose={onClose}
      title="Entrepôt destinataire"
      initialHeightPct={Math.min(85, 34 + 9 * options.length)}
    >
      {exclus.length > 0 && <p className="field__help">Les entrepôts d’emballages vides ne sont pas proposés.</p>}
      {error !== null && (
        <Note
          tone="error"
          text={unreadableWarehousesText(error)}
          button={<NoteButton action={onReload}>Réessayer</NoteButton>}
        />
      )}
      {reading && <Note icon="waiting" text="Chargement…" />}
      {!reading && error === null && options.length === 0 && (
        <p className="picker__none">
          Aucun entrepôt de marchandise n’est proposé à ce compte : demandez à un administrateur de vous en attribuer
          un.
        </p>
      )}
      <div role="listbox" aria-label="Entrepôt destinataire">
        {options.map((option) => {
          const id = String(option.entrepot.id);
          return (
            <OptionRow
              key={id}
              value={id}
              label={warehouseLabel(option.entrepot)}
              sublabel={optionNote(option, isNew)}
              translate="sublabel"
              icon="warehouse"
              chosen={id === value}
              onChoose={onChoose}
            />
          );
        })}
      </div>
    </BottomSheet>
  );
}
