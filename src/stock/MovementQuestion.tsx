import { useState } from 'react';
import { Chip } from '../kit/Chip';
import { Name, Num } from '../kit/Num';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import type { MovementAnswer } from './counts/comptageApi';
import type { MovementQuestion as Question } from './counts/countEntry';
import { decrireMouvement, textesQuestionMouvement, titreMouvementPendant } from './counts/countTexts';

interface MovementQuestionProps {
  /** Of the article. */
  name: string;
  quantity: number;
  question: Question;
  busy: boolean;
  /** Why the last answer was not recorded: the editor that says so lies under the question. */
  alert?: string;
  onAnswer: (answer: MovementAnswer) => unknown;
  onRecount: () => void;
}

const SHOWN_MOVEMENTS = 5;

/** Stock moved while the article was counted. Nobody but the keeper knows which came first: he cannot pass the question by. */
export function MovementQuestion(props: MovementQuestionProps) {
  const { name, quantity, question, busy, alert, onAnswer, onRecount } = props;
  const { movements, stockBefore, stockNow } = question;
  const [given, setGiven] = useState<MovementAnswer>();
  const { avant, apres } = textesQuestionMouvement(movements);
  const answer = (value: MovementAnswer) => () => {
    setGiven(value);
    onAnswer(value);
  };
  return (
    <BottomSheet onClose={() => false} title={titreMouvementPendant(movements)} initialHeightPct={70} alerte={alert}>
      <div>
        <p>Un mouvement a eu lieu sur cet article pendant que vous comptiez.</p>
        <ul className="count-moves">
          {movements.slice(0, SHOWN_MOVEMENTS).map((move, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two of them may be alike, and none moves
            <li key={index}>{decrireMouvement(move)}</li>
          ))}
        </ul>
        {typeof stockBefore === 'number' && typeof stockNow === 'number' && (
          <p className="count-moves__stock is-soft">
            <span>
              Stock ZUVI à l’ouverture : <Num>{stockBefore}</Num>
            </span>
            {' · '}
            <span>
              maintenant : <Num>{stockNow}</Num>
            </span>
          </p>
        )}
      </div>
      <div className="subject">
        <p className="subject__name">
          <Name>{name}</Name>
        </p>
        <p>
          Votre quantité : <Num className="count-moves__quantity">{quantity}</Num>. Quand l’avez-vous comptée ?
        </p>
      </div>
      <div>
        <ActionSheetItem
          icon="retry"
          ton="success"
          label={
            <>
              <span>Je recompte</span> <Chip tone="success">LE PLUS SÛR</Chip>
            </>
          }
          sub="Rien n’est enregistré. La ligne se rouvre."
          disabled={busy}
          onClick={onRecount}
        />
        <ActionSheetItem
          icon={busy && given === 'compte_avant' ? 'waiting' : 'previous'}
          label="Avant ce mouvement"
          sub={avant}
          disabled={busy}
          onClick={answer('compte_avant')}
        />
        <ActionSheetItem
          icon={busy && given === 'compte_apres' ? 'waiting' : 'next'}
          label="Après ce mouvement"
          sub={apres}
          disabled={busy}
          onClick={answer('compte_apres')}
        />
      </div>
      <p className="is-soft">Rien n’est écrit tant que vous n’avez pas répondu.</p>
    </BottomSheet>
  );
}
