import { useState } from 'react';
import { useSheetWrite } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { Chip } from '../../kit/Chip';
import { EmptyState } from '../../kit/EmptyState';
import { dateCourteFr, formatAriary } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { CREDIT_NOTE_LABELS } from '../../purchasing/documentLabels';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { documentNumber, numberOrIdRef } from '../settlementRecord';
import { MSG_MOVE_IN_DOUBT, moveCreditNote } from './creditNoteMove';
import { MSG_NO_TARGET } from './invoiceRefusals';
import { refusCibleDeplacement } from './invoiceRules';
import { TargetList } from './TargetList';

interface MoveCreditNoteSheetProps {
  sourceSettlement: SupplierSettlement;
  creditNote: SupplierDocument;
  /** All of the supplier. */
  settlements: readonly SupplierSettlement[];
  /** Both settlements have changed: the page reads again. */
  onMoved: () => unknown;
  onClose: () => unknown;
  /** Closed after a tap that did not end well. */
  onDoubt: () => unknown;
}

/** Moves a credit note to another settlement of its supplier, by one tap on it. */
export function MoveCreditNoteSheet({
  sourceSettlement,
  creditNote,
  settlements,
  onMoved,
  onClose,
  onDoubt,
}: MoveCreditNoteSheetProps) {
  const { busy, alert, write, close } = useSheetWrite({
    failure: 'Erreur lors du déplacement',
    timeoutText: MSG_MOVE_IN_DOUBT,
    onSuccess: onMoved,
    onClose,
    onDoubt,
  });
  const [search, setSearch] = useState('');
  const [chosenId, setChosenId] = useState<string>();
  const targets = settlements.filter((target) => refusCibleDeplacement(sourceSettlement, target) === undefined);
  const choose = (target: SupplierSettlement) => {
    setChosenId(target.id);
    write(target.id, (press) => moveCreditNote(press, sourceSettlement, creditNote, target));
  };
  return (
    <BottomSheet
      onClose={close}
      title="Déplacer l'avoir"
      initialHeightPct={88}
      alerte={alert}
      alerteEntiere
      footer={
        <Button busy={busy} onClick={close}>
          {busy ? 'Déplacement…' : 'Annuler'}
        </Button>
      }
    >
      <div className="subject">
        <p className="caps">Avoir à déplacer</p>
        <p className="ledger__line">
          <span className="ledger__title">
            <Name>{`#${documentNumber(creditNote)}`}</Name>
          </span>
          <Num className="ledger__amount">{formatAriary(creditNote.amount)}</Num>
        </p>
        <p className="subject__line">
          {CREDIT_NOTE_LABELS.get(creditNote.creditNoteType) ?? 'Avoir'}
          {' · Bordereau source : '}
          <Name>{numberOrIdRef(sourceSettlement)}</Name>
        </p>
      </div>
      <p>
        Sélectionnez le bordereau <strong>en cours</strong> de destination (même fournisseur :{' '}
        <Name>{sourceSettlement.supplierName}</Name>).
      </p>
      <TargetList
        targets={targets}
        search={search}
        onSearch={setSearch}
        noMatch={
          <EmptyState
            icon="supplier-slips"
            title={MSG_NO_TARGET}
            message="Créez d'abord un nouveau bordereau pour pouvoir y déplacer cet avoir."
          />
        }
        detailOf={({ date }) => (
          <>
            <Chip tone="warning">En cours</Chip> <Num>{dateCourteFr(date)}</Num>
          </>
        )}
        busyId={busy ? chosenId : undefined}
        disabled={busy}
        onChoose={choose}
      />
      <Note
        title="Note :"
        text="Le déplacement est atomique côté serveur — les soldes des deux bordereaux (source et cible) seront recalculés automatiquement."
      />
    </BottomSheet>
  );
}
