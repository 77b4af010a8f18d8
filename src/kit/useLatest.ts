import { type RefObject, useLayoutEffect, useRef } from 'react';

/** The latest value given, for timers and listeners that outlive the render that set them up. */
export function useLatest<T>(value: T): RefObject<T> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
