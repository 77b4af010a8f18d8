import { EmptyState } from '../kit/EmptyState';

/** One slip: its goods, payments and returns. */
export function BordereauxDetail() {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
