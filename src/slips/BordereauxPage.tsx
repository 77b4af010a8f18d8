import { EmptyState } from '../kit/EmptyState';

/** The slips of the active warehouse. */
export function BordereauxPage() {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
