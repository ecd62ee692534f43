import { afterAll, beforeAll, describe } from 'vitest';
import { publicServices } from '#foundation/outside-services.ts';
import { type RunningStandIn, startStandIn } from '../start.ts';
import { type GoogleReach, googleServiceCases } from './service-cases.ts';
import { googleAccount } from './test-account.ts';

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
  googleServiceCases(() => reach);
});

// An access token of a real account lets the same cases ask Google itself.
const token = process.env.GOOGLE_TEST_TOKEN ?? '';
describe.skipIf(!token)('Google', () => {
  googleServiceCases(() => ({
    calendar: publicServices.googleCalendar,
    tasks: publicServices.googleTasks,
    token,
  }));
});
