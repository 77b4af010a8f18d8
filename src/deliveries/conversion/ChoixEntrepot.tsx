import { Chip } from '../../kit/Chip';
import { formatNombre } from '../../kit/formats';
import { onTap } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetHead } from '../../kit/sheets/SheetHead';
import type { Warehouse } from '../../kit/warehouses';
import { effectiveUnits } from '../../orders/orderRecord';
import type { ConversionLine, LineWarehouses } from './conversionLines';
import { type StockRead, type WarehouseChoice, warehouseChoices } from './conversionStock';

interface ChoixEntrepotProps {
  ligne: ConversionLine;
  lignes: readonly ConversionLine[];
  entrepotsLignes: LineWarehouses;
  entrepots: readonly Warehouse[];
  stock: StockRead;
  onClose: () => void;
  onChoisir: (warehouseId: string) => void;
}

/** Where one line leaves from: only a warehouse that holds enough can be chosen. */
export function ChoixEntrepot({
  ligne,
  lignes,
  entrepotsLignes,
  entrepots,
  stock,
  onClose,
  onChoisir,
}: ChoixEntrepotProps) {
  const { choix, noneHasEnough } = warehouseChoices(ligne, lignes, entrepotsLignes, entrepots, stock);
  return (
    <BottomSheet
      onClose={onClose}
      title={
        <SheetHead onClose={onClose}>
          <Name>{ligne.product?.name || '—'}</Name>
        </SheetHead>
      }
      initialHeightPct={80}
    >
      <p>
        <b>Stock par entrepôt</b>
        <span className="action__sub">
          <span>Quantité demandée</span> <Num>{formatNombre(effectiveUnits(ligne), 2)}</Num>
        </span>
      </p>
      <div>
        {choix.map((choice) => (
          <ChoiceRow key={choice.id} choice={choice} onChoose={() => onChoisir(choice.id)} />
        ))}
      </div>
      {noneHasEnough && <Note tone="warning" text="Aucun entrepôt n'a assez de stock pour cette quantité" />}
    </BottomSheet>
  );
}

function ChoiceRow({ choice, onChoose }: { choice: WarehouseChoice; onChoose: () => void }) {
  const { nom, principal, choisi, quantite, etat } = choice;
  return (
    <button
      type="button"
      className="action tap"
      aria-pressed={choisi}
      disabled={etat !== 'assez'}
      onClick={onTap(onChoose, 8)}
    >
      <span className={choisi ? 'tile tile--brand' : 'tile'}>
        <Icon name="warehouse" />
      </span>
      <span className="action__text">
        <span className="action__label">
          <Name>{nom}</Name> {principal && <Chip tone="info">PRINCIPAL</Chip>}
        </span>
        <span className="action__sub">{stateOf(choice)}</span>
      </span>
      <b>
        <Num>{quantite === null ? '?' : formatNombre(quantite, 2)}</Num>
      </b>
    </button>
  );
}

function stateOf({ etat, manque }: WarehouseChoice): string {
  switch (etat) {
    case 'assez':
      return 'Disponible';
    case 'manque':
      return `Insuffisant (manque ${formatNombre(manque, 2)})`;
    case 'aucun':
      return 'Aucun stock';
    case 'illisible':
      return 'stock des entrepôts illisible';
  }
}
