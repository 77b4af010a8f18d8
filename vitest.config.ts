import { defineConfig } from 'vitest/config';

const SOAK = 'tests/soak/*.test.ts';

// `vitest --mode soak` plays the soak alone, and plays it long.
export default defineConfig(({ mode }) => ({
  test: {
    include:
      mode === 'soak' ? [SOAK] : ['src/**/*.test.{ts,tsx}', 'dev-server/**/*.test.ts', 'scripts/**/*.test.ts', SOAK],
    environment: 'node',
    testTimeout: 20_000,
  },
}));
