// Brings a fresh checkout to life. Plain Node, since nothing else is installed yet.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Installs the packages when there are none, or when the lock file is newer than what is installed. */
export function installPackages() {
  const installed = 'node_modules/.package-lock.json';
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs) return;
  console.log('Installing packages…');
  run('npm', ['ci', '--no-progress']);
}

const BROWSERS = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'chrome'];

/** The path of a Chromium for the browser tests: from the setting, from PATH, or installed where that is possible. */
export function findBrowser() {
  const chosen = process.env.ZUVI_CHROMIUM;
  if (chosen && existsSync(chosen)) return chosen;
  if (!chosen) {
    const found = onPath(BROWSERS);
    if (found) return found;
    if (process.getuid?.() === 0 && onPath(['apt-get'])) {
      console.log('Installing a browser for the tests…');
      spawnSync('apt-get', ['update', '-qq'], { stdio: 'ignore' });
      spawnSync('apt-get', ['install', '-y', '-qq', 'chromium-headless-shell'], { stdio: 'ignore' });
      const installed = onPath(BROWSERS);
      if (installed) return installed;
    }
  }
  console.error('The browser tests need a Chromium: put its path into the setting ZUVI_CHROMIUM.');
  process.exit(1);
}

/** Runs a command in the open; a failure ends everything with its exit code. */
export function run(command, args) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit' });
  if (error) console.error(`${command}: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

function onPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path));
}
