import { defineConfig } from '@playwright/test';
import { findBrowser } from './scripts/install.mjs';

/** The roads bring the servers they need as fixtures: each test has its own, on a free port. */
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
