// `npm test`: everything that must hold before a change lands, on a machine that has only Node and npm.
import { findBrowser, installPackages, run } from './install.mjs';

installPackages();
// Now, so that a machine without one says so before the long steps.
findBrowser();

const steps = [
  ['types', 'npm', ['run', '-s', 'types']],
  ['lint', 'npm', ['run', '-s', 'lint']],
  ['unused code', 'npx', ['knip']],
  ['unit tests', 'npm', ['run', '-s', 'unit']],
  ['build', 'npm', ['run', '-s', 'build']],
  ['syntax floor of the build', 'npm', ['run', '-s', 'floor']],
  ['browser tests', 'npm', ['run', '-s', 'roads']],
];

for (const [name, command, args] of steps) {
  const start = Date.now();
  console.log(`\n▸ ${name}`);
  run(command, args);
  console.log(`  ${name}: ${((Date.now() - start) / 1000).toFixed(1)} s`);
}
