/*
 * Moves a weekly series from 17:00 to 18:00 UTC through `writeSeries` with a stubbed client, and
 * checks which ids and titles reach `saveRaw`.
 */
import { expect, test, vi } from 'vitest';
import type { Calendars } from './event-calendar.ts';
import { writeSeries } from './whole-series.ts';

test('a single event keeps its title when its series moves, also if its id doesn’t begin with that of the series', async () => {
  const on = (hour: number) => ({
    start: { dateTime: `2026-03-05T${hour}:00:00Z`, timeZone: 'UTC' },
    end: { dateTime: `2026-03-05T${hour + 1}:00:00Z`, timeZone: 'UTC' },
  });
  const event = { id: 'choir_R20260305T170000', ...on(17), recurrence: ['RRULE:FREQ=WEEKLY'] };
  const concert = { day: '2026-03-12', changes: { summary: 'Concert' } };
  const saveRaw = vi.fn<Calendars['saveRaw']>(async (_, id) => ({ id: id ?? '' }));
  // As no exceptions are listed after the move, the title has to be written again. Its id is made
  // of `choir`, the part of `occurrenceId` before its last underscore, and the new hour 18; the id
  // of the series would give another beginning.
  const client = { saveRaw, listExceptions: async () => [] } as Partial<Calendars> as Calendars;
  await writeSeries(
    client,
    'work',
    { event, exceptions: [{ ...concert, id: 'choir_20260312T170000Z' }] },
    { event: { ...event, ...on(18) }, exceptions: [concert], dayAfter: (day) => day },
    { occurrenceId: 'choir_20260319T170000Z', toCalendar: 'work', newId: '', notify: false },
  );
  expect(saveRaw.mock.calls.map(([, id, changes]) => [id, changes.summary])).toEqual([
    [event.id, undefined],
    ['choir_20260312T180000Z', 'Concert'],
  ]);
});
