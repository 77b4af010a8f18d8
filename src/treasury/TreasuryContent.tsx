import { Button } from '../kit/Button';
import { DetailSection } from '../kit/DetailSection';
import { EmptyState } from '../kit/EmptyState';
import { formatAriary, formatDateHeure } from '../kit/formats';
import { Icon } from '../kit/icons';
import { LongList } from '../kit/lists/LongList';
import { Note } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { QuickActionTile } from '../kit/QuickActionTile';
import { ReadView } from '../kit/reads/ReadView';
import { isTrue } from '../kit/reads/recordValues';
import type { Read } from '../kit/reads/useRead';
import { currentUser } from '../link/session';
import { usePermissions } from '../shell/rights';
import { IncomingTransferRow, OpenChip, OutgoingTransferRow, TreasuryMovementRow } from './TreasuryRows';
import type { TreasurySheet } from './TreasurySheets';
import { transfersToDecide } from './transferDecision';
import { type Treasury, type TreasuryMovement, type TreasuryTransfer, treasuryType } from './treasuryRecord';
import './TreasuryContent.css';

interface TreasuryContentProps {
  treasury: Treasury;
  /** Those that the user may use. */
  treasuries: readonly Treasury[];
  movements: Read<readonly TreasuryMovement[]>;
  /** Those of the cash box that wait for a decision. */
  transfers: readonly TreasuryTransfer[];
  /** A sheet is open. */
  isBusy: boolean;
  onAct: (sheet: TreasurySheet) => void;
}

const TRANSFER_PX = 130;

export function TreasuryContent(props: TreasuryContentProps) {
  const { treasury, treasuries, movements, transfers, isBusy, onAct } = props;
  const { can } = usePermissions();
  const userId = currentUser()?.id;
  const count = movements.data?.length;
  const nameOf = (wanted: string) => treasuries.find(({ id }) => id === wanted)?.name;
  const incoming = transfersToDecide(transfers, [treasury.id], userId);
  const outgoing = transfers.filter(
    ({ status, fromTreasuryId }) => status === 'pending' && fromTreasuryId === treasury.id,
  );
  const decide = (transfer: TreasuryTransfer, action: 'validate' | 'reject' | 'cancel') => () =>
    onAct({ name: 'decision', transfer, action });

  return (
    <>
      <BalanceCard treasury={treasury} />
      <Actions
        isOpen={isTrue(treasury.isOpen)}
        hasTarget={treasuries.some(({ id, isOpen }) => isTrue(isOpen) && id !== treasury.id)}
        onAct={onAct}
      />
      <DetailSection title="Transferts entrants" text="Action requise">
        {incoming.length > 0 && (
          <LongList items={incoming} heightPx={TRANSFER_PX}>
            {(transfer) => (
              <IncomingTransferRow
                key={transfer.id}
                transfer={transfer}
                otherName={nameOf(transfer.fromTreasuryId)}
                busy={isBusy}
                onValidate={decide(transfer, 'validate')}
                onReject={decide(transfer, 'reject')}
              />
            )}
          </LongList>
        )}
      </DetailSection>
      <DetailSection title="Transferts sortants" text="En attente de validation">
        {outgoing.length > 0 && (
          <LongList items={outgoing} heightPx={TRANSFER_PX}>
            {(transfer) => (
              <OutgoingTransferRow
                key={transfer.id}
                transfer={transfer}
                otherName={nameOf(transfer.toTreasuryId)}
                busy={isBusy}
                onCancel={
                  can('treasury:transfer') || transfer.createdByUserId === userId
                    ? decide(transfer, 'cancel')
                    : undefined
                }
              />
            )}
          </LongList>
        )}
      </DetailSection>
      <DetailSection
        title="Mouvements récents"
        text={count !== undefined && (count > 1 ? `${count} entrées` : `${count} entrée`)}
      >
        <ReadView read={movements}>
          {(rows) =>
            rows.length > 0 ? (
              <LongList items={rows} heightPx={88}>
                {(movement) => <TreasuryMovementRow key={movement.id} movement={movement} />}
              </LongList>
            ) : (
              <EmptyState
                icon="movements"
                title="Aucun mouvement"
                message={isTrue(treasury.isOpen) ? 'Les mouvements apparaîtront ici.' : 'Cette caisse est fermée.'}
              />
            )
          }
        </ReadView>
      </DetailSection>
    </>
  );
}

function BalanceCard({ treasury }: { treasury: Treasury }) {
  const { balance, isOpen, openedByUserName, openedAt, finalBalance } = treasury;
  const { icon, tone } = treasuryType(treasury);
  return (
    <section className={`card hero balance balance--${isTrue(isOpen) ? tone : 'closed'}`}>
      <div className="hero__top">
        <span className="balance__caption">
          <Icon name={icon} />
          Solde actuel
        </span>
        <OpenChip treasury={treasury} />
      </div>
      <p className="balance__amount">
        <Num>{formatAriary(balance)}</Num>
      </p>
      {isTrue(isOpen) && openedByUserName && (
        <p>
          Ouverte par{' '}
          <b>
            <Name>{openedByUserName}</Name>
          </b>
          {openedAt && (
            <>
              {' '}
              le <Num>{formatDateHeure(openedAt)}</Num>
            </>
          )}
        </p>
      )}
      {!isTrue(isOpen) && finalBalance != null && (
        <p>
          Solde final à la clôture : <Num>{formatAriary(finalBalance)}</Num>
        </p>
      )}
    </section>
  );
}

interface ActionsProps {
  isOpen: boolean;
  /** There is another cash box to send money to. */
  hasTarget: boolean;
  onAct: (sheet: TreasurySheet) => void;
}

function Actions({ isOpen, hasTarget, onAct }: ActionsProps) {
  const { can } = usePermissions();
  if (!isOpen) {
    return can('treasury:open') ? (
      <Button look="main" tone="success" icon="open-treasury" onClick={() => onAct({ name: 'open' })}>
        Ouvrir cette caisse
      </Button>
    ) : (
      <Note icon="lock" text="Caisse fermée. Vous n'avez pas la permission de l'ouvrir." />
    );
  }
  const mayMove = can('treasury:movement');
  if (!mayMove && !can('treasury:transfer') && !can('treasury:close')) return null;
  return (
    <div className="quick-actions quick-actions--pairs">
      {mayMove && (
        <>
          <QuickActionTile
            icon="add"
            label="Encaisser"
            text="Entrée"
            tone="success"
            onClick={() => onAct({ name: 'movement', type: 'in' })}
          />
          <QuickActionTile
            icon="minus"
            label="Décaisser"
            text="Sortie"
            tone="warning"
            onClick={() => onAct({ name: 'movement', type: 'out' })}
          />
        </>
      )}
      {can('treasury:transfer') && (
        <QuickActionTile
          icon="transfer"
          label="Transférer"
          text="Inter-caisse"
          tone="info"
          disabled={!hasTarget}
          onClick={() => onAct({ name: 'transfer' })}
        />
      )}
      {can('treasury:close') && (
        <QuickActionTile
          icon="close-treasury"
          label="Clôturer"
          text="Fermeture"
          tone="brand"
          onClick={() => onAct({ name: 'close' })}
        />
      )}
    </div>
  );
}
