import { useSyncExternalStore } from 'react';
import { currentLanguage, LANGUES, onLanguageChange, setLanguage } from '../../link/language';

export function LanguageCard() {
  const current = useSyncExternalStore(onLanguageChange, currentLanguage);
  return (
    <section className="card card--pad">
      <div className="card__head">
        <h2 className="card__title card__title--bar">Langue de l'application</h2>
      </div>
      <div className="profile__languages" role="radiogroup" aria-label="Langue de l'application">
        {LANGUES.map(({ code, nom, rtl }) => (
          // biome-ignore lint/a11y/useSemanticElements: each name has its own language and direction
          <button
            key={code}
            type="button"
            role="radio"
            aria-checked={code === current}
            className={code === current ? 'choice is-selected' : 'choice'}
            data-zuvi-brut=""
            data-langue={code}
            lang={code}
            dir={rtl ? 'rtl' : 'ltr'}
            onClick={() => void setLanguage(code)}
          >
            {nom}
          </button>
        ))}
      </div>
    </section>
  );
}
