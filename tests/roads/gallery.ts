import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base } from '@playwright/test';
import { build, preview } from 'vite';

/** A test that gets the address of the kit's gallery page, built as the application is. */
export const test = base.extend<object, { gallery: string }>({
  gallery: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures from this pattern
    async ({}, use) => {
      const outDir = await mkdtemp(join(tmpdir(), 'gallery-'));
      const options = { configFile: 'vite.config.ts', logLevel: 'error' } as const;
      await build({ ...options, build: { outDir, rollupOptions: { input: 'src/kit/gallery.html' } } });
      const server = await preview({ ...options, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
      await use(new URL('kit/gallery.html', server.resolvedUrls?.local[0]).href);
      await server.close();
      await rm(outDir, { recursive: true });
    },
    { scope: 'worker' },
  ],
});
