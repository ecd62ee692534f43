import { expect, onTestFinished, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { changeSeries } from './series-changes.ts';

test('a series that the plan’s own calendar can’t keep is refused, without advice to move one event that isn’t offered there', () => {
  onTestFinished(() => setClockPrefs());
  setClockPrefs('Europe/Berlin');
  const at = (clock: string) => ({ dateTime: `2027-03-01T${clock}:00+08:00`, timeZone: 'Asia/Singapore' });
  const times = { start: at('06:00'), end: at('07:00') };
  const event = { ...times, recurrence: ['RRULE:FREQ=MONTHLY;BYDAY=1MO'] };
  const occurrence = { ...times, originalStartTime: times.start };
  const move = () =>
    changeSeries({ event, exceptions: [] }, { occurrence, scope: 'all', changes: {}, goesTo: 'own' });
  expect(move).toThrow(/^The other events of this series can’t go along there\.$/);
});
