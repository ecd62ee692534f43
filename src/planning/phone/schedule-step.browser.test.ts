import { expect, onTestFinished, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeHabit, makeTask } from '#kit/plans.ts';
import { press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { planViewConfig } from '#plan/planning/planner-choices.ts';
import { renderScheduleStep } from './schedule-step.ts';

const today = '2026-03-04';

test('what is picked is taken off the calendar alone, else all tasks are', () => {
  setClock(`${today}T08:00:00Z`);
  const at = (title: string, scheduledStart: string) =>
    makeTask(title, { scheduledFor: today, scheduledStart });
  const store = makeStore({
    tasks: [at('Call', '10:00'), at('Fetch the kids', '15:00')],
    habits: [makeHabit('Run', { at: '18:00' })],
  });
  const page = document.createElement('main');
  document.body.append(page);
  onTestFinished(() => document.body.replaceChildren());
  const hooks = { go() {}, goRaw() {}, toast() {} };
  showInParts(page, () => renderScheduleStep(store, hooks, today, planViewConfig(store.data, 'today')));
  const timed = () =>
    [...page.querySelectorAll('.day-slots .placeable')].map(({ textContent }) => textContent);

  press('10 AMCall');
  press('Remove from calendar');
  expect([toastText(), timed()]).toEqual([
    'Took 1 task off the calendar',
    ['3 PMFetch the kids', '6 PM↻ Run'],
  ]);
  press('6 PM↻ Run');
  press('Remove from calendar');
  expect([toastText(), timed()]).toEqual(['Took 1 habit off the calendar', ['3 PMFetch the kids']]);
  press('Undo');
  press('Remove from calendar');
  expect(timed()).toEqual(['6 PM↻ Run']);
});
