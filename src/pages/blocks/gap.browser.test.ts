import { expect, test } from 'vitest';
import { followedDiv } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makePillar, makeTask } from '#kit/plans.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderGapBox } from './gap.ts';

test('a finding offers buttons that solve it in place', () => {
  setClock('2026-03-04T10:00:00Z');
  const store = makeStore({
    pillars: [
      makePillar('Health', { stance: 'improving', satisfaction: 2, targetHoursPerWeek: 5 }),
      makePillar('Work', { stance: 'maintaining', satisfaction: 4 }),
    ],
    goals: [makeGoal('Sail', { pillarId: 'p-work' })],
    tasks: [makeTask('Swim', { pillarId: 'p-health', estimateMin: 20 })],
  });
  const page = followedDiv('', () => [renderGapBox({ store, host: undefined }) ?? new Text()]);
  document.body.replaceChildren(page);
  expect(page.textContent).toContain('Health claimed 5h this week and has none of it.');
  press('Put "Swim" on today');
  expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2026-03-04', shortlisted: true });
  press('Let the goal go');
  expect(store.data.goals).toEqual([]);
  drawNow();
  expect(page.textContent).not.toMatch(/Swim|Sail/);
});
