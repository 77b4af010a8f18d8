import { useEffect, useState } from 'react';
import { EmptyState } from '../kit/EmptyState';
import { messageErreurAvecConseil } from '../kit/erreurLecture';
import { useEtat } from '../kit/etatEcran';
import { formatHeure } from '../kit/formats';
import { toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';
import { ListSkeleton } from '../kit/ListSkeleton';
import { useReloadOnReconnect } from '../kit/liaison';
import { Note } from '../kit/Note';
import { Num } from '../kit/Num';
import { PageHeader } from '../kit/PageHeader';
import { PullToRefresh } from '../kit/PullToRefresh';
import { currentUser } from '../link/session';
import { creerChargement } from './chargement';
import { LIBELLES } from './libelles';
import { TableauDeBordVue } from './TableauDeBordVue';

/** The day's figures and what asks for attention, as the server computer works them out. */
export function TableauDeBord() {
  const [chargement] = useState(creerChargement);
  const { chargerTableau, chargerRetards, quitter } = chargement;
  const { lecture, erreur, enCours, retards } = useEtat(chargement);
  useEffect(() => {
    void chargerTableau();
    return quitter;
  }, [chargerTableau, quitter]);
  useReloadOnReconnect(erreur !== null && !enCours, chargerTableau);

  const enPanne = !lecture && !enCours && erreur !== null;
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
              toucher(e);
              void chargerTableau();
            }}
          >
            <Icone role="actualiser" taille={22} className={enCours ? 'spin' : undefined} />
          </button>
        }
      />
      <PullToRefresh onRefresh={chargerTableau} className={enPanne ? 'scroll--centre' : 'stack'}>
        {lecture && erreur !== null && (
          <Note
            ton="warning"
            role="alert"
            texte={`Mise à jour impossible (${erreur}) — données de ${formatHeure(lecture.lueLe)}.`}
            bouton={
              <button type="button" className="small-button small-button--plain" onClick={chargerTableau}>
                Réessayer
              </button>
            }
          />
        )}
        {!lecture && enCours && <ListSkeleton rows={5} />}
        {enPanne && <ErreurTableauDeBord message={erreur} onReessayer={chargerTableau} />}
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
