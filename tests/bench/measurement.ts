export interface Measurement {
  what: string;
  measured: number;
  unit: 'ms' | 'times';
  /** What it may be at most. */
  target: number;
}

export function median(values: number[]): number {
  return [...values].sort((a, b) => a - b)[values.length >> 1]!;
}

/** From a tap or a key until the page has answered. */
export const answerTime = (what: string, times: number[]): Measurement => ({
  what,
  measured: median(times),
  unit: 'ms',
  target: 100,
});

/** Prints one line: the numbers stand below each other. */
export function print({ what, measured, unit, target }: Measurement): void {
  const write = (value: number) => (unit === 'ms' ? `${value.toFixed()} ms` : `× ${value.toFixed(2)}`).padStart(8);
  console.log(`${what.padEnd(70)}${write(measured)}   at most${write(target)}`);
}
