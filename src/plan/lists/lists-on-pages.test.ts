import { expect, test } from 'vitest';
import { makeGoal, makeList, makePlan, makeTask } from '#kit/plans.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import {
  hiddenIdsInPlace,
  isHiddenInPlace,
  isTaskHiddenInView,
  movePlacementSettings,
  placesAfterToggle,
} from './lists-on-pages.ts';

const notebook = (id: string, fields: Partial<Notebook> = {}): Notebook => ({
  id,
  name: id,
  sections: [],
  order: 0,
  createdAt: '2024-01-01T00:00:00Z',
  ...fields,
});

const planWith = (settings: Partial<PlanSettings>) =>
  makePlan({
    settings,
    goals: [makeGoal('Run')],
    lists: [makeList('A'), makeList('B'), makeList('Apart', { secluded: true })],
    notepads: [notebook('np-1'), notebook('np-apart', { secluded: true })],
  });

test('a task shows where its list is picked, and not where its list or goal is left out', () => {
  const onA = makeTask('a', { listId: 'l-a' });
  const onB = makeTask('b', { listId: 'l-b' });
  const apart = makeTask('c', { listId: 'l-apart' });
  const forGoal = makeTask('d', { listId: 'l-a', goalId: 'g-run' });
  const plan = planWith({
    placeLists: { today: { mode: 'pick', ids: ['l-a', 'l-apart'] }, week: { mode: 'out', ids: ['g-run'] } },
  });
  const shown = (place: string) =>
    [onA, onB, apart, forGoal]
      .filter((task) => !isTaskHiddenInView(plan, task, place))
      .map((task) => task.title);
  expect(shown('today')).toEqual(['a', 'd']);
  expect(shown('week')).toEqual(['a', 'b']);
  expect(shown('tasks')).toEqual(['a', 'b', 'd']);
});

test('the set of hidden ids agrees with the test for a single id', () => {
  const plan = planWith({
    placeLists: { notes: { mode: 'pick', ids: ['l-a'] }, today: { mode: 'out', ids: ['np-1', 'l-b'] } },
    placeNotebooks: { notes: { mode: 'pick', ids: ['np-1'] } },
  });
  const ids = ['l-a', 'l-b', 'l-apart', 'np-1', 'np-apart'];
  for (const place of ['notes', 'today', 'week']) {
    const hidden = ids.filter((id) => isHiddenInPlace(plan, id, place));
    expect([...hiddenIdsInPlace(plan, place)].sort(), place).toEqual(hidden.sort());
  }
  expect(isHiddenInPlace(plan, 'np-1', 'notes')).toBe(false);
});

test('older fields that hide a record in some places are moved into the settings, once', () => {
  const plan = planWith({ placeLists: { week: { mode: 'pick', ids: ['l-b'] } } });
  Object.assign(plan.lists[0] ?? {}, { excludeFromViews: true });
  Object.assign(plan.notepads[0] ?? {}, { hideIn: ['notes'] });
  movePlacementSettings(plan);
  const out = { mode: 'out', ids: ['l-a'] };
  const moved = { week: { mode: 'pick', ids: ['l-b'] }, today: out, tasks: out, notes: out };
  expect(plan.settings.placeLists).toEqual(moved);
  expect(plan.settings.placeNotebooks).toEqual({ notes: { mode: 'out', ids: ['np-1'] } });
  expect(plan.lists[0]).not.toHaveProperty('excludeFromViews');

  const before = structuredClone(plan);
  movePlacementSettings(plan);
  expect(plan).toEqual(before);
});

test('hidden places keep their fixed order, and unknown ones are dropped', () => {
  expect(placesAfterToggle({ hideIn: ['notes', 'old'] }, 'today', false)).toEqual(['today', 'notes']);
  expect(placesAfterToggle({ excludeFromViews: true }, 'today', true)).toEqual(['week', 'tasks', 'notes']);
});
