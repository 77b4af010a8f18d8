import { nettoyerMessage } from '../kit/erreurLecture';
import { creerEtat } from '../kit/etatEcran';
import { apiRequest } from '../link/apiRequest';
import { plateforme } from '../link/plateforme';
import { currentUser } from '../link/session';
import { lireFacturesEnRetard, lireTableau, type RetardLigne, type Tableau, voitFacturesEnRetard } from './donnees';

/** The last good reading; it stays on the page when a later one fails. */
export interface Lecture {
  tableau: Tableau;
  lueLe: string;
}

export type EtatRetards =
  { etat: 'chargement' } | { etat: 'ok'; retards: RetardLigne[] } | { etat: 'erreur'; message: string };

export interface EtatTableau {
  lecture: Lecture | null;
  /** Why the last refresh failed. */
  erreur: string | null;
  enCours: boolean;
  /** Invoices outside any slip, for those who may see them. */
  retards: EtatRetards;
}

/** Reads the dashboard for the page that shows it. Only the answers of the latest refresh count. */
export function creerChargement() {
  const etat = creerEtat<EtatTableau>({ lecture: null, erreur: null, enCours: true, retards: { etat: 'chargement' } });
  let derniere = 0;

  async function chargerRetards(): Promise<void> {
    const lecture = derniere;
    etat.changer({ retards: { etat: 'chargement' } });
    const retards = await apiRequest('/_alerts/overdue').then(
      (reponse): EtatRetards => ({ etat: 'ok', retards: lireFacturesEnRetard(reponse) }),
      (echec): EtatRetards => ({ etat: 'erreur', message: messageEchec(echec) }),
    );
    if (lecture === derniere) etat.changer({ retards });
  }

  async function chargerTableau(): Promise<void> {
    const lecture = ++derniere;
    etat.changer({ enCours: true });
    if (voitFacturesEnRetard(currentUser()?.role)) void chargerRetards();
    const resultat = await apiRequest('/_operations/dashboard', { method: 'POST', body: {} }).then(
      (reponse) => {
        const tableau = lireTableau(reponse);
        return tableau ? { lecture: { tableau, lueLe: maintenant() }, erreur: null } : { erreur: 'Erreur de lecture' };
      },
      (echec) => ({ erreur: messageEchec(echec) }),
    );
    if (lecture === derniere) etat.changer({ ...resultat, enCours: false });
  }

  return {
    ...etat,
    chargerTableau,
    chargerRetards,
    /** The page is left: what still arrives changes nothing. */
    quitter: () => void derniere++,
  };
}

const maintenant = () => new Date(plateforme.maintenant()).toISOString();

/** Ready to stand inside a sentence. */
const messageEchec = (echec: unknown): string => nettoyerMessage((echec as Error).message) || 'Erreur de lecture';
