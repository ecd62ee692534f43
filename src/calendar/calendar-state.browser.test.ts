import { afterEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { firstCalendarDay, resetCalendarCursor, showOnCalendar } from './calendar-state.ts';

afterEach(resetCalendarCursor);

test.each([
  ['week', '2026-03-11', '2026-03-09'],
  ['month', '2026-04-15', '2026-04-01'],
  ['4day', '2026-03-11', '2026-03-11'],
  // Monday and Tuesday of this week are over.
  ['week', '2026-03-06', '2026-03-04'],
  ['week', undefined, undefined],
] as const)('something that repeats begins in the shown %s of %s on %s', (view, cursor, first) => {
  setClock('2026-03-04T10:00:00Z');
  showOnCalendar({ view, cursor });
  expect(firstCalendarDay()).toBe(first);
});
