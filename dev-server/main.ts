import { loadEnv } from 'vite';
import { CONTROL_CODE_ROUNDS, CONTROL_CODE_SALT } from '../src/link/buildSettings';
import { shownRole } from '../src/setup/profile/identity';
import { SIGN_INS } from './areas/company';
import { GALLERY } from './client';
import { startPracticeBusiness } from './server';
import { PRACTICE_SECRET } from './settings';
import { controlCode } from './tls';

const port = Number(process.env.ZUVI_PRACTICE_PORT || 4180);
const size = process.env.ZUVI_PRACTICE_SIZE === 'large' ? 'large' : 'small';
const { url, business, branch } = await startPracticeBusiness({ port, client: 'vite', size }).catch((error) => {
  if (error.code === 'EADDRINUSE') console.error(`Port ${port} is taken: choose another with ZUVI_PRACTICE_PORT.`);
  else console.error(error);
  process.exit(1);
});

const env = loadEnv('practice', process.cwd());
const code = controlCode(
  business.fingerprints[0],
  env.VITE_CONTROL_CODE_SALT || CONTROL_CODE_SALT,
  Number(env.VITE_CONTROL_CODE_ROUNDS || CONTROL_CODE_ROUNDS),
);
const signIns = SIGN_INS.map(([username, , role]) => `${username.padEnd(11)}${shownRole(role.trim()).label}`);

console.log(`
  ZUVI Mobile          ${url}        (Ctrl+C ends it)

  Server code          ${business.room}   (another business: ${branch.room})
  PIN                  ${PRACTICE_SECRET}
  Sign in as           ${signIns.join(`\n${' '.repeat(23)}`)}
  Password             ${PRACTICE_SECRET}
  Or over the Wi-Fi    ${business.levers.addresses[0]}, control code ${code}

  Cut the link, lose an answer, read the log    ${url}/practice
  All components on one page                    ${url}${GALLERY}

  The business lives in memory: after a restart it is as new, and phones pair again
`);
