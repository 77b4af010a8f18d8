import { useEffect } from 'react';
import { useScreenState } from '../../kit/screenState';
import { can } from '../../shell/rights';
import { currentProduct } from '../cart';
import type { OrderEntry } from '../orderEntry';
import type { DocumentLine } from '../orderRecord';
import { prixEffectif } from '../prices';
import { categorieDeLigne, choixTarifsLigne, type EtatTarifs } from './lineTariffs';
import { ModifierLigneSheet } from './ModifierLigneSheet';

interface LineEditorProps {
  entry: OrderEntry;
  /** As it was when it was opened. */
  opened: DocumentLine;
  focusQuantite: boolean;
  onClose: () => void;
}

/** The sheet of one line, with the prices that it can have in this order. */
export function LineEditor({ entry, opened, focusQuantite, onClose }: LineEditorProps) {
  const catalogue = useScreenState(entry.catalogue);
  const { client, cart } = useScreenState(entry);
  // A reload of the catalogue prices the cart anew.
  const line = cart.find(({ id }) => id === opened.id) ?? opened;
  const { products, packagings, prices, colis, tarifs, unreadable } = catalogue;
  const peutTarifLigne = can('deliveries:line_pricing_category');
  useEffect(() => {
    if (peutTarifLigne) entry.refreshForLine();
  }, [entry, peutTarifLigne]);
  const isTariffMissing = peutTarifLigne && tarifs.etat === 'repos';
  useEffect(() => {
    // Not read yet, or dropped by a reload while the line is open.
    if (isTariffMissing) void entry.catalogue.chargerTarifsLigne();
  }, [entry, isTariffMissing]);

  const product = currentProduct(products, line);
  const categoryId = client?.pricingCategoryId;
  const etatTarifs: EtatTarifs = unreadable.pricing ? { etat: 'erreur', erreur: unreadable.pricing } : tarifs;
  return (
    <ModifierLigneSheet
      onClose={onClose}
      line={line}
      focusQuantite={focusQuantite}
      packagings={packagings.get(line.productId ?? '') ?? []}
      colisLisibles={colis.etat === 'ok'}
      peutTarifLigne={peutTarifLigne}
      etatTarifs={etatTarifs}
      prixEnRelecture={catalogue.pricesReading}
      prixPour={(packaging) =>
        product
          ? prixEffectif(product, packaging, categorieDeLigne(line, categoryId).categoryId, prices).unitPrice
          : line.unitPrice
      }
      choixTarifs={(packaging) =>
        tarifs.etat === 'ok' && client && product
          ? choixTarifsLigne(line, packaging, { tarifs, product, categoryId, prices })
          : null
      }
      onReessayerTarifs={() => {
        if (unreadable.pricing) entry.reload();
        else void entry.catalogue.chargerTarifsLigne();
      }}
      onSave={(quantity, packaging, tariff) => {
        entry.editLine(line.id, quantity, packaging, tariff);
        onClose();
      }}
      onRemove={() => {
        entry.removeLine(line.id);
        onClose();
      }}
    />
  );
}
