import fc from 'fast-check';

// SOAK_RUNS: how many sequences are played. The other two are printed with a failure.
const { SOAK_RUNS, SOAK_SEED, SOAK_PATH } = process.env;
const isSoak = import.meta.env.MODE === 'soak';

interface SoakOptions {
  /** What `npm run soak` needs to play this test alone. */
  only: string;
  /** How many sequences are played: by `npm run soak`, and by `npm test`. */
  runs?: [soak: number, test: number];
}

/** Plays generated sequences until one goes wrong, and tells how to play that one again. `play` gives all that was wrong. */
export async function soak<Sequence>(
  sequences: fc.Arbitrary<Sequence>,
  play: (sequence: Sequence) => Promise<string[]>,
  { only, runs: [long, short] = [10_000, 100] }: SoakOptions,
): Promise<void> {
  const property = fc.asyncProperty(sequences, async (sequence) => {
    const wrong = await play(sequence);
    if (wrong.length > 0) throw new Error(wrong.join('\n'));
  });
  const { failed, seed, counterexamplePath, counterexample, errorInstance } = await fc.check(property, {
    numRuns: Number(SOAK_RUNS ?? (isSoak ? long : short)),
    ...(SOAK_SEED && { seed: Number(SOAK_SEED), path: SOAK_PATH }),
  });
  if (!failed) return;
  throw new Error(
    `${(errorInstance as Error).message}
To remember: ${JSON.stringify(counterexample?.[0])}
To run it again: SOAK_SEED=${seed} SOAK_PATH=${counterexamplePath} npm run soak ${only}`,
  );
}

/** Up to 25 of these events: now and then a press, which most faults need. */
export const eventsWithPresses = <Name extends string>(presses: readonly Name[], all: readonly Name[]) =>
  fc.array(
    fc.oneof({ weight: 1, arbitrary: fc.constantFrom(...presses) }, { weight: 3, arbitrary: fc.constantFrom(...all) }),
    { minLength: 1, maxLength: 25, size: 'max' },
  );
