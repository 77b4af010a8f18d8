import { creerEtat } from '../kit/etatEcran';
import { type Annuler, age, plateforme } from '../link/plateforme';
import {
  demanderDeverrouillage,
  fermerEcranProtege,
  messageDeverrouillage,
  ouvrirEcranProtege,
  pontEcranPresent,
} from './pontEcran';
import { raisonPresence } from './raisons';
import { voirCodePresence } from './requetes';
import { getPresenceWatcher } from './veilleur';

/** How long a code stays visible after the owner unlocked the phone. */
export const VALIDITE_DEVERROUILLAGE_MS = 60_000;
/** The phone's own lock screen sends the page to the background too: its return comes with the unlocking. */
const RETOUR_DU_VERROU_MS = 3_000;

const msgReverrouille = 'Écran reverrouillé : déverrouillez de nouveau pour voir le code.';

export interface EtatRevelation {
  /** The screen refuses captures. */
  protege: boolean;
  /** The one code that is visible. It never leaves this memory. */
  vu: { id: string; code: string } | null;
  /** The code whose reveal runs. */
  enCours: string | null;
  message: string | null;
}

export type Revelation = ReturnType<typeof creerRevelation>;

/** Shows one presence code at a time, each after its own check of the phone's owner, and hides it again. */
export function creerRevelation() {
  const etat = creerEtat<EtatRevelation>({ protege: pontEcranPresent(), vu: null, enCours: null, message: null });
  const { lire, changer } = etat;
  let deverrouilleA: number | null = null;
  /** Raised by every reveal and every re-lock: what an older reveal still brings is dropped. */
  let generation = 0;
  let arreterMinuterie: Annuler = () => {};

  function reverrouiller(message?: string): void {
    if (deverrouilleA === null) return;
    deverrouilleA = null;
    generation++;
    arreterMinuterie();
    changer({ vu: null, ...(message && { message }) });
  }

  async function reveler(id: string): Promise<void> {
    const mienne = ++generation;
    const verrou = await demanderDeverrouillage();
    if (mienne !== generation) return;
    if (!verrou.ok) return changer({ message: messageDeverrouillage(verrou.code) });

    deverrouilleA = plateforme.maintenant();
    arreterMinuterie = plateforme.apres(VALIDITE_DEVERROUILLAGE_MS, () => reverrouiller(msgReverrouille));
    const lu = await voirCodePresence(id);
    if (mienne !== generation) return;
    if (lu.ok) return changer({ vu: { id, code: lu.code } });
    reverrouiller();
    changer({ message: raisonPresence(lu.raison) });
    getPresenceWatcher().relire();
  }

  return {
    ...etat,
    reverrouiller,
    async voir(id: string): Promise<void> {
      if (!lire().protege || lire().enCours !== null) return;
      reverrouiller();
      changer({ enCours: id, message: null });
      await reveler(id);
      changer({ enCours: null });
    },
    /** Protects the screen and watches over the code until the page is left. */
    ouvrir(): Annuler {
      changer({ protege: ouvrirEcranProtege() });
      const arrets = [
        plateforme.surVisibilite(() => {
          if (!plateforme.visible()) reverrouiller(msgReverrouille);
        }),
        plateforme.ecouter('zuvi-resume', () => {
          if (deverrouilleA !== null && age(deverrouilleA) > RETOUR_DU_VERROU_MS) reverrouiller(msgReverrouille);
        }),
      ];
      return () => {
        for (const arreter of arrets) arreter();
        reverrouiller();
        generation++;
        fermerEcranProtege();
      };
    },
  };
}
