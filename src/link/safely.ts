/** For what may fail without stopping what follows: a storage that is full, a native bridge, somebody's listener. */
export function safely<T>(action: () => T): T | undefined {
  try {
    return action();
  } catch {
    return undefined;
  }
}
