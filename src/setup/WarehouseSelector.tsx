import { EmptyState } from '../kit/EmptyState';

/** The warehouse to work in until the next sign-in. */
export function WarehouseSelector(_: { onSelected: () => void }) {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
