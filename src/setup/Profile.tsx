import { EmptyState } from '../kit/EmptyState';

/** The signed-in user, his rights, and the phone's settings. */
export function Profile(_: { onLogout: () => void }) {
  return (
    <main className="page">
      <EmptyState icon="horloge" title="Bientôt disponible" />
    </main>
  );
}
