import { memo, type ReactNode, useCallback, useEffect, useId, useMemo, useRef, useState } from 'react';
import { platform, type Stop } from '../../link/platform';
import type { Tone } from '../colors';
import { SearchField } from '../fields/SearchField';
import { onTap } from '../gestures';
import { Icon, type IconName } from '../icons';
import { LongList } from '../lists/LongList';
import { searchIn } from '../lists/search';
import { Name } from '../Num';
import { useLatest } from '../useLatest';
import { BottomSheet } from './BottomSheet';

export interface PickerOption {
  value: string;
  /** Both texts are data, such as names, and stay as they are. */
  label: string;
  sublabel?: string;
  /** Texts of the interface instead, to be translated. */
  translate?: 'label' | 'sublabel' | 'both';
  icon?: IconName;
  ton?: Tone;
  disabled?: boolean;
}

export interface PickerSheetProps {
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

const OPTIONS_WITHOUT_SEARCH = 5;
/** So that the choice is seen before the sheet goes. */
const CLOSE_AFTER_MS = 120;

export function PickerSheet({
  onClose,
  title,
  options,
  value,
  onChange,
  searchable = false,
  allowEmpty = false,
  emptyLabel = '— Aucun —',
}: PickerSheetProps) {
  const [search, setSearch] = useState('');
  const shown = useMemo(() => searchIn(options, search, ({ label, sublabel }) => [label, sublabel]), [options, search]);

  const stopClosing = useRef<Stop>(undefined);
  useEffect(() => () => stopClosing.current?.(), []);
  const close = useLatest(onClose);
  const onChosen = useLatest((chosen: string) => {
    onChange(chosen);
    stopClosing.current?.();
    stopClosing.current = platform.after(CLOSE_AFTER_MS, () => close.current());
  });
  const choose = useCallback((chosen: string) => onChosen.current(chosen), [onChosen]);

  const withSearch = searchable || options.length > OPTIONS_WITHOUT_SEARCH;
  return (
    <BottomSheet
      onClose={onClose}
      title={title}
      initialHeightPct={Math.min(85, 25 + 8 * options.length)}
      header={withSearch && <SearchField value={search} onChange={setSearch} autoFocus />}
    >
      <div role="listbox" aria-label={title}>
        {allowEmpty && (
          <OptionRow value="" label={emptyLabel} translate="label" chosen={value === ''} onChoose={choose} />
        )}
        <LongList items={shown} heightPx={57}>
          {(option) => <OptionRow key={option.value} {...option} chosen={option.value === value} onChoose={choose} />}
        </LongList>
      </div>
      {shown.length === 0 && <p className="picker__none">Aucun résultat</p>}
    </BottomSheet>
  );
}

interface OptionRowProps extends PickerOption {
  chosen: boolean;
  onChoose: (value: string) => void;
}

/** A row of a `listbox`. Drawn once each: a typed letter only adds and removes rows. */
export const OptionRow = memo(function OptionRow({
  value,
  label,
  sublabel,
  translate,
  icon,
  ton,
  disabled,
  chosen,
  onChoose,
}: OptionRowProps) {
  const isData = (text: 'label' | 'sublabel') => (translate === text || translate === 'both' ? undefined : '');
  return (
    <button
      type="button"
      role="option"
      aria-selected={chosen}
      className={chosen ? 'action picker__row tap is-selected' : 'action picker__row tap'}
      disabled={disabled}
      onClick={onTap(() => onChoose(value), 8)}
    >
      {icon && (
        <span className={ton ? `tile tile--${ton}` : 'tile'}>
          <Icon name={icon} />
        </span>
      )}
      <span className="action__text">
        <bdi className="action__label" data-zuvi-brut={isData('label')}>
          {label}
        </bdi>
        {sublabel && (
          <bdi className="action__sub" data-zuvi-brut={isData('sublabel')}>
            {sublabel}
          </bdi>
        )}
      </span>
      {chosen && <Icon name="tick" className="is-brand" />}
    </button>
  );
});

export interface PickerFieldProps {
  label: ReactNode;
  /** Marks the label with a red "*". The page tests the value. */
  required?: boolean;
  /** A plain text is data, such as a name. A text of the interface comes as an element: <>En attente</>. */
  displayValue?: ReactNode;
  placeholder?: string;
  onClick: () => void;
  disabled?: boolean;
  error?: boolean;
  leadingIcon?: IconName;
}

/** The form field that opens the page's `PickerSheet`. */
export function PickerField({
  label,
  required = false,
  displayValue,
  placeholder = '— Sélectionner —',
  onClick,
  disabled = false,
  error = false,
  leadingIcon,
}: PickerFieldProps) {
  const labelId = useId();
  const valueId = useId();
  let classes = 'field__box tap';
  if (error) classes += ' is-error';
  if (disabled) classes += ' is-disabled';
  return (
    <div className="field">
      <span className="field__label" id={labelId}>
        {label}
        {required && (
          <span className="is-brand" aria-hidden="true">
            *
          </span>
        )}
      </span>
      <button
        type="button"
        className={classes}
        disabled={disabled}
        aria-haspopup="dialog"
        aria-labelledby={`${labelId} ${valueId}`}
        onClick={onTap(onClick, 6)}
      >
        {leadingIcon && <Icon name={leadingIcon} />}
        <span id={valueId} className={displayValue ? 'field__value clamp-2' : 'field__value is-empty'}>
          {typeof displayValue === 'string' && displayValue ? <Name>{displayValue}</Name> : displayValue || placeholder}
        </span>
        <Icon name="unfold" />
      </button>
    </div>
  );
}
