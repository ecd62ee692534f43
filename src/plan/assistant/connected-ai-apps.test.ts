/*
 * Checks the words for an app's access, the search for a connection that has replaced an older
 * one, and the short list of app names.
 */
import { expect, test } from 'vitest';
import type { AiAppAccess } from './ai-app-access.ts';
import {
  type ConnectedAiApp,
  describeAiAppAccess,
  nameAiApps,
  newerConnection,
} from './connected-ai-apps.ts';

// "Only reads" appears when some other area can be added to or changed; otherwise it is plain
// "Reads".
test.each<[AiAppAccess, string]>([
  [
    { scope: 'write' },
    'Adds and changes tasks, habits, notes and goals · Only reads pillars and Orvane events · Never deletes',
  ],
  [{ scope: 'all' }, 'Reads tasks, habits, notes, goals, pillars and Orvane events · Never deletes'],
  [
    { scope: 'custom', kinds: { tasks: 'create', habits: 'none', notes: 'none', goals: 'none' } },
    'Adds tasks · Only reads pillars and Orvane events · Can’t see habits, notes and goals · Never deletes',
  ],
])('what an AI app may do with %j', (access, words) => {
  expect(describeAiAppAccess(access)).toBe(words);
});

/**
 * Days are put after a fixed 0, so they must have one digit. A lastDay of null stays null, which
 * means never used.
 */
const connected = (day: number, lastDay: number | null, name = 'Ada'): ConnectedAiApp =>
  ({
    id: `${name}-${day}`,
    client_name: name,
    redirect_host: 'ada.example',
    created_at: `2026-03-0${day}T10:00:00Z`,
    last_used_at: lastDay && `2026-03-0${lastDay}T10:00:00Z`,
    scope: 'read',
  }) as ConnectedAiApp;

test('a connection counts as replaced only if it was not used after the app was connected again', () => {
  const newer = connected(4, null);
  const olderOf = (app: ConnectedAiApp) => newerConnection(app, [app, newer])?.id;
  // The newer connection is from day 4. A last use on day 4 is the same moment and still counts as
  // replaced, but one on day 5 is later. Without any use, the creation on day 1 is compared
  // instead.
  expect([1, 4, 5, null].map((lastDay) => olderOf(connected(1, lastDay)))).toEqual([
    newer.id,
    newer.id,
    undefined,
    newer.id,
  ]);
  expect(olderOf(connected(1, null, 'Bea'))).toBeUndefined();
  expect(olderOf(newer)).toBeUndefined();
});

test('at most two AI apps are named, and each name comes only once', () => {
  const apps = ['Ada', 'Ada', 'Bea', 'Cleo'].map((name) => connected(1, null, name));
  // The first three apps have only two different names, so "and more" must not follow them.
  expect([[], apps.slice(0, 3), apps].map(nameAiApps)).toEqual([
    'None connected',
    'Ada, Bea',
    'Ada, Bea and more',
  ]);
});
