import { useState } from 'react';

/** What stands in the fields of a form: what was typed, over what they open with. */
export function useEntries<Entries extends object>(opening: Entries, onType?: () => void) {
  /** Another object after each change. */
  const [typed, setTyped] = useState<Partial<Entries>>({});
  const entries: Entries = { ...opening, ...typed };
  const change = (changes: Partial<Entries>) => {
    onType?.();
    setTyped((before) => ({ ...before, ...changes }));
  };
  /** For a field of the kit. */
  const field = <Name extends keyof Entries>(name: Name) => ({
    value: entries[name],
    onChange: (value: Entries[Name]) => change({ [name]: value } as unknown as Partial<Entries>),
  });
  return { entries, typed, change, field };
}
