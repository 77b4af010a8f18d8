import { Button } from '../kit/Button';
import { DepositRow } from '../kit/entry/DepositRow';
import { TabBar } from '../kit/lists/TabBar';
import type { Cart } from './cart';
import type { ColisByProduct } from './colisDeVente';
import { LigneSaisie } from './lines/LigneSaisie';
import type { OrderEntry } from './orderEntry';
import type { DocumentLine } from './orderRecord';

export type CartTab = 'lines' | 'packaging';

interface CartTabsProps {
  tab: CartTab;
  onTab: (tab: CartTab) => void;
  entry: OrderEntry;
  cart: Cart;
  hasClient: boolean;
  packagings: ColisByProduct;
  deposits: readonly DocumentLine[];
  onPickClient: () => void;
  onEditQty: (line: DocumentLine) => void;
  onEditColis: (line: DocumentLine) => void;
}

/** The goods of the order, and beside them the bottles and crates that follow from them. */
export function CartTabs({ tab, onTab, deposits, ...lines }: CartTabsProps) {
  return (
    <div>
      <TabBar
        label="Contenu du bon"
        value={tab}
        onChange={onTab}
        options={[
          { value: 'lines', label: `Articles saisis (${lines.cart.length})` },
          { value: 'packaging', label: `Emballages (${deposits.length})` },
        ]}
      />
      {tab === 'lines' ? <Lines {...lines} /> : <Deposits deposits={deposits} />}
    </div>
  );
}

function Lines({
  entry,
  cart,
  hasClient,
  packagings,
  onPickClient,
  onEditQty,
  onEditColis,
}: Omit<CartTabsProps, 'tab' | 'onTab' | 'deposits'>) {
  if (!hasClient) {
    return (
      <div className="entry-empty">
        <b>Sélectionnez un client</b>
        <p>
          Les prix (catégorie tarifaire, remises) dépendent du client. Choisissez-le, puis touchez « Ajouter un article
          ».
        </p>
        <Button icon="person" onClick={onPickClient}>
          Choisir un client
        </Button>
      </div>
    );
  }
  if (cart.length === 0) {
    return (
      <div className="entry-empty">
        <b>Aucun article saisi</b>
        <p>Touchez « Ajouter un article » pour chercher dans le catalogue.</p>
      </div>
    );
  }
  return (
    <ul>
      {cart.map((line) => (
        <LigneSaisie
          key={line.id}
          line={line}
          aDesColis={packagings.has(line.productId ?? '')}
          onUpdateQty={entry.setQuantity}
          onEditQty={onEditQty}
          onEditColis={onEditColis}
          onRemove={entry.removeLine}
        />
      ))}
    </ul>
  );
}

function Deposits({ deposits }: { deposits: readonly DocumentLine[] }) {
  if (deposits.length === 0) {
    return <p className="entry-empty">Aucun emballage consigné lié aux articles du panier</p>;
  }
  return (
    <ul>
      {deposits.map(({ bottleId, bottle, crateId, crate, ...amounts }) => (
        <DepositRow
          key={bottleId ?? crateId}
          isCrate={!bottleId}
          designation={(bottle ?? crate)?.designation}
          {...amounts}
        />
      ))}
    </ul>
  );
}
