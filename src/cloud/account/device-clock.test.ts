/*
 * Checks how the times in a sign-in answer become a statement about this device's clock. Each test
 * starts with a fixed clock and an emptied storage; `signIn` then stores a session, which
 * `clockOff` and `isClockRight` read back.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { clockOff, isClockRight } from './device-clock.ts';
import { nowInSeconds, sessionFromAuth, sessionKey } from './session.ts';

beforeEach(() => {
  emptyDeviceStorage();
  setClock('2026-03-04T10:00:00Z');
});

const signIn = (fields: object) => localStorage.setItem(sessionKey, JSON.stringify(sessionFromAuth(fields)));

test.each([
  [-299, undefined],
  [-600, '10 minutes ahead'],
  [3600, 'an hour behind'],
  [-3 * 86_400, '3 days ahead'],
  // The answer took a moment.
  [365 * 86_400 - 2, 'a year behind'],
])('when the account is %i seconds later, the clock is %s', (later, off) => {
  // The token begins `later` seconds from now, so `clockAhead` is `-later`. For -299 that is 4.98
  // minutes, rounded to 5, which is still tolerated.
  signIn({ expires_at: nowInSeconds() + later + 3600, expires_in: 3600 });
  expect([clockOff(), isClockRight()]).toEqual([off, off === undefined]);
});

test('whether the clock is right is known for as long as the session lasts that has told, and doesn’t matter without one', () => {
  expect(isClockRight()).toBe(true);
  signIn({ expires_at: nowInSeconds() + 3600, expires_in: 3600 });
  expect(isClockRight()).toBe(true);
  // A year later the stored `clockAhead` is still 0, but the session has expired, so it no longer
  // vouches for the clock.
  setClock('2027-03-04T10:00:00Z');
  expect([clockOff(), isClockRight()]).toEqual([undefined, false]);
  signIn({});
  expect([clockOff(), isClockRight()]).toEqual([undefined, false]);
});
