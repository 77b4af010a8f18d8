import { type ReactNode, useEffect, useState } from 'react';
import { toucher } from './gestes';
import { Icone } from './icones';
import { signalerRechercheEnTete } from './rechercheEnTete';

export interface PageHeaderProps {
  title: ReactNode;
  subtitle?: ReactNode;
  showBack?: boolean;
  /** Without it, "Retour" goes back one step in the history. */
  onBack?: () => void;
  search?: { value: string; onChange: (texte: string) => void; placeholder?: string };
  /** At most one or two `icon-button`. */
  rightAction?: ReactNode;
  variant?: 'default' | 'primary';
}

export function PageHeader({
  title,
  subtitle,
  showBack = false,
  onBack,
  search,
  rightAction,
  variant = 'default',
}: PageHeaderProps) {
  const [ouverte, setOuverte] = useState(Boolean(search?.value));
  const enRecherche = ouverte && search !== undefined;
  useEffect(() => {
    signalerRechercheEnTete(enRecherche);
    return () => signalerRechercheEnTete(false);
  }, [enRecherche]);

  let classes = 'header';
  if (showBack) classes += ' header--back';
  if (variant === 'primary') classes += ' header--primary';
  return (
    <header className={classes}>
      {showBack && (
        <button
          type="button"
          className="icon-button tap"
          aria-label="Retour"
          onClick={(e) => {
            toucher(e);
            if (onBack) onBack();
            else history.back();
          }}
        >
          <Icone role="retour" taille={22} />
        </button>
      )}
      {enRecherche ? (
        <ChampRecherche
          {...search}
          onEffacer={() => {
            search.onChange('');
            setOuverte(false);
          }}
        />
      ) : (
        <>
          <div className="header__text">
            <h1 className="header__title cut">{title}</h1>
            {subtitle && <p className="header__sub cut">{subtitle}</p>}
          </div>
          {search && (
            <button
              type="button"
              className="icon-button tap"
              aria-label="Rechercher"
              onClick={(e) => {
                toucher(e, 8);
                setOuverte(true);
              }}
            >
              <Icone role="rechercher" taille={22} />
            </button>
          )}
        </>
      )}
      {rightAction}
    </header>
  );
}

function ChampRecherche({
  value,
  onChange,
  placeholder = 'Rechercher…',
  onEffacer,
}: NonNullable<PageHeaderProps['search']> & { onEffacer: () => void }) {
  return (
    <>
      <Icone role="rechercher" className="header__loupe" />
      <input
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for this field
        autoFocus
        className="header__search"
        type="text"
        enterKeyHint="search"
        value={value}
        placeholder={placeholder}
        aria-label={placeholder}
        autoComplete="off"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        onChange={(e) => onChange(e.target.value)}
      />
      <button type="button" className="icon-button tap" aria-label="Effacer la recherche" onClick={onEffacer}>
        <Icone role="fermer" taille={22} />
      </button>
    </>
  );
}
