import type { ReactNode } from 'react';
import { texteEtapesFaites } from '../../journal/recordSteps';
import { Note } from '../../kit/Note';
import type { EtatReprise } from './useRepriseSaisie';

interface RepriseBannerProps {
  reprise: Pick<EtatReprise, 'faites' | 'total'>;
  /** Names the entry. */
  titre: string;
  /** What can be done about it here. */
  children: ReactNode;
}

/** An earlier entry waits to be finished: it may be recorded in part only. */
export const RepriseBanner = ({ reprise: { faites, total }, titre, children }: RepriseBannerProps) => (
  <Note
    tone="warning"
    title={`Saisie à reprendre : ${titre}`}
    text={
      <>
        <span>
          {faites > 0
            ? `${texteEtapesFaites(faites, total)}.`
            : 'La réponse du serveur s’est perdue : cette saisie a peut-être été enregistrée.'}
        </span>{' '}
        <span>Les valeurs du premier envoi sont gardées ; rien ne sera enregistré deux fois.</span>
      </>
    }
  >
    {children}
  </Note>
);
