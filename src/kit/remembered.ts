/** The same function, which works each object out once. Objects are never changed here: what changed is a new one. */
export function remembered<K extends object, V extends {}>(compute: (key: K) => V): (key: K) => V {
  const known = new WeakMap<K, V>();
  return (key) => {
    const result = known.get(key);
    if (result !== undefined) return result;
    const value = compute(key);
    known.set(key, value);
    return value;
  };
}

/** The same function, which keeps its last result for as long as it is given the same values. */
export function keepingLast<Given extends unknown[], Result>(
  compute: (...given: Given) => Result,
): (...given: Given) => Result {
  let last: { given: Given; result: Result } | undefined;
  return (...given) => {
    if (!last || given.some((value, i) => value !== last?.given[i])) last = { given, result: compute(...given) };
    return last.result;
  };
}
