import { memo } from 'react';
import { Chip } from '../kit/Chip';
import { COLORS, type Tone } from '../kit/colors';
import { dateCourteFr, formatDateHeure, formatAriaryCentimes as money } from '../kit/formats';
import { type BreakdownItem, ListCard } from '../kit/lists/ListCard';
import { Name } from '../kit/Num';
import { PAYMENT_METHODS } from '../slips/slipRecord';
import {
  hasSendingReconciliation,
  type OfflinePayment,
  resteARapprocher,
  tropPercuEncaissement,
} from './offlinePayment';
import { estResteCompte } from './smallRemainders';

interface OfflinePaymentCardProps {
  rec: OfflinePayment;
  /** Its place in the list. */
  idx: number;
  onClick: (id: string) => void;
}

/** One receipt of the list. */
export const OfflinePaymentCard = memo(function OfflinePaymentCard({ rec, idx, onClick }: OfflinePaymentCardProps) {
  const { id, clientName, method, reference, collectedAt, reconciledAmount } = rec;
  const { text, tone } = stateOf(rec);
  return (
    <ListCard
      title={clientName ? <Name>{clientName}</Name> : 'Sans client'}
      titleRight={<Chip tone={tone}>{text}</Chip>}
      breakdown={[
        { label: 'Rapproché', value: money(reconciledAmount), color: COLORS.success, muted: reconciledAmount === 0 },
        restOf(rec),
        { label: 'Montant', value: money(rec.amount), emphasis: true },
      ]}
      reference={
        <>
          {PAYMENT_METHODS[method]?.full ?? method}
          {reference && ' · '}
          {reference && <Name>{reference}</Name>}
        </>
      }
      dateTime={formatDateHeure(collectedAt)}
      statusColor={COLORS[tone === 'danger' ? 'brand' : tone]}
      animationDelay={idx * 25}
      onClick={() => onClick(id)}
    />
  );
});

/** Red for what needs somebody, green for what is done. */
function stateOf(rec: OfflinePayment): { text: string; tone: Tone } {
  const excess = tropPercuEncaissement(rec);
  if (hasSendingReconciliation(rec)) return { text: 'Sync à reprendre', tone: 'brand' };
  if (rec.arrondiReste?.status === 'sending') return { text: 'Solde du reste à reprendre', tone: 'brand' };
  if (excess > 0) return { text: `Trop-perçu ${money(excess)}`, tone: 'danger' };
  if (rec.status === 'reconciled') return { text: 'Rapproché', tone: 'success' };
  if (rec.reconciledAmount > 0) return { text: `Reste ${money(resteARapprocher(rec))}`, tone: 'warning' };
  return { text: 'En attente', tone: 'warning' };
}

/** What is left of the receipt, or what became of its small remainder. */
function restOf(rec: OfflinePayment): BreakdownItem {
  const rest = resteARapprocher(rec);
  const { arrondiReste, resteClasse } = rec;
  if (arrondiReste?.status === 'done' && rest === 0) {
    return { label: 'Gain d’arrondi', value: money(arrondiReste.montant), color: COLORS.success };
  }
  if (resteClasse && rest === 0) {
    const closed = dateCourteFr(resteClasse.cloture);
    const label = closed ? `Compté à la clôture du ${closed}` : 'Compté à la clôture';
    return { label, value: money(resteClasse.montant), color: COLORS.muted };
  }
  if (estResteCompte(rec)) return { label: 'Reste compté à la clôture', value: money(rest), color: COLORS.muted };
  return { label: 'Reste', value: money(rest), color: COLORS.warning, muted: rest === 0 };
}
