/*
 * Tests the lens editor through its visible controls. The editor keeps no state, so `edit` plays
 * the part of its owner: it stores each changed spec and draws the editor again. The tests then
 * compare the stored lens and the text on the page.
 */
import { expect, onTestFinished, test } from 'vitest';
import { makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { buttonsNamed, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import { type LensSpec, renderLensEditor } from './filter-editor.ts';

/** Opens the editor and redraws it after every change, as settings do. */
function edit(lens: TaskLens, { hideOrder = false, settings = {} as Partial<PlanSettings> } = {}) {
  const store = makeStore({
    settings,
    pillars: [makePillar('Home')],
    lists: [makeList('Inbox'), makeList('Old', { archivedAt: '2024-01-01' })],
    goals: [makeGoal('Sail')],
    tasks: [makeTask('Dig', { pillarId: 'p-home' }), makeTask('Write')],
  });
  const root = document.createElement('div');
  document.body.append(root);
  onTestFinished(() => root.remove());
  const open = { spec: { lens } as LensSpec, text: () => root.textContent ?? '' };
  // Each change replaces the whole editor, so elements found before a press are no longer on the
  // page after it.
  const draw = () =>
    root.replaceChildren(
      renderLensEditor({
        store,
        spec: open.spec,
        hideOrder,
        onChange: (change) => {
          open.spec = change(open.spec);
          draw();
        },
      }),
    );
  draw();
  return open;
}

/**
 * Setting a value from code fires no event, so the change event is sent by hand.
 */
function pick(name: string, value: string): void {
  const found = field(name);
  found.value = value;
  found.dispatchEvent(new Event('change'));
}

test('chips narrow a lens, the sentence describes it, and removing the last chip removes the facet', () => {
  const open = edit({});
  expect(open.text()).toMatch(/^Everything open2 tasks/);
  expect(buttonsNamed('Clear every filter')).toEqual([]);
  press('Home');
  expect(open.spec.lens).toEqual({ pillars: ['p-home'] });
  expect(open.text()).toContain('1 task');
  // Several rows have a button named “not”, so the search is limited to the pillar row.
  const invertPillars = () =>
    press('not', document.querySelector('[role=group][aria-label=Pillar]') ?? undefined);
  invertPillars();
  expect(open.spec.lens.except).toEqual(['pillars']);
  invertPillars();
  press('Done');
  expect(open.text()).toContain('0 tasksNothing matches this right now.');
  press('Done');
  press('Home');
  expect(open.spec.lens).toEqual({});
});

test('chosen boards are stored by their kind, and boards that were deleted are removed at the next change', () => {
  // The archived list has no chip. Its id stays in the lens until the first press, which rebuilds
  // the board facets from the boards that are offered.
  const open = edit({ lists: ['l-old'] });
  press('Sail');
  press('Inbox');
  expect(open.spec.lens).toEqual({ goals: ['g-sail'], lists: ['l-inbox'] });
});

test('a range of days without a start or an end is open there', () => {
  const open = edit({ due: 'today' });
  pick('Date', 'range');
  pick('From', '2025-06-01');
  // Choosing the range stored null at both ends, and picking a start replaced that end alone.
  expect(open.spec.lens.due).toEqual({ from: '2025-06-01', to: null });
  pick('Date', 'any');
  expect(open.spec.lens).toEqual({});
});

test('flags go through three states, and older facets can only be removed', () => {
  const open = edit({ contexts: ['work'] });
  // The name of a flag button is its label followed directly by its current value, so it changes
  // with each press.
  press('Repeatingeither');
  press('Repeatingyes');
  expect(open.spec.lens.repeating).toBe(false);
  press('Repeatingno');
  // The older row is drawn because `work` was chosen. Removing that chip takes the row away as
  // well.
  press('Work');
  expect(open.spec.lens).toEqual({});
  expect(open.text()).not.toContain('Where');
});

test.each([
  ['a chip', 'Impact', 'High', 'High'],
  ['a flag', 'Show', 'Repeatingeither', 'Repeatingyes'],
  ['"not"', 'Status', 'not', 'not'],
])('%s stays under the pointer when the words above need more room', (_, row, before, after) => {
  // Both tasks are open, so each of the three presses leaves no match. The warning then appears
  // above the rows and pushes them down.
  edit({ statuses: ['open'] });
  const box = document.querySelector('.lens-editor')?.parentElement;
  // The box is too low for the editor, so it can scroll to make up for the added height.
  box?.setAttribute('style', 'height: 100px; overflow: auto');
  const find = (name: string) =>
    buttonsNamed(name, document.querySelector(`[role=group][aria-label=${row}]`) ?? undefined)[0];
  const was = find(before)?.getBoundingClientRect().top;
  find(before)?.click();
  expect(box?.textContent).toContain('0 tasks');
  expect(find(after)?.getBoundingClientRect().top).toBeCloseTo(was ?? 0);
});

test('impact is offered only while the plan uses it, and the order only if it isn’t hidden', () => {
  // The word has to appear twice: as the label of the chips and as a choice for sorting.
  expect(edit({}).text()).toMatch(/Impact.*Sort by.*Impact/);
  expect(edit({}, { settings: { impactOn: false } }).text()).not.toContain('Impact');
  expect(edit({}, { hideOrder: true }).text()).not.toContain('Sort by');
});
