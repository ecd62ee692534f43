import { expect, test } from 'vitest';
import {
  calendarErrorText,
  googleErrorText,
  missingGoogleScopes,
  ScopeError,
  tasksErrorText,
} from './google-access.ts';

test('an incomplete grant names the permissions that the person still has to tick', () => {
  const missing = missingGoogleScopes('openid https://www.googleapis.com/auth/tasks');
  expect(new ScopeError(missing).message).toContain(
    '“View and edit events on your calendars”, “See the list of calendars you have”.',
  );
  expect(missingGoogleScopes(null)).toEqual([]);
});

test.each([
  [500, '{"error":{"message":"Backend"}}', 'Google returned 500 — Backend.'],
  [500, 'no JSON', 'Google returned 500.'],
  [403, '{"error":{"message":"Rate limit"}}', 'Rate limit'],
  [403, '', expect.stringContaining('Tasks API')],
])('a refusal with status %i and the body %j is put into words', async (status, body, words) => {
  expect(await tasksErrorText(new Response(body, { status }))).toEqual(words);
});

test('a refusal of the calendar names the calendar', async () => {
  expect(await calendarErrorText(new Response('', { status: 403 }))).toContain('Calendar API');
});

test('a browser’s own error about a broken answer is not shown to the person', async () => {
  const unreadable = await new Response('<p>Sign in to this network</p>').json().catch(googleErrorText);
  expect(unreadable).toBe('Google would not answer.');
  expect(googleErrorText(new TypeError('Failed to fetch'))).toContain('Check your connection');
});
