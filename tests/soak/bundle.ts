import { fileURLToPath } from 'node:url';
import { Script } from 'node:vm';
import { build, type Rollup } from 'vite';
import type { Platform } from '../../src/link/platform';

/**
 * Bundles an application of this folder once. Each call of the result starts it with fresh modules in a fraction of a
 * millisecond, where importing them anew takes several.
 */
export async function bundle<Application extends object>(file: string): Promise<(platform: Platform) => Application> {
  const output = (await build({
    configFile: false,
    logLevel: 'error',
    oxc: { jsx: { runtime: 'automatic', development: false } },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      minify: false,
      target: 'node20',
      lib: {
        entry: fileURLToPath(new URL(file, import.meta.url)),
        formats: ['cjs'],
        fileName: 'application',
      },
    },
  })) as Rollup.RollupOutput[];
  const { code } = output[0]!.output[0];
  const run = new Script(`(function (exports, testPlatform, setImmediate) {${code}\n})`, {
    filename: 'application.js',
  });
  const evaluate = run.runInThisContext() as (
    exports: object,
    platform: Platform,
    setImmediate: typeof queueMicrotask,
  ) => void;
  return (platform) => {
    const application = {};
    evaluate(application, platform, queueMicrotask);
    return application as Application;
  };
}
