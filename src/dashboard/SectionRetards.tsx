import { Note, NoteButton } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { DayCount, DueDate, LigneMontant, ListeCourte, Puce, SectionTableau } from './blocks';
import { MAX_OVERDUE_INVOICES, type RetardLigne, wholeDays } from './dashboardData';
import { LIBELLES } from './labels';
import type { OverdueState } from './useDashboard';

interface SectionRetardsProps {
  title: string;
  empty: string;
  rows: RetardLigne[];
  note?: string;
}

export function SectionRetards({ title, empty, rows, note }: SectionRetardsProps) {
  return (
    <SectionTableau title={title} icon="clock">
      {note && <p className="dashboard__note">{note}</p>}
      <ListeCourte empty={empty} rows={rows.map((line) => <OverdueRow key={line.id} {...line} />)} />
    </SectionTableau>
  );
}

function OverdueRow({ number, clientName, amount, dueDate, daysOverdue }: RetardLigne) {
  const days = wholeDays(daysOverdue);
  const detail = (
    <>
      {number && <Num>{number}</Num>}
      {number && ' · '}
      <DueDate date={dueDate} />
    </>
  );
  const chip = days > 0 && (
    <Puce tone="retard">
      <DayCount count={days} />
    </Puce>
  );
  return <LigneMontant name={<Name>{clientName}</Name>} amount={amount} detail={detail} chip={chip} />;
}

/** Invoices outside any slip are read by themselves, and may fail by themselves. */
export function OverdueInvoices({ retards, onRetry }: { retards: OverdueState; onRetry: () => void }) {
  const title = LIBELLES.sections.overdueInvoices;
  switch (retards.etat) {
    case 'chargement':
      return (
        <SectionTableau title={title} icon="clock">
          <p className="dashboard__empty" role="status">
            Chargement des factures en retard…
          </p>
        </SectionTableau>
      );
    case 'erreur':
      return (
        <SectionTableau title={title} icon="clock">
          <Note
            tone="error"
            className="dashboard__failure"
            text={`Les factures en retard n’ont pas pu être lues : ${retards.message}.`}
            button={<NoteButton action={onRetry}>Réessayer</NoteButton>}
          />
        </SectionTableau>
      );
    case 'ok': {
      const { length } = retards.retards;
      const note = length >= MAX_OVERDUE_INVOICES ? 'Les 50 plus anciennes seulement.' : undefined;
      return length > 0 && <SectionRetards title={title} empty="" rows={retards.retards} note={note} />;
    }
  }
}
