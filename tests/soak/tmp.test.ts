import fc from 'fast-check';
import { expect, test } from 'vitest';
import { anySequence, play } from './events';
import { bundleApplication } from './start';

test('only supplier payments', async () => {
  const start = await bundleApplication();
  const only = anySequence.map((s) => ({
    ...s,
    events: s.events.map((e) => (/^press /.test(e) ? ('press supplier payment' as const) : e)),
  }));
  const property = fc.asyncProperty(only, async (sequence) => {
    const wrong = await play(start, sequence);
    if (wrong.length > 0) throw new Error(wrong.join('\n'));
  });
  const r = await fc.check(property, { numRuns: Number(process.env.N ?? 3000) });
  if (r.failed)
    throw new Error(
      `${(r.errorInstance as Error).message}\n${JSON.stringify(r.counterexample?.[0])}\nruns ${r.numRuns}`,
    );
  expect(r.failed).toBe(false);
}, 3_600_000);
