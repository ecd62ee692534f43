import { afterAll, beforeAll, expect, test } from 'vitest';
import { googleAccount } from '#kit/account-at-google.ts';
import { googleScopes } from '#plan/calendar/google-access.ts';
import { type RunningStandIn, startStandIn } from '../start.ts';
import { googleFaults } from './refusals.ts';

let standIn: RunningStandIn;
beforeAll(async () => {
  standIn = await startStandIn();
});
afterAll(() => standIn.close());

const scope = googleScopes.join(' ');

async function post(path: string, sent: object): Promise<{ status: number; body: Record<string, string> }> {
  const response = await fetch(`${standIn.url}/api/google/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(sent),
  });
  return { status: response.status, body: await response.json() };
}

/** Answers Google's question, and returns what the page that asked is told. */
async function answer(address: string, form: Record<string, string>, ticked = googleScopes) {
  // One scope field is sent for each ticked permission, as checkboxes of the same name would do.
  const fields = [...Object.entries(form), ...ticked.map((each) => ['scope', each])];
  const response = await fetch(address, { method: 'POST', body: new URLSearchParams(fields) });
  // The page's script is not run; its message is cut out of the source. Where there is none, as
  // after a refusal, message is undefined.
  const told = /postMessage\((.*), location\.origin\)/.exec(await response.text())?.[1];
  return { status: response.status, message: told && JSON.parse(told) };
}

/**
 * Only the status matters: 200 for a working token, 401 for one that no longer counts, 403 for a
 * missing permission or a quota fault.
 */
const listCalendars = async (token: string | undefined): Promise<number> => {
  const address = `${standIn.url}/outside/googleCalendar/users/me/calendarList`;
  return (await fetch(address, { headers: { authorization: `Bearer ${token}` } })).status;
};

test('a link gives access until the person takes it back, and each question is answered once', async () => {
  const { body } = await post('start', { scope });
  const url = body.url ?? '';
  // The server puts the address in lower case, so this is the account that ann acts on below.
  const allow = { answer: 'allow', address: 'Ann@example.com' };
  const { message } = await answer(url, allow);
  expect(message).toMatchObject({ type: 'orvane-google', link: expect.any(String), scope });
  expect((await answer(url, allow)).status).toBe(400);
  expect(await listCalendars(message.access_token)).toBe(200);

  const ann = googleAccount(standIn, 'ann@example.com');
  await ann.expireAccess();
  expect(await listCalendars(message.access_token)).toBe(401);
  const renewed = await post('token', { link: message.link });
  expect(renewed).toMatchObject({ status: 200, body: { scope } });
  expect(await listCalendars(renewed.body.access_token)).toBe(200);
  // An access token is not a link, so it can't be used to renew access.
  expect((await post('token', { link: renewed.body.access_token ?? '' })).status).toBe(410);

  await post('revoke', { link: message.link });
  // Taking back the link also ends the access token that was renewed with it.
  expect(await listCalendars(renewed.body.access_token)).toBe(401);
  expect((await post('token', { link: message.link })).status).toBe(410);
});

test('people may decline, or leave permissions out', async () => {
  const declined = await answer((await post('start', { scope })).body.url ?? '', { answer: 'refuse' });
  expect(declined.message).toEqual({ type: 'orvane-google', error: expect.any(String) });

  const [events = ''] = googleScopes;
  const form = { answer: 'allow', address: 'ben@example.com' };
  const partly = await answer((await post('start', { scope })).body.url ?? '', form, [events]);
  expect(partly.message).toMatchObject({ scope: events });
  // The token itself is valid, but the first scope alone doesn't cover the list of calendars,
  // hence 403 and not 401.
  expect(await listCalendars(partly.message.access_token)).toBe(403);
});

test('faults have the form of Google’s own answers', async () => {
  const { access_token } = await googleAccount(standIn, 'cy@example.com').allowOrvane();
  // With times: 1 the first request uses the fault up, so the second one succeeds with the same
  // token.
  standIn.faults.add({ ...googleFaults.quota, at: 'googleCalendar', times: 1 });
  expect(await listCalendars(access_token)).toBe(403);
  expect(await listCalendars(access_token)).toBe(200);
});
