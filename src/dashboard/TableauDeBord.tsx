import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { formatHeure } from '../kit/formats';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Note, NoteButton } from '../kit/Note';
import { Num } from '../kit/Num';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { messageErreurAvecConseil } from '../kit/reads/erreurLecture';
import { currentUser } from '../link/session';
import { LIBELLES } from './labels';
import { TableauDeBordVue } from './TableauDeBordVue';
import { useDashboard } from './useDashboard';

/** The day's figures and what asks for attention, as the server computer works them out. */
export function TableauDeBord() {
  const { lecture, reading, error, retards, chargerTableau, chargerRetards } = useDashboard();
  useReloadOnReconnect(error !== null && !reading, chargerTableau);

  const failed = !lecture && !reading && error !== null;
  return (
    <main className="page">
      <PageHeader
        title={LIBELLES.title}
        subtitle={
          lecture ? (
            <>
              {LIBELLES.lastUpdate} : <Num>{formatHeure(lecture.lueLe)}</Num>
            </>
          ) : (
            reading && 'Chargement…'
          )
        }
        rightAction={
          <IconButton
            icon="refresh"
            label={LIBELLES.refresh}
            className="dashboard__refresh"
            disabled={reading}
            onClick={chargerTableau}
          />
        }
      />
      <PullToRefresh onRefresh={chargerTableau} className={failed ? 'scroll--centre' : 'stack'}>
        {lecture && error !== null && (
          <Note
            tone="warning"
            role="alert"
            text={`Mise à jour impossible (${error}) — données de ${formatHeure(lecture.lueLe)}.`}
            button={<NoteButton action={chargerTableau}>Réessayer</NoteButton>}
          />
        )}
        {!lecture && reading && <ListSkeleton rows={5} />}
        {failed && <ErreurTableauDeBord message={error} onReessayer={chargerTableau} />}
        {lecture && (
          <TableauDeBordVue
            lecture={lecture}
            retards={retards}
            role={currentUser()?.role ?? null}
            onReessayerRetards={chargerRetards}
          />
        )}
      </PullToRefresh>
    </main>
  );
}

function ErreurTableauDeBord({ message, onReessayer }: { message: string; onReessayer: () => void }) {
  return (
    <EmptyState
      variant="error"
      title="Impossible de lire le tableau de bord"
      message={messageErreurAvecConseil(message, 'Vérifiez la connexion, puis réessayez.')}
      action={{ label: 'Réessayer', onClick: onReessayer }}
    />
  );
}
