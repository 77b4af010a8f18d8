/*
 * The settings of a build, read from the environment (see README). The practice business reads the same file
 * outside the bundler, where `import.meta.env` does not exist.
 */
const env: Record<string, string | undefined> = import.meta.env ?? {};

/** Base address of the Internet relay. "/" means: the address that served the page (practice business). */
export const RELAY_URL = env.VITE_RELAY_URL || 'wss://relay.zuvi.invalid';

/** Salt and rounds of the control code: the same as the server computer's, or the two codes differ. */
export const CONTROL_CODE_SALT = env.VITE_CONTROL_CODE_SALT || 'zuvi-controle-1';
export const CONTROL_CODE_ROUNDS = Number(env.VITE_CONTROL_CODE_ROUNDS || 120_000);
