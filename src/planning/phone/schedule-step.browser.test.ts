import { expect, onTestFinished, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeHabit, makeTask } from '#kit/plans.ts';
import { button, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { planViewConfig } from '#plan/planning/planner-prefs.ts';
import { renderScheduleStep } from './schedule-step.ts';

const today = '2026-03-04';

const at = (title: string, scheduledStart: string) =>
  makeTask(title, { scheduledFor: today, scheduledStart });

/** Opens the step, and returns a function that reads the shown times. */
function openStep(clock: string, records: Parameters<typeof makeStore>[0]): () => (string | null)[] {
  setClock(`${today}T${clock}:00Z`);
  const store = makeStore(records);
  const page = document.createElement('main');
  document.body.append(page);
  onTestFinished(() => document.body.replaceChildren());
  const hooks = { go() {}, goRaw() {}, toast() {} };
  showInParts(page, () => renderScheduleStep(store, hooks, today, planViewConfig(store.data, 'today')));
  return () => [...page.querySelectorAll('.day-slots .placeable')].map(({ textContent }) => textContent);
}

test('items whose planned time has passed come first, in their order', () => {
  const habits = [makeHabit('Run', { at: '07:00' })];
  const timed = openStep('12:00', { tasks: [at('Call', '12:00'), at('Pack', '09:30')], habits });
  expect(timed()).toEqual(['7 AM↻ Run', '9:30 AMPack', '12 PMCall']);
});

test('what is going on is named first, and its half hours are marked until it ends', () => {
  const event = (title: string, start: string, end: string) =>
    makeEvent(title, today, { sourceId: localCalendarId, start, end });
  const events = [
    event('Lunch', '12:00', '13:00'),
    event('Training', '13:00', '15:00'),
    event('Call', '15:30', '16:00'),
  ];
  openStep('14:10', { events });
  const slots = [...document.querySelectorAll('.slot')].slice(0, 5);
  expect(slots.map((slot) => [slot.textContent, slot.classList.contains('in-block')])).toEqual([
    ['2 PMTraining', true],
    ['', true],
    ['3 PM', false],
    ['Call', true],
    ['4 PM', false],
  ]);
});

test('in the last hour of the day, there are still times for what is left', () => {
  const timed = openStep('23:10', {
    tasks: [at('Lock up', '23:45'), makeTask('Pack', { scheduledFor: today })],
  });
  expect(timed()).toEqual(['11:45 PMLock up']);
  press('Pack');
  press('At 11:30 PM');
  expect(timed()).toEqual(['11:30 PMPack', '11:45 PMLock up']);
});

test('all tasks are taken off the calendar at once, and habits keep their time', () => {
  const timed = openStep('08:00', {
    tasks: [at('Call', '10:00'), at('Fetch the kids', '15:00')],
    habits: [makeHabit('Run', { at: '18:00' })],
  });
  press('10 AMCall');
  press('Remove from calendar');
  expect([toastText(), timed()]).toEqual(['Took 2 tasks off the calendar', ['6 PM↻ Run']]);
});

test('the row of waiting items stays where it is scrolled to', async () => {
  const titles = ['Call', 'Write to Dana', 'Pack', 'Water the plants', 'Iron the shirts'];
  openStep('08:00', { tasks: titles.map((title) => makeTask(title, { scheduledFor: today })) });
  const row = () => document.querySelector('.schedule-waiting') as HTMLElement;
  document.body.style.width = '250px';
  onTestFinished(() => document.body.removeAttribute('style'));
  // The row is put in its place once it is drawn.
  await new Promise((resolve) => setTimeout(resolve));
  const isScrolled = new Promise((resolve) => row().addEventListener('scroll', resolve));
  row().scrollLeft = 90;
  await isScrolled;
  press('Pack');
  await expect.poll(() => [button('Pack')?.ariaPressed, row().scrollLeft]).toEqual(['true', 90]);
});
