import { EmptyState } from '../kit/EmptyState';

/** The day's figures and what asks for attention. */
export function TableauDeBord() {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
