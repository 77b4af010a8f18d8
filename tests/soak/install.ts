import { installPlatform, type Platform } from '../../src/link/platform';

/** Handed in by whoever starts the application, before any other of its modules runs. */
declare const testPlatform: Platform;
installPlatform(testPlatform);
