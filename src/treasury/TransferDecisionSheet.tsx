import { useState } from 'react';
import { useSheetWrite, type WritingSheet } from '../journal/useSheetWrite';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { InfoRow } from '../kit/DetailSection';
import { formatAriary, formatDate, formatHeure } from '../kit/formats';
import { BACK } from '../kit/homonyms';
import { Icon } from '../kit/icons';
import { DocumentLockBlocker } from '../kit/locks/DocumentLockBlocker';
import { useEditedRecord } from '../kit/locks/useEditedRecord';
import { Note } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { recordOf, recordPath } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { apiRequest } from '../link/apiRequest';
import { usePermissions } from '../shell/rights';
import { DestinationField } from './DestinationField';
import { ClosingCount } from './sessions/ClosingCount';
import { decisionRefusal, redirectTargets, TRANSFER_ACTIONS } from './transferDecision';
import type { Treasury, TreasuryReceipt, TreasuryTransfer } from './treasuryRecord';
import { decideTransfer, redirectTransfer, type TransferAction } from './treasuryWrites';
import './TransferDecisionSheet.css';

interface TransferDecisionSheetProps extends WritingSheet {
  transfer: TreasuryTransfer;
  action: TransferAction;
  /** Those that the user may use. */
  treasuries: readonly Treasury[];
  /** Money may come from one that he may not use: he reads its name all the same. */
  all: readonly Treasury[];
}

/** Confirms that the money of a transfer has arrived, or sends it back. */
export function TransferDecisionSheet({ transfer, ...decision }: TransferDecisionSheetProps) {
  const { record = transfer, relire } = useEditedRecord('treasury_transfers', transfer);
  return (
    <DocumentLockBlocker
      docType="treasuryTransfer"
      docId={transfer.id}
      title="Transfert inter-caisses"
      onBlocked={() => {
        // What was recorded here without an answer shows, and what the other station has decided.
        decision.onDoubt?.();
        return decision.onClose();
      }}
      relire={relire}
    >
      <Decision {...decision} transfer={record} relire={relire} />
    </DocumentLockBlocker>
  );
}

interface DecisionProps extends TransferDecisionSheetProps {
  relire: () => Promise<boolean>;
}

function Decision({ transfer, action, treasuries, all, relire, ...sheet }: DecisionProps) {
  const { fromTreasuryId, toTreasuryId } = transfer;
  const isValidation = action === 'validate';
  const isClosing = transfer.transferType === 'closure';
  const look = TRANSFER_ACTIONS[action];
  const texts = { failure: 'Erreur — veuillez réessayer', timeoutText: 'Délai dépassé — réessayez' };
  const { busy, alert, showAlert, close, write } = useSheetWrite({ ...sheet, ...texts });
  const receiptId = transfer.receiptId ?? '';
  const { data: receipt } = useRead({
    of: receiptId,
    read: async () => recordOf<TreasuryReceipt>(await apiRequest(recordPath('treasury_receipts', receiptId))),
  });

  const mayRedirect = usePermissions().isAdmin && isValidation;
  /** Another destination, chosen in place of the one that the transfer had then. */
  const [redirection, setRedirection] = useState({ from: toTreasuryId, to: toTreasuryId });
  const destinationId = redirection.from === toTreasuryId ? redirection.to : toTreasuryId;
  const isRedirected = destinationId !== toTreasuryId;
  const treasury = (wanted: string) => treasuries.find((known) => known.id === wanted);
  const nameOf = (wanted: string) => <Name>{all.find(({ id }) => id === wanted)?.name || wanted || '—'}</Name>;

  const decide = () => {
    const refusal = decisionRefusal(action, treasury(toTreasuryId));
    if (refusal) showAlert(refusal);
    else write(action, (press) => decideTransfer(press, transfer, action, relire));
  };

  return (
    <BottomSheet
      onClose={close}
      title={look.title}
      initialHeightPct={92}
      alerte={alert}
      footer={
        <div className="buttons">
          <Button disabled={busy} onClick={close}>
            {BACK}
          </Button>
          {isRedirected ? (
            <Button
              look="main"
              tone="warning"
              icon="save"
              busy={busy}
              onClick={() => write(destinationId, (press) => redirectTransfer(press, transfer, destinationId))}
            >
              {busy ? 'Enregistrement…' : 'Enregistrer'}
            </Button>
          ) : (
            <Button look="main" tone={look.tone} icon={look.icon} busy={busy} onClick={decide}>
              {busy ? look.whileBusy : look.button}
            </Button>
          )}
        </div>
      }
    >
      <p className={look.tone ? `is-${look.tone}` : 'is-soft'}>{look.text}</p>
      <div className="subject">
        <p className="subject__line">Montant transféré</p>
        <p className="hero__amount">
          <Num>{formatAriary(transfer.amount)}</Num>
        </p>
        {isClosing && <Chip tone="warning">CLÔTURE — Transfert de clôture de caisse</Chip>}
      </div>
      <div className="transfer-way">
        <div>
          <p className="caps">Source</p>
          <p className="clamp-2">{nameOf(fromTreasuryId)}</p>
        </div>
        <Icon name="forward" />
        <div className={isRedirected ? 'is-redirected' : isValidation ? 'is-credited' : undefined}>
          <p className="caps">{isRedirected ? 'Destination (modifiée)' : 'Destination'}</p>
          <p className="clamp-2">{nameOf(destinationId)}</p>
        </div>
      </div>
      {mayRedirect && (
        <div>
          <DestinationField
            label="Rediriger vers une autre caisse"
            placeholder="— Choisir une caisse —"
            title="Rediriger vers une caisse"
            targets={redirectTargets(treasuries, transfer)}
            chosen={treasury(destinationId)}
            onChoose={(to) => setRedirection({ from: toTreasuryId, to })}
            disabled={busy}
          />
          <p className="field__help">
            {isRedirected
              ? 'Appuyez sur « Enregistrer » pour sauvegarder la nouvelle destination — aucune réception, le transfert reste en attente.'
              : 'Admin : vous pouvez rediriger ce transfert vers une autre caisse avant de le réceptionner.'}
          </p>
        </div>
      )}
      <div className="card card--rows">
        <InfoRow label="Description" value={<Name>{transfer.description || '—'}</Name>} />
        <InfoRow label="Créé par" value={<Name>{transfer.createdByUserName || '—'}</Name>} />
        <InfoRow
          label="Date de création"
          value={<Num>{`${formatDate(transfer.createdAt)} ${formatHeure(transfer.createdAt)}`.trimEnd()}</Num>}
        />
      </div>
      {receipt && <ClosingCount receipt={receipt} amount={transfer.amount} />}
      {isClosing && look.isIrreversible && (
        <Note
          tone="warning"
          text="Ce transfert provient d'une clôture de caisse. L'annuler marquera la fiche de recette liée comme annulée."
        />
      )}
    </BottomSheet>
  );
}
