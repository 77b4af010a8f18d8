import { useEffect, useState, useSyncExternalStore } from 'react';
import { useDernier } from '../kit/useDernier';
import { plateforme } from '../link/plateforme';
import { messageErreurEcriture } from './delivery';

/** The press guard of a writing sheet: one write at a time, and a button that never stays blocked. */
export interface EnvoiGarde {
  /** A press holds the button: it is disabled and says "Enregistrement…". */
  occupe: boolean;
  /** For the sheet's `alerte`. */
  alerte: string | undefined;
  /** Shows an alert of the form's own ("Le nom est requis"), or none. */
  alerter(texte?: string): void;
  /** Runs the write, unless one holds the button. A failure becomes the alert. */
  envoyer(ecrire: (presse: Presse) => Promise<unknown>, options?: OptionsEnvoi): void;
  /** For the sheet's `onClose`: refuses while a press holds the button. */
  fermer(): unknown;
}

/** One press, whose outcome can come long after its time limit. */
export interface Presse {
  /** Closes the sheet that was pressed; not the one that was opened since. */
  fermer(): void;
}

export interface OptionsEnvoi {
  /** Frees the button. The write goes on, and its outcome still counts. */
  delaiMs?: number;
  texteDelai?: string;
  texteEchec?: (erreur: unknown) => string;
}

/** A sheet that exists only while it is open gives `true`. */
export function useEnvoiGarde(ouvert: boolean, onClose: () => unknown): EnvoiGarde {
  const fermer = useDernier(onClose);
  const [garde] = useState(() => creerGarde(() => fermer.current()));
  const { occupe, alerte } = useSyncExternalStore(garde.abonner, garde.etat);
  useEffect(() => (ouvert ? garde.ouvrir() : undefined), [ouvert, garde]);
  return { occupe, alerte, alerter: garde.alerter, envoyer: garde.envoyer, fermer: garde.fermer };
}

// --- States ---

interface EtatEnvoi {
  /** The number of the last press. */
  presse: number;
  occupe: boolean;
  alerte?: string;
}

type FaitEnvoi =
  | { fait: 'presse' | 'ouverture' }
  | { fait: 'alerte'; alerte?: string }
  /** The time limit has passed, or the write has ended. Both may come for one press. */
  | { fait: 'fin'; presse: number; alerte?: string };

function etatSuivant(avant: EtatEnvoi, fait: FaitEnvoi): EtatEnvoi {
  switch (fait.fait) {
    case 'presse':
      return { presse: avant.presse + 1, occupe: true };
    case 'ouverture':
      // The number moves on: what an earlier opening has left running says nothing here.
      return avant.occupe ? avant : { presse: avant.presse + 1, occupe: false };
    case 'alerte':
      return { ...avant, alerte: fait.alerte };
    case 'fin':
      return fait.presse === avant.presse ? { ...avant, occupe: false, alerte: fait.alerte } : avant;
  }
}

// --- The guard of one sheet ---

export function creerGarde(onClose: () => unknown) {
  let etat: EtatEnvoi = { presse: 0, occupe: false };
  let ouverture: object | undefined;
  const abonnes = new Set<() => void>();

  const noter = (fait: FaitEnvoi) => {
    etat = etatSuivant(etat, fait);
    for (const abonne of [...abonnes]) abonne();
  };

  return {
    etat: () => etat,
    abonner(abonne: () => void) {
      abonnes.add(abonne);
      return () => void abonnes.delete(abonne);
    },
    ouvrir() {
      ouverture = {};
      noter({ fait: 'ouverture' });
      return () => {
        ouverture = undefined;
      };
    },
    alerter: (alerte?: string) => noter({ fait: 'alerte', alerte }),
    fermer: () => (etat.occupe ? false : onClose()),

    envoyer(ecrire: (presse: Presse) => Promise<unknown>, options: OptionsEnvoi = {}) {
      // Read here and not from the drawn page: a second tap comes before the button is drawn disabled.
      if (etat.occupe) return;
      noter({ fait: 'presse' });
      const { delaiMs = 60_000, texteDelai = 'Délai dépassé — vérifiez votre connexion' } = options;
      const { presse } = etat;
      const pressee = ouverture;
      const finir = (alerte?: string) => noter({ fait: 'fin', presse, alerte });
      const annulerDelai = plateforme.apres(delaiMs, () => finir(texteDelai));
      const fermer = () => {
        if (pressee && pressee === ouverture) onClose();
      };
      void (async () => {
        try {
          await ecrire({ fermer });
          finir();
        } catch (erreur) {
          finir((options.texteEchec ?? messageErreurEcriture)(erreur));
        } finally {
          annulerDelai();
        }
      })();
    },
  };
}
