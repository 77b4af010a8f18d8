import { memo, type ReactNode, useCallback, useEffect, useId, useMemo, useRef, useState } from 'react';
import { BottomSheet, useFocusOuverture } from './BottomSheet';
import type { Ton } from './couleurs';
import { onduler, toucher } from './gestes';
import { Icone, type RoleIcone } from './icones';
import { ListeLongue } from './ListeLongue';
import { correspondRecherche, normaliserRecherche } from './recherche';
import { useDernier } from './useDernier';

export interface PickerOption {
  value: string;
  label: string;
  sublabel?: string;
  icon?: RoleIcone;
  ton?: Ton;
  disabled?: boolean;
}

export interface PickerSheetProps {
  open: boolean;
  onClose: () => void;
  title: string;
  options: PickerOption[];
  /** The empty text for none. */
  value: string;
  onChange: (value: string) => void;
  /** A longer list has a search field in any case. */
  searchable?: boolean;
  /** First row of a choice that may stay empty. */
  allowEmpty?: boolean;
  emptyLabel?: string;
}

const OPTIONS_SANS_RECHERCHE = 5;
/** So that the choice is seen before the sheet goes. */
const FERMETURE_MS = 120;

export function PickerSheet({ open, ...choix }: PickerSheetProps) {
  // Search, focus and delayed close belong to one opening, and end with it. Another title is another choice.
  return open ? <Choix key={choix.title} {...choix} /> : null;
}

function Choix({
  onClose,
  title,
  options,
  value,
  onChange,
  searchable = false,
  allowEmpty = false,
  emptyLabel = '— Aucun —',
}: Omit<PickerSheetProps, 'open'>) {
  const [recherche, setRecherche] = useState('');
  const affichees = useMemo(() => {
    const requete = normaliserRecherche(recherche.trim());
    if (!requete) return options;
    return options.filter(
      ({ label, sublabel }) => correspondRecherche(label, requete) || correspondRecherche(sublabel, requete),
    );
  }, [options, recherche]);

  const fermeture = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(fermeture.current), []);
  const fermer = useDernier(onClose);
  const dernierChoix = useDernier((choisie: string) => {
    onChange(choisie);
    clearTimeout(fermeture.current);
    fermeture.current = setTimeout(() => fermer.current(), FERMETURE_MS);
  });
  const choisir = useCallback((choisie: string) => dernierChoix.current(choisie), [dernierChoix]);

  const avecRecherche = searchable || options.length > OPTIONS_SANS_RECHERCHE;
  return (
    <BottomSheet
      open
      onClose={onClose}
      title={title}
      initialHeightPct={Math.min(85, 25 + 8 * options.length)}
      enTete={avecRecherche && <ChampRecherche value={recherche} onChange={setRecherche} />}
    >
      <div role="listbox" aria-label={title}>
        {allowEmpty && <LigneChoix value="" label={emptyLabel} choisie={value === ''} onChoix={choisir} />}
        <ListeLongue elements={affichees} hauteurPx={57}>
          {(option) => <LigneChoix key={option.value} {...option} choisie={option.value === value} onChoix={choisir} />}
        </ListeLongue>
      </div>
      {affichees.length === 0 && <p className="picker__none">Aucun résultat</p>}
    </BottomSheet>
  );
}

function ChampRecherche({ value, onChange }: { value: string; onChange: (texte: string) => void }) {
  const champ = useRef<HTMLInputElement>(null);
  useFocusOuverture(champ);
  return (
    <span className="field__box">
      <Icone role="rechercher" />
      <input
        ref={champ}
        className="field__input"
        type="text"
        enterKeyHint="search"
        placeholder="Rechercher…"
        aria-label="Rechercher…"
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="none"
        spellCheck={false}
        value={value}
        onChange={(e) => onChange(e.target.value)}
      />
      {value && (
        <button
          type="button"
          className="field__clear tap"
          aria-label="Effacer la recherche"
          onClick={(e) => {
            onduler(e);
            onChange('');
          }}
        >
          <Icone role="fermer" />
        </button>
      )}
    </span>
  );
}

interface LigneChoixProps extends PickerOption {
  choisie: boolean;
  onChoix: (value: string) => void;
}

/** Drawn once each: a typed letter only adds and removes rows. */
const LigneChoix = memo(function LigneChoix({
  value,
  label,
  sublabel,
  icon,
  ton,
  disabled,
  choisie,
  onChoix,
}: LigneChoixProps) {
  return (
    <button
      type="button"
      role="option"
      aria-selected={choisie}
      className={choisie ? 'action picker__row tap is-selected' : 'action picker__row tap'}
      disabled={disabled}
      onClick={(e) => {
        toucher(e, 8);
        onChoix(value);
      }}
    >
      {icon && (
        <span className={ton ? `tile tile--${ton}` : 'tile'}>
          <Icone role={icon} />
        </span>
      )}
      <span className="action__text">
        <bdi className="action__label">{label}</bdi>
        {sublabel && <bdi className="action__sub">{sublabel}</bdi>}
      </span>
      {choisie && <Icone role="valider" className="is-brand" />}
    </button>
  );
});

export interface PickerFieldProps {
  label: ReactNode;
  displayValue?: ReactNode;
  placeholder?: string;
  onClick: () => void;
  disabled?: boolean;
  error?: boolean;
  leadingIcon?: RoleIcone;
}

/** The form field that opens the page's `PickerSheet`. */
export function PickerField({
  label,
  displayValue,
  placeholder = '— Sélectionner —',
  onClick,
  disabled = false,
  error = false,
  leadingIcon,
}: PickerFieldProps) {
  const idLabel = useId();
  const idValeur = useId();
  let classes = 'field__box tap';
  if (error) classes += ' is-error';
  if (disabled) classes += ' is-disabled';
  return (
    <div className="field">
      <span className="field__label" id={idLabel}>
        {label}
      </span>
      <button
        type="button"
        className={classes}
        disabled={disabled}
        aria-haspopup="dialog"
        aria-labelledby={`${idLabel} ${idValeur}`}
        onClick={(e) => {
          toucher(e, 6);
          onClick();
        }}
      >
        {leadingIcon && <Icone role={leadingIcon} />}
        <span id={idValeur} className={displayValue ? 'field__value clamp-2' : 'field__value is-empty'}>
          {displayValue || placeholder}
        </span>
        <Icone role="deplier" />
      </button>
    </div>
  );
}
