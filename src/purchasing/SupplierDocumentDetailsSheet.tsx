import type { ReactNode } from 'react';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { toNumber } from '../kit/cents';
import { DetailSection, InfoRow } from '../kit/DetailSection';
import { formatAriary, formatDateHeure } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import { recordPath } from '../kit/reads/reads';
import { useRead } from '../kit/reads/useRead';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { apiRequest } from '../link/apiRequest';
import { type DocumentLine, goodsOf, packagingOf } from '../orders/orderRecord';
import { CREDIT_NOTE_LABELS, documentKind, METHOD_LABELS, paymentTypeLabel, signedAmount } from './documentLabels';
import { LineRow } from './LineRow';
import { goodsName, isCrate, lineDiscount, packagingName } from './purchaseLines';
import { lineUnits, unitsPerPackageOf } from './purchaseTotals';
import type { SupplierDocument } from './supplierRecord';

interface SupplierDocumentDetailsSheetProps {
  doc: SupplierDocument;
  onClose: () => unknown;
}

/** An invoice, a credit note or a payment, to look at. */
export function SupplierDocumentDetailsSheet({ doc, onClose }: SupplierDocumentDetailsSheetProps) {
  return (
    <BottomSheet
      onClose={onClose}
      title={
        <>
          <span>{documentKind(doc).label}</span> <Name>{doc.number}</Name>
        </>
      }
      initialHeightPct={88}
      footer={<Button onClick={onClose}>Fermer</Button>}
    >
      <SupplierDocumentView doc={doc} />
    </BottomSheet>
  );
}

export function SupplierDocumentView({ doc }: { doc: SupplierDocument }) {
  const goods = goodsOf(doc);
  const packaging = packagingOf(doc);
  return (
    <>
      <Head doc={doc} />
      <Facts doc={doc} />
      <Lines title={`Produits (${goods.length})`} totalLabel="Sous-total NU" lines={goods} draw={drawGoods} />
      <Lines
        title={`Emballages (${packaging.length})`}
        totalLabel="Sous-total Emballage"
        lines={packaging}
        draw={drawPackaging}
      />
    </>
  );
}

function Head({ doc }: { doc: SupplierDocument }) {
  const { label, tone, icon } = documentKind(doc);
  const { creditNoteType, paymentType } = doc;
  const amount = signedAmount(doc);
  return (
    <section className="card hero">
      <div className="chips">
        <Chip tone={tone} icon={icon}>
          {label}
        </Chip>
        {creditNoteType && <Chip>{CREDIT_NOTE_LABELS.get(creditNoteType) ?? <Name>{creditNoteType}</Name>}</Chip>}
        {paymentType && <Chip>{paymentTypeLabel(paymentType)}</Chip>}
      </div>
      <p className="hero__balance">
        <span className="caps">Montant</span>
        <Num className={amount.tone ? `hero__amount is-${amount.tone}` : 'hero__amount'}>{amount.text}</Num>
      </p>
    </section>
  );
}

function Facts({ doc }: { doc: SupplierDocument }) {
  const { type, number, date, supplierName, method, treasuryId, reference, cancelledInvoiceId } = doc;
  return (
    <DetailSection title="Informations">
      <InfoRow icon="reference" label="Numéro" value={<Name>{number || '—'}</Name>} />
      <InfoRow icon="agenda" label="Date" value={<Num>{formatDateHeure(date)}</Num>} />
      <InfoRow icon="suppliers" label="Fournisseur" value={<Name>{supplierName || '—'}</Name>} />
      {method && <InfoRow icon="card" label="Méthode" value={METHOD_LABELS.get(method) ?? <Name>{method}</Name>} />}
      {type === 'payment' && treasuryId && (
        <InfoRow icon="treasury" label="Caisse" value={<TreasuryName id={treasuryId} />} />
      )}
      {reference && <InfoRow icon="attach" label="Référence" value={<Name>{reference}</Name>} />}
      {cancelledInvoiceId && <InfoRow icon="invoice" label="Facture annulée" value={cancelledInvoiceId} mono />}
      {toNumber(doc.vatAmount) > 0 && <InfoRow label="TVA" value={<Num>{formatAriary(doc.vatAmount)}</Num>} />}
      {toNumber(doc.transportFee) > 0 && (
        <InfoRow label="Transport" value={<Num>{formatAriary(doc.transportFee)}</Num>} />
      )}
    </DetailSection>
  );
}

/** The id as long as nobody knows the name. */
function TreasuryName({ id }: { id: string }) {
  const { data } = useRead({ of: id, read: () => apiRequest<{ name?: unknown } | null>(recordPath('treasuries', id)) });
  return <Name>{String(data?.name || id)}</Name>;
}

interface LinesProps {
  title: string;
  totalLabel: string;
  lines: readonly DocumentLine[];
  draw: (line: DocumentLine, index: number) => ReactNode;
}

function Lines({ title, totalLabel, lines, draw }: LinesProps) {
  if (lines.length === 0) return null;
  const total = lines.reduce((sum, { totalPrice }) => sum + toNumber(totalPrice), 0);
  return (
    <DetailSection title={title}>
      {lines.map(draw)}
      <InfoRow label={totalLabel} value={<Num>{formatAriary(total)}</Num>} />
    </DetailSection>
  );
}

function drawGoods(line: DocumentLine, index: number) {
  const { quantity, unitPrice } = line;
  const size = unitsPerPackageOf(line);
  const priced =
    size > 1
      ? [
          <Num key="units">{`${quantity} × ${size} = ${lineUnits(line)} u.`}</Num>,
          <Num key="package">{`${formatAriary(unitPrice)}/colis`}</Num>,
          <Num key="unit">{`${formatAriary(unitPrice / size)}/u.`}</Num>,
        ]
      : [<span key="units">{`${quantity} u.`}</span>, <Num key="unit">{`${formatAriary(unitPrice)}/u.`}</Num>];
  return (
    <LineRow
      key={index}
      name={goodsName(line)}
      details={[...priced, discountOf(line)]}
      amount={formatAriary(line.totalPrice)}
    />
  );
}

const drawPackaging = (line: DocumentLine, index: number) => (
  <LineRow
    key={index}
    icon={isCrate(line) ? 'crate' : 'packaging'}
    name={packagingName(line)}
    details={[<Num key="price">{`${formatAriary(line.unitPrice)} × ${line.quantity}`}</Num>, discountOf(line)]}
    amount={formatAriary(line.totalPrice)}
  />
);

const discountOf = (line: DocumentLine) => lineDiscount(line) && <Num key="discount">{lineDiscount(line)}</Num>;
