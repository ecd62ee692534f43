/*
 * Checks the lanes and spans of three overlapping events on four consecutive days.
 */
import { expect, test } from 'vitest';
import { makeEvent } from '#kit/plans.ts';
import { allDayLanes } from './all-day-lanes.ts';

test('an event of several days stays in its lane, and others use the free lanes', () => {
  const day = (date: string, ...titles: string[]) =>
    titles.map((title) => ({ ...makeEvent(title, date), id: `${title}::${date}` }));
  const lanes = allDayLanes([
    day('2026-03-02', 'Fair'),
    day('2026-03-03', 'Fair', 'Trip'),
    day('2026-03-04', 'Trip', 'Visit'),
    day('2026-03-05', 'Trip'),
  ]);
  // On March 4, Fair has ended, so Visit gets lane 0 while Trip stays in lane 1. A day later, lane
  // 0 is an undefined gap.
  expect(lanes.map((pieces) => pieces.map((piece) => piece && `${piece.event.title} ${piece.span}`))).toEqual(
    [['Fair 2'], ['Fair 0', 'Trip 3'], ['Visit 1', 'Trip 0'], [undefined, 'Trip 0']],
  );
});
