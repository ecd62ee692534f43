import { expect, test } from 'vitest';
import { makeList, makePlan } from '#kit/plans.ts';
import { calendarFeedsSummary, feedScopes, icsHostOf, icsProviderName } from './subscribed-calendars.ts';

test.each([
  ['webcal://Outlook.office365.com/owa/calendar.ics', 'Outlook'],
  ['https://calendar.live.com/x.ics', 'Outlook'],
  ['webcals://p01-calendars.icloud.com/x', 'iCloud'],
  ['https://calendar.google.com/x', 'Google (link)'],
  ['https://www.club.example/x?from=google', 'club.example'],
  ['https://:x.y', 'Subscribed calendar'],
])('the calendar at %s is called %s', (address, name) => expect(icsProviderName(address)).toBe(name));

test('where a calendar comes from is told by its host, else by the beginning of its address', () => {
  expect(icsHostOf('webcal://club.example/a/b.ics')).toBe('club.example');
  expect(icsHostOf(`https://:${'x'.repeat(60)}.y`)).toHaveLength(40);
});

test('a link can be turned off although its list is archived or gone', () => {
  const lists = [
    makeList('Home'),
    makeList('Old', { archivedAt: '2024-01-01' }),
    makeList('Older', { archivedAt: '2024-01-01' }),
  ];
  const plan = makePlan({ lists, settings: { calendarFeeds: { 'l-old': 'a', 'l-gone': 'b' } } });
  expect(feedScopes(plan).map(({ label }) => label)).toEqual(['All tasks', 'Home', 'Old', 'A deleted list']);
  expect(calendarFeedsSummary(plan)).toBe('2 links on');
  expect(calendarFeedsSummary(makePlan())).toBe('None');
});
