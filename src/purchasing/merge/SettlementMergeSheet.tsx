import { useRef } from 'react';
import { useSheetWrite } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { DetailSection, InfoRow } from '../../kit/DetailSection';
import { dateCourteFr, formatAriary } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import type { SupplierSettlement } from '../supplierRecord';
import { mergeKey, mergeSettlements } from './mergeSettlements';
import { mergedAmount, mergedPeriod, validateSettlementMerge } from './settlementMerge';

interface SettlementMergeSheetProps {
  /** As they were chosen: they stay the same as long as the sheet is open. */
  settlements: readonly SupplierSettlement[];
  /** They are one now: the page reads again. It may come when the sheet is long closed. */
  onSuccess: () => unknown;
  /** `mergedId`: the page leads on to what the sheet has made. */
  onClose: (mergedId?: string) => unknown;
  /** The sheet was closed after a press that did not end well: the page may show settlements as they no longer are. */
  onDoubt: () => unknown;
}

/** Makes one settlement of several. */
export function SettlementMergeSheet({ settlements, onSuccess, onClose, onDoubt }: SettlementMergeSheetProps) {
  const mergedId = useRef<string>(undefined);
  const { busy, alert, write, close } = useSheetWrite({
    failure: 'Une erreur est survenue lors de la fusion des bordereaux',
    onSuccess,
    onClose: () => onClose(mergedId.current),
    onDoubt,
  });
  const refusal = validateSettlementMerge(settlements);
  const merge = () =>
    write(mergeKey(settlements), async (press) => {
      mergedId.current = await mergeSettlements(press, settlements);
    });
  const count = settlements.length;
  const counted = count > 1 ? `${count} bordereaux` : `${count} bordereau`;
  return (
    <BottomSheet
      onClose={close}
      title={count > 1 ? `Fusionner ${count} bordereaux` : `Fusionner ${count} bordereau`}
      initialHeightPct={88}
      alerte={refusal?.message ?? alert}
      alerteEntiere
      footer={
        <SheetButtons busy={busy} onCancel={close}>
          <Button look="accent" icon="merge" busy={busy} disabled={refusal !== null} onClick={merge}>
            {busy ? 'Fusion en cours…' : 'Fusionner'}
          </Button>
        </SheetButtons>
      }
    >
      <section className="card hero">
        <h2 className="hero__name">Aperçu de la fusion</h2>
        <p className="hero__balance">
          <span className="caps">Montant total</span>
          <Num className="hero__amount">{formatAriary(mergedAmount(settlements))}</Num>
        </p>
        <InfoRow icon="suppliers" label="Fournisseur" value={<Name>{settlements[0]?.supplierName || '—'}</Name>} />
        <InfoRow icon="agenda" label="Période" value={<Num>{mergedPeriod(settlements)}</Num>} />
        <InfoRow icon="supplier-slips" label="Bordereaux" value={counted} />
      </section>
      <DetailSection title="Bordereaux à fusionner">{settlements.map(drawSettlement)}</DetailSection>
      <Note
        tone="info"
        text={
          <>
            <strong>Impact :</strong> Un nouveau bordereau sera créé avec le montant cumulé. Tous les documents
            (factures, avoirs, paiements) seront transférés vers le nouveau bordereau. Les bordereaux originaux seront
            marqués comme « fusionnés ».
          </>
        }
      />
    </BottomSheet>
  );
}

const drawSettlement = ({ id, number, date, dueDate, amount }: SupplierSettlement) => (
  <div key={id} className="ledger">
    <div className="ledger__main">
      <p className="ledger__line">
        <span className="ledger__title">
          <Name>{`#${number || id.slice(-6)}`}</Name>
        </span>
        <Num className="ledger__amount">{formatAriary(amount)}</Num>
      </p>
      <p className="action__sub">
        <span>{`Créé ${dateCourteFr(date)}`}</span>
        {dueDate && (
          <>
            {' · '}
            <span>{`Échéance ${dateCourteFr(dueDate)}`}</span>
          </>
        )}
      </p>
    </div>
  </div>
);
