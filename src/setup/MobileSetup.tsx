import { EmptyState } from '../kit/EmptyState';

/** Pairs the phone with the server computer. */
export function MobileSetup(_: { onConfigured: () => void }) {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
