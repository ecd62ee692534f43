import { beforeAll, beforeEach, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { type GoogleAccount, googleAccount } from './account-at-google.ts';
import { standIn } from './stand-in.ts';

/**
 * A person's account at the simulated Google, as seen on Google's side. The files that import it test with this person,
 * who is connected to Google, and whose calendar is empty at the start of each test.
 */
export let ann: GoogleAccount;

beforeAll(() => {
  Object.assign(buildConfig.services, { googleCalendar: `${standIn.url}/outside/googleCalendar` });
  ann = googleAccount(standIn, 'ann@example.com');
});
beforeEach(async () => {
  await ann.clear();
  // Access is given anew each time, because it would run out when a test changes the clock.
  vi.spyOn(googleClient(), 'token').mockImplementation(async () => (await ann.allowOrvane()).access_token);
});
