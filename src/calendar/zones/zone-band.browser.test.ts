import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { renderTimeGrid } from '#calendar/grid/time-grid.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { closeWindows } from '#foundation/ui/windows.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { holdPointer } from '#kit/pointer.ts';
import { buttonsNamed, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { zonesForDay } from '#plan/calendar/zones.ts';
import type { PlanStore } from '#store/plan-store.ts';

const [monday, nextMonday] = ['2026-03-02', '2026-03-09'];
const hourHeight = 46;

beforeEach(async () => {
  // Wait until the click at the end of the last drag is over.
  await new Promise((resolve) => setTimeout(resolve));
  setClock(`${monday}T08:00:00Z`);
  onTestFinished(() => {
    closeWindows();
    document.body.replaceChildren();
  });
});

/** Shows a Monday on the grid, with a zone for work from nine to twelve. */
function openDay(): PlanStore {
  const work = makeList('Work');
  const tasks = [makeTask('Report', { listId: work.id }), makeTask('Elsewhere')];
  const store = makeStore({ lists: [work], tasks });
  const hours = { start: '09:00', end: '12:00' };
  const windows = [{ id: 'w', day: 1, ...hours }];
  store.addTimeBlock({ name: 'Office', date: monday, boardIds: [work.id], windows, ...hours });
  showInParts(document.body, () => renderTimeGrid(store, monday));
  return store;
}

const startsOn = (store: PlanStore, ...days: string[]) =>
  days.map((day) => zonesForDay(store.data, day)[0]?.start);

/** The name of the zone on each day on which it is visible. For screen readers, its hours are included. */
const offices = () =>
  [...document.querySelectorAll<HTMLElement>('button')].filter(({ textContent }) => textContent === 'Office');
const office = () => offices()[0] as HTMLElement;

function dragName(pixels: number): void {
  const name = office();
  holdPointer(name, 'mouse', [
    [5, 5],
    [5, 5 + pixels],
  ]).lift();
  name.click();
}

test('a zone can be dragged by its name, once or every week, and returns if that is cancelled', async () => {
  const store = openDay();
  const top = () => office().getBoundingClientRect().top;
  const before = top();
  dragName(hourHeight);
  press('Cancel');
  expect([top(), startsOn(store, monday)]).toEqual([before, ['09:00']]);

  dragName(hourHeight);
  press('Just this week');
  expect(startsOn(store, monday, nextMonday)).toEqual(['10:00', '09:00']);
  expect([top(), toastText()]).toEqual([before + hourHeight, 'Moved Office to 10 AM']);
  press('Undo');
  dragName(-hourHeight / 2);
  press('Every week');
  expect(startsOn(store, monday, nextMonday)).toEqual(['08:30', '08:30']);
  // Even if it follows immediately, the next press counts as a new one.
  dragName(2);
  expect(buttonsNamed('Skip this day')).toHaveLength(1);
});

test('the name can also be pressed in hours in which nothing is scheduled', () => {
  const store = openDay();
  const hours = { start: '09:00', end: '10:00' };
  const windows = [{ id: 'w', day: 1, ...hours }];
  store.addTimeBlock({ name: 'Do not schedule', dns: true, date: monday, windows, ...hours });
  drawNow();
  const { left, top } = office().getBoundingClientRect();
  expect(document.querySelector('.is-dns')).not.toBeNull();
  expect(document.elementFromPoint(left + 8, top + 5)).toBe(office());
});

test('pressing the name offers to fill the zone with tasks, to skip it and to edit it', () => {
  const store = openDay();
  dragName(2);
  const card = () => document.querySelector('[role="dialog"]');
  expect(card()?.textContent).toContain('Mon 9 AM – 12 PM');
  expect(card()?.textContent).toContain('Waiting for this time · 1Report');
  press('Fill with tasks');
  expect([card(), toastText()]).toEqual([null, 'Placed 1 task in Office']);
  expect(store.data.tasks.map(({ scheduledStart }) => scheduledStart)).toEqual(['09:00', null]);
  // The name moves out of the way of the new task.
  const task = document.querySelector('.tg-task')?.getBoundingClientRect();
  expect(office().getBoundingClientRect().top).toBeGreaterThanOrEqual(task?.bottom ?? Infinity);

  office().click();
  expect(buttonsNamed('Fill with tasks')).toEqual([]);
  press('Skip this day');
  expect([offices(), startsOn(store, monday, nextMonday)]).toEqual([[], [undefined, '09:00']]);
  press('Undo');
  expect(offices()).toHaveLength(1);
});
