import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { publicServices } from '#foundation/outside-services.ts';
import { googleAccount } from '#kit/account-at-google.ts';
import { type GoogleReach, googleServiceCases } from '#kit/google-cases.ts';
import { type RunningStandIn, startStandIn } from '../start.ts';
import type { KeptEvent } from './content.ts';

describe('the stand-in', () => {
  let standIn: RunningStandIn;
  let reach: GoogleReach;
  beforeAll(async () => {
    standIn = await startStandIn();
    const { access_token: token } = await googleAccount(standIn, 'ann@example.com').allowOrvane();
    const outside = `${standIn.url}/outside`;
    reach = { calendar: `${outside}/googleCalendar`, tasks: `${outside}/googleTasks`, token };
  });
  afterAll(() => standIn.close());
  // This line runs while the tests are collected, before beforeAll has filled reach, so the cases
  // get a function to call later instead of the value.
  googleServiceCases(() => reach);

  test('a series moves to another calendar with everything that was changed in it', async () => {
    const ben = googleAccount(standIn, 'ben@example.com');
    const family = (await ben.calendars()).find(({ summary }) => summary === 'Family')?.id ?? '';
    const [series, ...changed] = (await ben.events()).filter(({ summary }) => summary === 'Team round');
    await ben.moveEvent(series?.id ?? '', 'primary', family);
    const left = (await ben.events()).filter(({ summary }) => summary === 'Team round');
    expect(left.every(({ status }) => status === 'cancelled')).toBe(true);
    const arrived = (await ben.events(family)).filter(({ summary }) => summary === 'Team round');
    // Without a comparer, sort compares the rows as text, so the id in front decides the order.
    const times = (events: KeptEvent[]) => events.map(({ id, status, start }) => [id, status, start]).sort();
    expect(times(arrived)).toEqual(times(series ? [series, ...changed] : []));
  });
});

// With an access token for a real account, the same cases run against Google itself.
const token = process.env.GOOGLE_TEST_TOKEN ?? '';
describe.skipIf(!token)('Google', () => {
  googleServiceCases(() => ({
    calendar: publicServices.googleCalendar,
    tasks: publicServices.googleTasks,
    token,
  }));
});
