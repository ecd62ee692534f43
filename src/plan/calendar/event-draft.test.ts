import { describe, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { localCalendarId } from './calendar-sources.ts';
import {
  changesOfDraft,
  draftOfEvent,
  draftOfSeed,
  endDayText,
  endingAt,
  lastingUntil,
  onDay,
  startingAt,
  whyNotSaved,
} from './event-draft.ts';
import type { GoogleEvent } from './google-event.ts';

const monday = '2026-01-26';

describe('the end of an event', () => {
  const from = (start: string, end: string) =>
    draftOfSeed({ date: monday, start, end }, localCalendarId, monday).form;
  const ends = ({ endDate, endTime }: { endDate: string; endTime: string }) =>
    `${endDate.slice(8)} ${endTime}`;

  test('moves with its start, also past midnight', () => {
    expect(ends(startingAt(from('09:00', '10:00'), '10:30'))).toBe('26 11:30');
    expect(ends(startingAt(from('09:00', '11:00'), '23:00'))).toBe('27 01:00');
    // 23:59 stands for midnight.
    expect(ends(startingAt(from('22:00', '23:59'), '20:00'))).toBe('26 22:00');
  });

  test('is on the next day unless it is after the start', () => {
    const night = from('21:15', '06:45');
    expect(ends(night)).toBe('27 06:45');
    expect(ends(endingAt(from('08:00', '09:00'), '01:00'))).toBe('27 01:00');
    expect(ends(onDay(night, '2026-01-30'))).toBe('31 06:45');
    expect(ends(endingAt(night, '23:30'))).toBe('26 23:30');
    expect(ends(startingAt(night, '20:15'))).toBe('27 05:45');
    expect(ends(lastingUntil(night, monday))).toBe('27 06:45');
    expect(endDayText(night.startDate, night.endDate, night.endTime)).toBe('Ends the next day');
  });

  test('stays on its day if the event lasts longer than one', () => {
    const trip = lastingUntil(from('14:00', '20:00'), '2026-01-29');
    expect(ends(endingAt(trip, '09:00'))).toBe('29 09:00');
    expect(ends(startingAt(trip, '16:00'))).toBe('29 20:00');
  });
});

test('an event on the last Monday of the month that moves to an earlier one repeats by its number', () => {
  const { form } = draftOfSeed({ date: monday }, localCalendarId, monday);
  const last = { ...form, freq: 'MONTHLY_LAST' as const };
  expect(onDay(last, '2026-02-23').freq).toBe('MONTHLY_LAST');
  expect(onDay(last, '2026-02-02').freq).toBe('MONTHLY_NTH');
});

test('an event every other Monday that moves to a Thursday repeats on Thursdays, but several weekdays stay', () => {
  const { form } = draftOfSeed({ date: monday }, localCalendarId, monday);
  const custom = { ...form, freq: 'CUSTOM' as const, interval: 2 };
  expect(onDay(custom, '2026-01-29').byDay).toEqual(['TH']);
  expect(onDay({ ...custom, byDay: ['MO', 'WE'] }, '2026-01-29').byDay).toEqual(['MO', 'WE']);
});

describe('a series', () => {
  const draft = draftOfSeed({ date: monday, recurrence: ['RRULE:FREQ=WEEKLY'] }, localCalendarId, monday);
  const { form } = draft;

  test('takes its end along when it moves past it, and is not saved when it ends before its first day', () => {
    setClock(`${monday}T09:00:00Z`);
    const ending = { ...form, endsKind: 'on' as const, until: '2026-01-27' };
    expect(whyNotSaved({ ...draft, form: ending })).toBeUndefined();
    expect(onDay(ending, '2026-02-02')).toMatchObject({ until: '2026-02-03' });
    const never = { ...draft, form: { ...ending, freq: 'CUSTOM' as const, byDay: ['TH'] } };
    expect(whyNotSaved(never)).toContain('the series ends on Tuesday Jan 27th, before its first day');
  });

  test('begins on the first of its own weekdays', () => {
    const custom = { ...draft, form: { ...form, freq: 'CUSTOM' as const, byDay: ['TH'] } };
    expect(changesOfDraft(custom, draft).start?.dateTime).toBe('2026-01-29T09:00:00');
  });
});

describe('the calendar is told', () => {
  const stored: GoogleEvent = {
    summary: 'Choir',
    start: { dateTime: '2026-01-26T19:00:00' },
    end: { dateTime: '2026-01-26T20:00:00' },
    recurringEventId: 'choir',
    extendedProperties: { private: { vindlePillar: 'p-music', orvaneTags: 'fun', other: 'kept' } },
  };

  test('only what was changed, without how a series repeats', () => {
    const opened = draftOfEvent(stored, 'work', { recurrence: ['RRULE:FREQ=WEEKLY'] });
    const draft = { ...opened, form: { ...opened.form, title: ' Band ', freq: 'DAILY' as const } };
    expect(changesOfDraft(draft, opened)).toEqual({ summary: 'Band' });
  });

  test('the pillars together with everything else that the event carries', () => {
    const opened = draftOfEvent(stored, 'work', undefined);
    expect(opened.pillarIds).toEqual(['p-music']);
    const privateOf = (pillarIds: string[] | undefined) =>
      changesOfDraft({ ...opened, pillarIds }, opened).extendedProperties?.private;
    const others = { orvaneTags: 'fun', other: 'kept' };
    expect(privateOf([])).toMatchObject({ ...others, orvanePillar: 'none', orvanePillars: '' });
    expect(privateOf(undefined)).toMatchObject({ ...others, orvanePillar: '', orvanePillars: '' });
    expect(privateOf(['p-art', 'p-music'])).toMatchObject({
      orvanePillar: 'p-art',
      orvanePillars: 'p-art,p-music',
    });
  });
});
