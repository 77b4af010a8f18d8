import { SmallButton } from '../kit/Button';
import { Icon } from '../kit/icons';
import { Note } from '../kit/Note';
import { Code, Num } from '../kit/Num';
import type { OuvertureLigne } from './counts/comptageApi';
import type { CountEntryState } from './counts/countEntry';
import { alreadyCounted, avertissementsPaniers, messageComptageHorsLigne, transferWarnings } from './counts/countTexts';

interface OpeningStateProps {
  enLigne: boolean;
  state: CountEntryState['openingState'];
  onRetry: () => unknown;
}

/** Whether the keeper may count now. */
export function OpeningState({ enLigne, state, onRetry }: OpeningStateProps) {
  if (!enLigne) return <Note tone="warning" role="alert" text={messageComptageHorsLigne()} />;
  if (state === 'erreur') {
    return (
      <SmallButton icon="retry" onClick={onRetry}>
        Réessayer d’ouvrir la ligne
      </SmallButton>
    );
  }
  return (
    <p className={state === 'ok' ? 'count-editor__state is-success' : 'count-editor__state'} role="status">
      {state === 'ok' ? (
        '● Ligne ouverte : comptez maintenant'
      ) : (
        <>
          <Icon name="waiting" size={16} />
          <span>Ouverture de la ligne…</span>
        </>
      )}
    </p>
  );
}

/** What was known of the article when its line was opened. */
export function OpeningFacts({ opening }: { opening?: OuvertureLigne }) {
  const earlier = alreadyCounted(opening?.ligne);
  const { stock } = opening ?? {};
  return (
    <>
      {earlier && <p className="count-editor__line">{earlier}</p>}
      {typeof stock === 'number' && (
        <p className="count-editor__line">
          Stock ZUVI à l’ouverture : <Num>{stock}</Num>
        </p>
      )}
    </>
  );
}

/** What must not be counted although it is there, or the other way round. */
export function OpeningWarnings({ opening }: { opening?: OuvertureLigne }) {
  const sentences = [...avertissementsPaniers(opening?.paniers), ...transferWarnings(opening?.transferts)];
  const others = opening?.autresFiches ?? [];
  if (sentences.length === 0 && others.length === 0) return null;
  return (
    <Note
      tone="info"
      className="count-editor__warnings"
      text={
        <>
          {sentences.map((sentence) => (
            <p key={sentence}>{sentence}</p>
          ))}
          {others.length > 0 && (
            <p>
              Cet article est aussi compté sur la fiche <Code>{others.join(', ')}</Code> : le bureau jugera.
            </p>
          )}
        </>
      }
    />
  );
}
