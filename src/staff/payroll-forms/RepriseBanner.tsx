import { texteEtapesFaites } from '../../journal/recordSteps';
import { SmallButton } from '../../kit/Button';
import { Note } from '../../kit/Note';
import type { EtatReprise } from './useRepriseSaisie';

interface RepriseBannerProps {
  reprise: Pick<EtatReprise, 'faites' | 'total'>;
  /** Names the entry. */
  titre: string;
  onOublier: () => void;
  disabled: boolean;
}

/** Above the fields of a sheet whose main button finishes an earlier entry. */
export const RepriseBanner = ({ reprise: { faites, total }, titre, onOublier, disabled }: RepriseBannerProps) => (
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
    <SmallButton disabled={disabled} onClick={onOublier}>
      Ce n’est pas la suite : nouvelle saisie
    </SmallButton>
  </Note>
);
