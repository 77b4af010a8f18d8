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
