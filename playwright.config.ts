import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { defineConfig } from '@playwright/test';

/** The browser named by the setting ZUVI_CHROMIUM, else the first on PATH, else Playwright's own. */
function findBrowser(): string | undefined {
  if (process.env.ZUVI_CHROMIUM) return process.env.ZUVI_CHROMIUM;
  const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'];
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable);
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The roads bring the servers they need as fixtures: each file has its own, on a free port. */
export default defineConfig({
  testDir: 'tests/roads',
  forbidOnly: Boolean(process.env.CI),
  // A busy machine may hold a finger or a frame back: what passes only the second time is reported as flaky.
  retries: process.env.CI ? 1 : 0,
  outputDir: 'test-results',
  reporter: 'list',
  use: {
    viewport: { width: 360, height: 760 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'fr-FR',
    contextOptions: { reducedMotion: 'reduce' },
    launchOptions: {
      executablePath: findBrowser(),
      // The browser refuses to run as root inside its sandbox.
      args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    },
  },
});
