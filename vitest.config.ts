import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'dev-server/**/*.test.ts', 'scripts/**/*.test.ts', 'tests/soak/*.test.ts'],
    environment: 'node',
    testTimeout: 20_000,
  },
});
