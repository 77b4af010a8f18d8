import { EmptyState } from '../kit/EmptyState';

/** Signs a user in. */
export function MobileLogin(_: { onLogin: () => void }) {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
