import { EmptyState } from '../kit/EmptyState';

/** The codes by which an administrator confirms with his phone. */
export function CodePresence() {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
