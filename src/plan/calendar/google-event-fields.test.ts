import { expect, test } from 'vitest';
import {
  allDayDates,
  attendeeOf,
  encodePillarProp,
  meetLinkOf,
  migratePropKeys,
  pillarFromProp,
  pillarsAndTagsOf,
} from './google-event-fields.ts';

test('no pillar, no choice and a pillar come back from an event as they were', () => {
  expect(pillarFromProp(encodePillarProp(null))).toEqual({ pillarId: null });
  expect(pillarFromProp(encodePillarProp(undefined))).toEqual({});
  expect(pillarFromProp(encodePillarProp('p-1'))).toEqual({ pillarId: 'p-1' });
});

test('properties with older names are read, but never override the current ones', () => {
  expect(pillarsAndTagsOf({ vindlePillars: 'p-1, p-2,', orvaneTags: ' , ' })).toEqual({
    pillarIds: ['p-1', 'p-2'],
  });
  const newer = { vindleBoard: 'old', orvaneBoard: 'new' };
  expect(migratePropKeys(newer)).toBe(newer);
});

test('a person without name and address is left out', () => {
  expect(attendeeOf({ responseStatus: 'accepted' })).toBeNull();
  expect(attendeeOf({ email: 'ada@example.com', self: true, organizer: false })).toEqual({
    name: null,
    email: 'ada@example.com',
    response: undefined,
    self: true,
  });
});

test('a meeting link is an address on the web or nothing', () => {
  const conferenceData = {
    entryPoints: [
      { entryPointType: 'phone', uri: 'tel:1' },
      { entryPointType: 'video', uri: 'https://meet.example/a' },
    ],
  };
  expect(meetLinkOf({ conferenceData })).toBe('https://meet.example/a');
  expect(meetLinkOf({ hangoutLink: 'javascript:alert(1)' })).toBeNull();
  expect(meetLinkOf({})).toBeNull();
});

test('an all-day event lasts up to its end day, and at least one day', () => {
  expect(allDayDates('2024-02-28', '2024-03-01')).toEqual(['2024-02-28', '2024-02-29']);
  expect(allDayDates('2024-02-28', '2024-02-28')).toEqual(['2024-02-28']);
  expect(allDayDates('2024-01-01', '2999-01-01')).toHaveLength(400);
});
