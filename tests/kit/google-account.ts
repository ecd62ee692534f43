import { afterAll, beforeAll, beforeEach, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { type GoogleAccount, googleAccount } from '../../backend/local/google/test-account.ts';
import { type RunningStandIn, startStandIn } from '../../backend/local/start.ts';

// Whoever imports this file tests with a person who is connected to the simulated Google, and who has an empty calendar
// at the start of each test.

/** The stand-in that simulates Google. */
export let standIn: RunningStandIn;
/** The person's account, as seen on Google's side. */
export let ann: GoogleAccount;

const services = { ...buildConfig.services };

beforeAll(async () => {
  standIn = await startStandIn();
  Object.assign(buildConfig.services, { googleCalendar: `${standIn.url}/outside/googleCalendar` });
  ann = googleAccount(standIn, 'ann@example.com');
});
afterAll(async () => {
  Object.assign(buildConfig.services, services);
  await standIn.close();
});
beforeEach(async () => {
  await ann.clear();
  // Access is given anew each time, because it would run out when a test changes the clock.
  vi.spyOn(googleClient(), 'token').mockImplementation(async () => (await ann.allowOrvane()).access_token);
});
