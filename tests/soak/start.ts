import type { Platform } from '../../src/link/platform';
import { bundle } from './bundle';

export type Application = typeof import('./writeApplication');
export type StartApplication = (platform: Platform) => Application;

export const bundleApplication = (): Promise<StartApplication> => bundle<Application>('writeApplication.ts');
