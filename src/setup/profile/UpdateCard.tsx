import { useEffect, useReducer } from 'react';
import { Button } from '../../kit/Button';
import { vibrate } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { checkForUpdate, IDLE_UPDATE, installUpdate, nextState, presentUpdate, watchUpdate } from './appUpdate';

export function UpdateCard({ version }: { version: string | undefined }) {
  const [state, dispatch] = useReducer(nextState, IDLE_UPDATE);
  useEffect(() => watchUpdate(dispatch), []);
  const { offer, phase } = state;
  const { icon, tone, title, detail, button, label, busy } = presentUpdate(state, version);
  return (
    <section className="card card--pad stack">
      <div className="profile__row" role="status">
        <span className={`tile tile--${tone}`}>
          <Icon name={icon} />
        </span>
        <div className="action__text">
          <h2 className="card__title">{title}</h2>
          <p className="action__sub">{detail}</p>
        </div>
      </div>
      {button === 'install' && offer ? (
        <Button
          look="accent"
          icon="download"
          onClick={() => {
            vibrate(20);
            installUpdate(offer, dispatch);
          }}
        >
          {label}
        </Button>
      ) : (
        <Button
          icon="refresh"
          busy={phase === 'checking'}
          disabled={busy}
          onClick={() => {
            vibrate(15);
            checkForUpdate(dispatch);
          }}
        >
          {label}
        </Button>
      )}
      {phase === 'downloading' && <p className="action__sub">Suivez la progression dans les notifications Android.</p>}
    </section>
  );
}
