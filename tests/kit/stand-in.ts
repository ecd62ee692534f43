import { afterAll, afterEach, beforeAll } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { type RunningStandIn, startStandIn } from '../../backend/local/start.ts';

/** The stand-in for everything outside the application. It runs for the tests of each file that imports this one. */
export let standIn: RunningStandIn;

beforeAll(async () => {
  standIn = await startStandIn();
  Object.assign(buildConfig, { backendUrl: standIn.url, backendKey: standIn.key });
});
afterEach(() => standIn.faults.clear());
afterAll(() => standIn.close());
