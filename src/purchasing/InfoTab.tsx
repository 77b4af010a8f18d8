import { DetailSection, InfoRow } from '../kit/DetailSection';
import { formatDateHeure } from '../kit/formats';
import { Code, Name, Num } from '../kit/Num';
import type { Supplier } from './supplierRecord';

/** The supplier's record. */
export function InfoTab({ supplier }: { supplier: Supplier }) {
  const { id, name, email, phone, address, paymentTerms, nif, stat, rcs, createdAt, updatedAt } = supplier;
  return (
    <>
      <DetailSection title="Contact">
        <InfoRow icon="suppliers" label="Nom" value={<Name>{name}</Name>} />
        <InfoRow icon="write" label="Email" value={<Name>{email || '—'}</Name>} />
        <InfoRow icon="call" label="Téléphone" value={<Num>{phone || '—'}</Num>} />
        <InfoRow
          icon="reschedule"
          label="Délai paiement"
          value={paymentTerms ? `${paymentTerms} jours` : '30 jours (par défaut)'}
        />
      </DetailSection>
      <DetailSection title="Adresse">
        <InfoRow
          icon="address"
          label="Adresse complète"
          value={<Name className="supplier-address">{address || '—'}</Name>}
        />
      </DetailSection>
      <DetailSection title="Informations légales">
        {nif && <InfoRow label="NIF" value={<Code>{nif}</Code>} />}
        {stat && <InfoRow label="STAT" value={<Code>{stat}</Code>} />}
        {rcs && <InfoRow label="RCS" value={<Code>{rcs}</Code>} />}
      </DetailSection>
      <DetailSection title="Identifiants">
        <InfoRow icon="reference" label="ID interne" value={id} mono />
        {createdAt && <InfoRow icon="agenda" label="Créé le" value={<Num>{formatDateHeure(createdAt)}</Num>} />}
        {updatedAt && updatedAt !== createdAt && (
          <InfoRow icon="agenda" label="Modifié le" value={<Num>{formatDateHeure(updatedAt)}</Num>} />
        )}
      </DetailSection>
    </>
  );
}
