import { expect, onTestFinished, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeTask } from '#kit/plans.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { planViewConfig } from '#plan/planning/planner-prefs.ts';
import { resetPlanningSteps } from '#planning/planner-state.ts';
import { renderTasksStep } from './tasks-step.ts';

test('after the last task of a tab, the next press at the same place reaches none of another tab', () => {
  setClock('2026-03-04T08:00:00Z');
  resetPlanningSteps(true);
  const store = makeStore({
    tasks: [
      makeTask('Call', { scheduledFor: '2026-03-04' }),
      makeTask('Late', { scheduledFor: '2026-03-01' }),
    ],
  });
  const page = document.createElement('main');
  document.body.append(page);
  onTestFinished(() => document.body.replaceChildren());
  const planned = { day: '2026-03-05', config: planViewConfig(store.data, 'today') };
  showInParts(page, () => renderTasksStep(store, { go() {}, goRaw() {}, toast() {} }, planned));
  const tabs = () => [...page.querySelectorAll('[role="tab"]')].map(({ textContent }) => textContent);
  const panel = () => page.querySelector('[role="tabpanel"]')?.textContent;

  expect(tabs()).toEqual(['Left over 1', 'Overdue 1', 'Clean up 1']);
  press('+ Tomorrow');
  expect([tabs()[0], panel()]).toEqual(['Left over', 'Nothing left here']);
  press('Overdue 1');
  expect(tabs()).toEqual(['Overdue 1', 'Clean up 1']);
});
