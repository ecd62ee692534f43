/*
 * Checks how a session is put together from what the backend, the token and the previous session
 * say, and which build settings count as a backend. `endOf` measures the lifetime from a fixed
 * clock, so its results are plain seconds. The last test changes the shared `buildConfig` and puts
 * its values back at the end.
 */
import { expect, test } from 'vitest';
import { backendSettings } from '#cloud/backend-settings.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { setClock } from '#kit/clock.ts';
import { completeSession, type Session, sessionFromAuth, tokenAssuranceLevel } from './session.ts';

const token = (payload: object) => `x.${Buffer.from(JSON.stringify(payload)).toString('base64url')}.x`;

test('a session lasts as long as the backend says, or an hour if it says nothing', () => {
  // `nowInSeconds` drops the 900 ms, so the session counts from the same whole second as `now`.
  setClock('2026-03-04T10:00:00.900Z');
  const now = Date.parse('2026-03-04T10:00:00Z') / 1000;
  const endOf = (answer: object) => sessionFromAuth(answer).expiresAt - now;
  expect(endOf({ expires_at: now + 500, expires_in: 600 })).toBe(500);
  // 0 isn't later than a minute from now, so `expires_in` decides. Below, an end that is 7200
  // seconds ahead is cut to 600 by `Math.min`, and one that has passed is ignored like the 0 here.
  expect(endOf({ expires_at: 0, expires_in: 60 })).toBe(60);
  // The clock of this device is two hours slow or fast.
  for (const error of [7200, -7200]) expect(endOf({ expires_at: now + error, expires_in: 600 })).toBe(600);
  expect(endOf({ expires_in: 0 })).toBe(3600);
});

test('missing fields of a session are taken from its token, then from the previous session', () => {
  const bare: Session = {
    accessToken: 'unreadable',
    refreshToken: '',
    expiresAt: 1,
    userId: '',
    email: null,
  };
  const previous = { ...bare, refreshToken: 'r', userId: 'ann', email: 'ann@example.com' };
  expect(completeSession(bare)).toBeUndefined();
  expect(completeSession(bare, previous)).toEqual({ ...previous, accessToken: 'unreadable' });
  // What the token says wins over the previous session. The accent shows that the payload is
  // decoded as UTF-8.
  const named = { ...bare, accessToken: token({ sub: 'zoé', email: 'z@example.com' }) };
  expect(completeSession(named, previous)).toMatchObject({ userId: 'zoé', email: 'z@example.com' });
  expect(completeSession({ ...previous, accessToken: '' })).toBeUndefined();
  // The last two tokens have no readable payload. They count as the lowest level instead of
  // throwing.
  const levels = [token({ aal: 'aal2' }), token({}), 'x.%.x', ''].map(tokenAssuranceLevel);
  expect(levels).toEqual(['aal2', 'aal1', 'aal1', 'aal1']);
});

test('there is only a backend if both its address and its key are valid', () => {
  const key = token({}).replace(/^x/, 'eyJhbGciOiJub25lIn0');
  const before = { ...buildConfig };
  const settings = (backendUrl: string, backendKey: string) => {
    Object.assign(buildConfig, { backendUrl, backendKey });
    return backendSettings();
  };
  expect(settings(' https://x.example// ', key)).toEqual({ url: 'https://x.example', anonKey: key });
  expect(settings('http://x.example', 'sb_publishable_a-1')).toBeDefined();
  expect(settings('x.example', key)).toBeUndefined();
  expect(settings('https://x.example', 'secret')).toBeUndefined();
  expect(settings('https://x.example', '')).toBeUndefined();
  Object.assign(buildConfig, before);
});
