import { beforeEach, expect, test } from 'vitest';
import { effect } from '#foundation/ui/parts.ts';
import { makeGoal, makePillar } from '#kit/plans.ts';
import { button, buttonsNamed, choose, field, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderCheckInSettings } from './check-in-times.ts';
import { renderFollowUpControl } from './follow-up-control.ts';
import { renderRoutines } from './routines.ts';

/** Shows the settings and keeps them up to date. */
function open(store: PlanStore, draw: (store: PlanStore) => HTMLElement[]): void {
  const place = document.createElement('main');
  document.body.replaceChildren(place);
  effect(place, () => place.replaceChildren(...draw(store)));
}

const shown = () => document.querySelector('main')?.textContent ?? '';

beforeEach(() => document.body.replaceChildren());

test('the Assistant asks about a goal at the chosen times, with the chosen question, until it is stopped', () => {
  const learn = makeGoal('Learn Dutch');
  const store = makeStore({ goals: [learn] });
  open(store, () => [renderFollowUpControl(store, 'goal', learn.id)]);

  press('+ Schedule a coach follow-up');
  expect(button('Middayno time set for this — turn it on in Global Settings')).toHaveProperty(
    'disabled',
    true,
  );
  expect(shown()).toContain('Morning · 07:30');
  press('On its ownits own message, at its own time');
  expect(shown()).toContain('Assistant asks on its own at 18:00');
  expect(shown()).toContain('Check-ins are off');
  store.setCheckInPrefs({ enabled: true });

  press('Say what to ask');
  for (const day of ['Saturday', 'Sunday']) press(day);
  write('What should Assistant raise?', ' How was the lesson? ').blur();
  press('Save');
  expect(shown()).toContain('at 18:00 · weekdays');
  expect(shown()).not.toContain('Check-ins are off');
  expect(shown()).toContain('“How was the lesson?”');

  press('Edit');
  for (const day of ['Saturday', 'Sunday']) press(day);
  press('Save');
  expect(store.data.checkIns[0]).not.toHaveProperty('days');

  press('Stop');
  expect(store.data.checkIns).toEqual([]);
  press('Undo');
  expect(shown()).toContain('How was the lesson?');
});

test('changed times of the messages are saved together', () => {
  const store = makeStore();
  store.addCheckIn('goal', 'g-run', 'evening');
  open(store, renderCheckInSettings);
  choose('Let Assistant start conversations', 'Yes');
  expect(shown()).toContain('1 attached');
  expect(button('Save')).toHaveProperty('disabled', true);
  write('Midday time', '12:15');
  write('Evening time', '');
  expect(store.checkInPrefs.midday).toBeNull();
  press('Save');
  expect(store.checkInPrefs).toMatchObject({ morning: '07:30', midday: '12:15', evening: null });
  expect(button('Save')).toHaveProperty('disabled', true);
});

test("a routine keeps at least one day, can't include private items, and can be restored after deletion", () => {
  const store = makeStore({
    pillars: [makePillar('Health'), makePillar('Love')],
    settings: { coach: { privateRefs: [{ kind: 'pillar', id: 'p-love' }] } },
  });
  open(store, renderRoutines);
  const routine = () => store.data.settings.coach?.routines?.[0];
  press('+ Add a check-in');
  expect(shown()).toContain('Weekdays');

  for (const day of ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday']) press(day);
  expect(routine()?.days).toEqual([5]);
  for (const day of ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Saturday']) press(day);
  expect(routine()?.days).toEqual([]);
  press('Weekly');
  for (const day of ['Tuesday', 'Tuesday']) press(day);
  expect(shown()).toContain('Every Tue');

  const offered = [...field<HTMLSelectElement>('Link').options].map(({ text }) => text);
  expect(offered).toContain('Health');
  expect(offered).not.toContain('Love');

  write('Time', '').blur();
  expect(routine()?.at).toBe('08:30');
  write('Check-in name', 'Morning pages').blur();
  press('Delete check-in');
  expect(toastText()).toBe('Deleted the check-in');
  expect(buttonsNamed('Delete check-in')).toEqual([]);
  press('Undo');
  expect(routine()?.name).toBe('Morning pages');
});
