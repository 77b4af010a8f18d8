import { formatDateCourte, formatAriaryCentimes as money } from '../../kit/formats';
import { ListCard } from '../../kit/lists/ListCard';
import { ListSkeleton } from '../../kit/lists/ListSkeleton';
import { Note } from '../../kit/Note';
import { Num } from '../../kit/Num';
import { type CandidateSlip, dueOf } from './reconciliationFigures';

interface ReconciliationSlipsProps {
  clientName: string;
  /** Null until they are read. */
  slips: readonly CandidateSlip[] | null;
  error: string | null;
  onChoose: (slip: CandidateSlip) => void;
}

/** The customer's slips that the receipt can pay. */
export function ReconciliationSlips({ clientName, slips, error, onChoose }: ReconciliationSlipsProps) {
  return (
    <section className="list">
      <h3 className="reconcile__heading">{`Bordereaux en cours de ${clientName}`}</h3>
      {error !== null ? (
        <Note tone="error" text={error} />
      ) : !slips ? (
        <>
          <p className="field__help" role="status">
            Chargement des bordereaux…
          </p>
          <ListSkeleton rows={3} />
        </>
      ) : slips.length === 0 ? (
        <Note text="Aucun bordereau en cours avec un solde pour ce client." />
      ) : (
        slips.map((slip) => {
          const due = dueOf(slip);
          return (
            <ListCard
              key={slip.id}
              title={<Num>{slip.number || slip.id}</Num>}
              titleRight={<Num className="is-muted">{formatDateCourte(slip.date)}</Num>}
              breakdown={[
                { label: 'NU', value: money(due.product), muted: due.product === 0 },
                { label: 'Emb', value: money(due.packaging), muted: due.packaging === 0 },
              ]}
              onClick={() => onChoose(slip)}
            />
          );
        })
      )}
    </section>
  );
}
