import { type ReactNode, useEffect, useState } from 'react';
import { onTap, tapFeedback } from './gestures';
import { BACK } from './homonyms';
import { Icon } from './icons';
import { signalerRechercheEnTete } from './lists/headerSearch';

export interface PageHeaderProps {
  title: ReactNode;
  subtitle?: ReactNode;
  showBack?: boolean;
  /** Without it, "Retour" goes back one step in the history. */
  onBack?: () => void;
  search?: { value: string; onChange: (text: string) => void; placeholder?: string };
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
  const [open, setOpen] = useState(Boolean(search?.value));
  const searching = open && search !== undefined;
  useEffect(() => {
    signalerRechercheEnTete(searching);
    return () => signalerRechercheEnTete(false);
  }, [searching]);

  let classes = 'header';
  if (showBack) classes += ' header--back';
  if (variant === 'primary') classes += ' header--primary';
  return (
    <header className={classes}>
      {showBack && (
        <button
          type="button"
          className="icon-button tap"
          aria-label={BACK}
          onClick={(e) => {
            tapFeedback(e);
            if (onBack) onBack();
            else history.back();
          }}
        >
          <Icon name="back" size={22} />
        </button>
      )}
      {searching ? (
        <SearchField
          {...search}
          onClear={() => {
            search.onChange('');
            setOpen(false);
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
              onClick={onTap(() => setOpen(true), 8)}
            >
              <Icon name="search" size={22} />
            </button>
          )}
        </>
      )}
      {rightAction}
    </header>
  );
}

function SearchField({
  value,
  onChange,
  placeholder = 'Rechercher…',
  onClear,
}: NonNullable<PageHeaderProps['search']> & { onClear: () => void }) {
  return (
    <>
      <Icon name="search" className="header__lens" />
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
      <button type="button" className="icon-button tap" aria-label="Effacer la recherche" onClick={onClear}>
        <Icon name="close" size={22} />
      </button>
    </>
  );
}
