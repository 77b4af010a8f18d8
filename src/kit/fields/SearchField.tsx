import { type RefObject, useRef } from 'react';
import { ripple } from '../gestures';
import { Icon } from '../icons';
import { useFocusOnOpen } from '../sheets/BottomSheet';

export interface SearchFieldProps {
  value: string;
  onChange: (text: string) => void;
  /** What can be searched for: "Nom ou téléphone…". */
  placeholder?: string;
  /** Read out in place of the placeholder. */
  ariaLabel?: string;
  /** Once the sheet has come to rest. */
  autoFocus?: boolean;
  /** For a sheet that puts its user back into the field. */
  ref?: RefObject<HTMLInputElement | null>;
}

/** The search of a sheet. A page has the one of its `PageHeader`. */
export function SearchField({
  value,
  onChange,
  placeholder = 'Rechercher…',
  ariaLabel = placeholder,
  autoFocus = false,
  ref,
}: SearchFieldProps) {
  const own = useRef<HTMLInputElement>(null);
  const field = ref ?? own;
  useFocusOnOpen(field, autoFocus);
  return (
    <span className="field__box">
      <Icon name="search" />
      <input
        ref={field}
        className="field__input"
        type="text"
        enterKeyHint="search"
        placeholder={placeholder}
        aria-label={ariaLabel}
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
            ripple(e);
            onChange('');
            field.current?.focus();
          }}
        >
          <Icon name="close" />
        </button>
      )}
    </span>
  );
}
