/** Cash boxes, transfers and movements as the lists show them. */
import type { ReactNode } from 'react';
import { Button, IconButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { roundToCent, toNumber } from '../kit/cents';
import { COLORS } from '../kit/colors';
import { formatAriary, formatDateHeure } from '../kit/formats';
import { onTap } from '../kit/gestures';
import { CANCEL_TRANSFER } from '../kit/homonyms';
import { Icon, type IconName } from '../kit/icons';
import { ListCard } from '../kit/lists/ListCard';
import { Name, Num } from '../kit/Num';
import { isTrue } from '../kit/reads/recordValues';
import { type Treasury, type TreasuryMovement, type TreasuryTransfer, treasuryType } from './treasuryRecord';
import './TreasuryRows.css';

export const OpenChip = ({ treasury }: { treasury: Treasury }) =>
  isTrue(treasury.isOpen) ? (
    <Chip tone="success" icon="open-lock">
      Ouverte
    </Chip>
  ) : (
    <Chip icon="lock">Fermée</Chip>
  );

interface TreasuryCardProps {
  treasury: Treasury;
  /** Its place in the list. */
  index: number;
  onOpen: () => void;
  /** None for a user who may change nothing. */
  onActions?: () => void;
}

const ENTER_AFTER_MS = 30;

export function TreasuryCard({ treasury, index, onOpen, onActions }: TreasuryCardProps) {
  const initial = toNumber(treasury.initialBalance);
  const balance = toNumber(treasury.balance);
  const variation = roundToCent(balance - initial);
  return (
    <ListCard
      title={<Name>{treasury.name}</Name>}
      titleRight={
        <>
          <OpenChip treasury={treasury} />
          {onActions && (
            <IconButton icon="other-actions" label="Actions" className="treasury-card__actions" onClick={onActions} />
          )}
        </>
      }
      breakdown={[
        { label: 'Initial', value: formatAriary(initial), muted: initial === 0 },
        {
          label: 'Variation',
          value: `${variation < 0 ? '−' : '+'}${formatAriary(Math.abs(variation))}`,
          color: variation < 0 ? COLORS.danger : COLORS.success,
          muted: variation === 0,
        },
        { label: 'Solde', value: formatAriary(balance), emphasis: true },
      ]}
      statusColor={isTrue(treasury.isOpen) ? COLORS.success : COLORS.disabled}
      animationDelay={index * ENTER_AFTER_MS}
      onClick={onOpen}
      onLongPress={onActions}
      footer={
        <span className="meta">
          <span className="meta__row">
            <b>{treasuryType(treasury).label}</b>
            <span>
              <span className="meta__dot">·</span>
              <OpeningOf treasury={treasury} />
            </span>
          </span>
        </span>
      }
    />
  );
}

function OpeningOf({ treasury: { isOpen, openedAt, openedByUserName } }: { treasury: Treasury }) {
  if (!isTrue(isOpen)) return 'Caisse fermée';
  if (!openedAt) return 'Ouverte';
  return (
    <>
      Ouverte le <Num>{formatDateHeure(openedAt)}</Num>
      {openedByUserName && (
        <>
          {' '}
          par <Name>{openedByUserName}</Name>
        </>
      )}
    </>
  );
}

/** Transfers that somebody here has to decide on. */
export const PendingTransfersBanner = ({ count, onOpen }: { count: number; onOpen: () => void }) => (
  <button type="button" className="card card--row tap" onClick={onTap(onOpen, 15)}>
    <span className="tile tile--warning">
      <Icon name="received-transfer" />
    </span>
    <span className="action__text">
      <span className="action__label">
        {count > 1 ? `${count} transferts en attente` : `${count} transfert en attente`}
      </span>
      <span className="action__sub">À valider ou rejeter</span>
    </span>
    <b className="is-brand">VOIR</b>
  </button>
);

// ---------- Transfers ----------

interface TransferRowProps {
  transfer: TreasuryTransfer;
  /** Of the treasury at the other end, when it is known. */
  otherName: string | undefined;
  /** A decision is being made. */
  busy: boolean;
}

export const IncomingTransferRow = ({
  transfer,
  otherName,
  busy,
  onValidate,
  onReject,
}: TransferRowProps & { onValidate: () => void; onReject: () => void }) => (
  <TransferRow
    transfer={transfer}
    icon="received-transfer"
    tone="warning"
    parties={
      <>
        <span>de {otherName ? <Name>{otherName}</Name> : 'Caisse source'}</span>
        {transfer.createdByUserName && (
          <span>
            <span className="meta__dot">·</span>
            <Name>{transfer.createdByUserName}</Name>
          </span>
        )}
      </>
    }
  >
    <Button tone="success" icon="tick" disabled={busy} onClick={onValidate}>
      Valider
    </Button>
    <Button look="outline" tone="danger" icon="close" disabled={busy} onClick={onReject}>
      Refuser
    </Button>
  </TransferRow>
);

export const OutgoingTransferRow = ({
  transfer,
  otherName,
  busy,
  onCancel,
}: TransferRowProps & {
  /** None for a user who may not. */
  onCancel?: () => void;
}) => (
  <TransferRow
    transfer={transfer}
    icon="clock"
    tone="info"
    parties={
      <span>
        <span className="onward">→</span> {otherName ? <Name>{otherName}</Name> : 'Caisse destination'}
      </span>
    }
  >
    {onCancel && (
      <Button disabled={busy} onClick={onCancel}>
        {CANCEL_TRANSFER}
      </Button>
    )}
  </TransferRow>
);

interface TransferLook {
  transfer: TreasuryTransfer;
  icon: IconName;
  tone: 'warning' | 'info';
  parties: ReactNode;
  /** Its buttons. */
  children: ReactNode;
}

const TransferRow = ({ transfer: { amount, description }, icon, tone, parties, children }: TransferLook) => (
  <div className="ledger ledger--after">
    <span className={`tile tile--small tile--${tone}`}>
      <Icon name={icon} size={16} />
    </span>
    <div className="ledger__main">
      <p className="ledger__amount">
        <Num>{formatAriary(amount)}</Num>
      </p>
      <p className="meta">
        <span className="meta__row">{parties}</span>
      </p>
      {description && (
        <p className="meta">
          <Name>{description}</Name>
        </p>
      )}
    </div>
    {children && <div className="buttons transfer-row__buttons">{children}</div>}
  </div>
);

// ---------- Movements ----------

const SIDES = {
  in: { label: 'Entrée', icon: 'money-in', tone: 'success', sign: '+' },
  out: { label: 'Sortie', icon: 'money-out', tone: 'warning', sign: '−' },
} as const;

export function TreasuryMovementRow({ movement }: { movement: TreasuryMovement }) {
  const { description, documentType, amount, balance, documentNumber, date } = movement;
  const { label, icon, tone, sign } = SIDES[movement.type === 'in' ? 'in' : 'out'];
  const hasBalance = balance != null;
  return (
    <div className={hasBalance ? 'ledger ledger--after' : 'ledger'}>
      <span className={`tile tile--small tile--${tone}`}>
        <Icon name={icon} size={16} />
      </span>
      <span className="ledger__main">
        <span className="ledger__line">
          <span className="ledger__title movement__title">
            {/* What belongs to a document was worded by the server computer, not typed. */}
            {description ? documentType ? <bdi>{description}</bdi> : <Name>{description}</Name> : label}
          </span>
          <Num className={`ledger__amount is-${tone}`}>
            {sign}
            {formatAriary(amount)}
          </Num>
        </span>
        <span className="meta">
          <span className="meta__row">
            <span>{label}</span>
            {documentNumber && (
              <span>
                <span className="meta__dot">·</span>
                <b>
                  <Num>{documentNumber}</Num>
                </b>
              </span>
            )}
            <span>
              <span className="meta__dot">·</span>
              <Num>{formatDateHeure(date)}</Num>
            </span>
          </span>
        </span>
      </span>
      {hasBalance && (
        <span className="ledger__after meta">
          Solde après{' '}
          <b>
            <Num>{formatAriary(balance)}</Num>
          </b>
        </span>
      )}
    </div>
  );
}
