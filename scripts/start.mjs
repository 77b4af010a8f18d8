// `npm start`: the client and a practice business to try it with, on a machine that has only Node and npm.
import { installPackages } from './install.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
await import('../dev-server/main.ts');
