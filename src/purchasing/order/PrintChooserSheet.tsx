import { Button } from '../../kit/Button';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import type { OrderPaper, OrderPrintKind } from './purchaseOrderPage';

interface PrintChooserSheetProps {
  /** There is a delivery note only of an order that was received. */
  isReceived: boolean;
  onPrint: (kind: OrderPrintKind, paper: OrderPaper) => void;
  onClose: () => void;
}

/** Asks which document of an order to print, and on what paper. */
export function PrintChooserSheet({ isReceived, onPrint, onClose }: PrintChooserSheetProps) {
  const papers = (kind: OrderPrintKind, isDisabled: boolean) => (
    <div className="buttons">
      <Button disabled={isDisabled} onClick={() => onPrint(kind, 'A4L')}>
        A4 paysage
      </Button>
      <Button disabled={isDisabled} onClick={() => onPrint(kind, 'A5')}>
        A5 portrait
      </Button>
    </div>
  );
  return (
    <BottomSheet
      onClose={onClose}
      title="Imprimer le document"
      initialHeightPct={56}
      footer={<Button onClick={onClose}>Annuler</Button>}
    >
      <p className="is-soft">Choisissez le type de document et le format d'impression.</p>
      <section>
        <h3 className="field__label">Bon de commande (BC)</h3>
        {papers('BC', false)}
      </section>
      <section>
        <h3 className="field__label">
          Bon de livraison (BL) {!isReceived && <span className="keep-case">— disponible après réception</span>}
        </h3>
        {papers('BL', !isReceived)}
      </section>
    </BottomSheet>
  );
}
