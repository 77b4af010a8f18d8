import { useEffect, useState } from 'react';
import { EmptyState } from '../kit/EmptyState';
import { messageErreurAvecConseil } from '../kit/erreurLecture';
import { formatHeure } from '../kit/formats';
import { tapFeedback } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { ListSkeleton } from '../kit/ListSkeleton';
import { Note } from '../kit/Note';
import { Num } from '../kit/Num';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { PullToRefresh } from '../kit/PullToRefresh';
import { useScreenState } from '../kit/screenState';
import { currentUser } from '../link/session';
import { createDashboardReader } from './dashboardReader';
import { LIBELLES } from './labels';
import { TableauDeBordVue } from './TableauDeBordVue';

/** The day's figures and what asks for attention, as the server computer works them out. */
export function TableauDeBord() {
  const [reader] = useState(createDashboardReader);
  const { chargerTableau, chargerRetards, leave } = reader;
  const { lecture, erreur, enCours, retards } = useScreenState(reader);
  useEffect(() => {
    void chargerTableau();
    return leave;
  }, [chargerTableau, leave]);
  useReloadOnReconnect(erreur !== null && !enCours, chargerTableau);

  const failed = !lecture && !enCours && erreur !== null;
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
            enCours && 'Chargement…'
          )
        }
        rightAction={
          <button
            type="button"
            className="icon-button tap"
            aria-label={LIBELLES.refresh}
            disabled={enCours}
            onClick={(e) => {
              tapFeedback(e);
              void chargerTableau();
            }}
          >
            <Icon name="refresh" size={22} className={enCours ? 'spin' : undefined} />
          </button>
        }
      />
      <PullToRefresh onRefresh={chargerTableau} className={failed ? 'scroll--centre' : 'stack'}>
        {lecture && erreur !== null && (
          <Note
            tone="warning"
            role="alert"
            text={`Mise à jour impossible (${erreur}) — données de ${formatHeure(lecture.lueLe)}.`}
            button={
              <button type="button" className="small-button small-button--plain" onClick={chargerTableau}>
                Réessayer
              </button>
            }
          />
        )}
        {!lecture && enCours && <ListSkeleton rows={5} />}
        {failed && <ErreurTableauDeBord message={erreur} onReessayer={chargerTableau} />}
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

export function ErreurTableauDeBord({ message, onReessayer }: { message: string; onReessayer: () => void }) {
  return (
    <EmptyState
      variant="error"
      title="Impossible de lire le tableau de bord"
      message={messageErreurAvecConseil(message, 'Vérifiez la connexion, puis réessayez.')}
      action={{ label: 'Réessayer', onClick: onReessayer }}
    />
  );
}
