import type { ReactNode } from 'react';
import { IconButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { DetailSection } from '../kit/DetailSection';
import { formatDateHeure } from '../kit/formats';
import { tapFeedback } from '../kit/gestures';
import { Icon, type IconName } from '../kit/icons';
import { LongList } from '../kit/lists/LongList';
import { Name, Num } from '../kit/Num';
import { CREDIT_NOTE_LABELS, signedAmount } from '../purchasing/documentLabels';
import type { SupplierDocument } from '../purchasing/supplierRecord';
import { PAYMENT_METHODS, type PaymentMethod } from '../slips/slipRecord';
import { ROW_ACTIONS, type RowAction, type RowActionName } from './rowActions';

interface DocCardProps {
  doc: SupplierDocument;
  /** A credit note cancels it. */
  isCancelled?: boolean;
  actions: readonly RowAction[];
  /** The document on which an action of the page runs. */
  busyId: string | undefined;
  onOpen: () => void;
  onAction: (name: RowActionName) => void;
}

/** One document of a settlement, and what can be done with it. */
export function DocCard({ doc, isCancelled = false, actions, busyId, onOpen, onAction }: DocCardProps) {
  const { number, date, method, creditNoteType, paymentType } = doc;
  const amount = signedAmount(doc);
  return (
    <div className="doc-card">
      <div className="ledger__line">
        <button
          type="button"
          className="ledger__title doc-card__open"
          onClick={(event) => {
            tapFeedback(event, 6);
            onOpen();
          }}
        >
          <Name>{number || '—'}</Name>
          {isCancelled && (
            <>
              {' '}
              <Chip>Annulée</Chip>
            </>
          )}
        </button>
        <Num className={amount.tone ? `ledger__amount is-${amount.tone}` : 'ledger__amount'}>{amount.text}</Num>
      </div>
      <div className="doc-card__foot">
        <p className="doc-card__facts">
          <Num>{formatDateHeure(date)}</Num>
          {method && <> · {PAYMENT_METHODS[method as PaymentMethod]?.label ?? 'Mobile'}</>}
          {creditNoteType && <> · {CREDIT_NOTE_LABELS.get(creditNoteType) ?? 'Emballage'}</>}
          {paymentType && <> · {paymentType === 'product' ? 'NU' : 'Emb.'}</>}
        </p>
        {busyId === doc.id ? (
          <span className="icon-button">
            <Icon name="waiting" size={22} />
          </span>
        ) : (
          actions.map(({ name, isDimmed }) => (
            <IconButton
              key={name}
              {...ROW_ACTIONS[name]}
              className={isDimmed ? 'is-off' : undefined}
              disabled={busyId !== undefined}
              onClick={() => onAction(name)}
            />
          ))
        )}
      </div>
    </div>
  );
}

interface DocSectionProps {
  /** With the count of its documents. */
  title: string;
  icon: IconName;
  /** Told when there are none. */
  empty: string;
  documents: readonly SupplierDocument[];
  children: (document: SupplierDocument) => ReactNode;
}

const CARD_HEIGHT_PX = 89;

export const DocSection = ({ title, icon, empty, documents, children }: DocSectionProps) => (
  <DetailSection title={title} icon={icon}>
    {documents.length === 0 ? (
      <p className="doc-section__empty">{empty}</p>
    ) : (
      <LongList items={documents} heightPx={CARD_HEIGHT_PX}>
        {children}
      </LongList>
    )}
  </DetailSection>
);
