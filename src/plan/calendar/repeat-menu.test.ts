import { expect, test } from 'vitest';
import { defaultRepeatForm, parseRepeatForm } from './repeat-lines.ts';
import { repeatMenu } from './repeat-menu.ts';

test('the repeat menu names the day of the event, and contains the current choice even if it is not offered', () => {
  const menu = (startDate: string, line?: string) => {
    const repeat = line ? parseRepeatForm([`RRULE:${line}`], startDate) : defaultRepeatForm(startDate);
    return repeatMenu({ ...repeat, startDate, allDay: false }).map(([, label]) => label);
  };
  const always = (weekday: string, nth: string, date: string, ...more: string[]) => [
    'Does not repeat',
    'Daily',
    `Weekly on ${weekday}`,
    `Monthly on the ${nth} ${weekday}`,
    ...more,
    `Annually on ${date}`,
    'Every weekday (Monday to Friday)',
  ];
  expect(menu('2026-01-13')).toEqual([...always('Tuesday', 'second', 'Jan 13th'), 'Custom…']);
  expect(menu('2026-01-26', 'FREQ=MONTHLY')).toEqual([
    ...always('Monday', 'fourth', 'Jan 26th', 'Monthly on the last Monday', 'Monthly on day 26'),
    'Custom…',
  ]);
  expect(menu('2026-01-13', 'FREQ=DAILY;BYMONTH=1').at(-2)).toBe('Daily');
});
