import { useCallback, useEffect, useState } from 'react';
import { loadSplitRuleSince, splitRuleSinceCache } from './splitRuleSetting';

export interface SplitRule {
  /** Null when slips follow the old rule, as they do while the setting is unreadable; undefined until it is read. */
  since: number | null | undefined;
  /** Why the setting could not be read. */
  failure?: string;
  retry: () => void;
}

/** The instant from which slips follow the corrected split rule. */
export function useSplitRule(): SplitRule {
  const [since, setSince] = useState(() => splitRuleSinceCache()?.value);
  const [failure, setFailure] = useState<string>();
  const load = useCallback(async () => {
    const answer = await loadSplitRuleSince();
    setSince(answer.ok ? answer.value : null);
    setFailure(answer.ok ? undefined : answer.error);
  }, []);
  useEffect(() => void load(), [load]);
  return { since, failure, retry: load };
}
