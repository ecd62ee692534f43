import { expect, onTestFinished, test } from 'vitest';
import { makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { buttonsNamed, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import { type LensSpec, renderLensEditor } from './lens-editor.ts';

/** Opens the editor and draws it anew after every change, as settings do. */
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
  const draw = () =>
    root.replaceChildren(
      renderLensEditor({
        store,
        spec: open.spec,
        hideOrder,
        onChange: (spec) => {
          open.spec = spec;
          draw();
        },
      }),
    );
  draw();
  return open;
}

function pick(name: string, value: string): void {
  const found = field(name);
  found.value = value;
  found.dispatchEvent(new Event('change'));
}

test('chips narrow a lens and say what is left; the last one taken off leaves nothing behind', () => {
  const open = edit({});
  expect(open.text()).toMatch(/^Everything open2 tasks/);
  expect(buttonsNamed('Clear every filter')).toEqual([]);
  press('Home');
  expect(open.spec.lens).toEqual({ pillars: ['p-home'] });
  expect(open.text()).toContain('1 task');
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

test('the boards chosen go by their kind, and those that are gone leave with the next press', () => {
  const open = edit({ lists: ['l-old'] });
  press('Sail');
  press('Inbox');
  expect(open.spec.lens).toEqual({ goals: ['g-sail'], lists: ['l-inbox'] });
});

test('a range of days is open at the end that is not given', () => {
  const open = edit({ due: 'today' });
  pick('Date', 'range');
  pick('From', '2025-06-01');
  expect(open.spec.lens.due).toEqual({ from: '2025-06-01', to: null });
  pick('Date', 'any');
  expect(open.spec.lens).toEqual({});
});

test('flags go round, and older facets can only be left', () => {
  const open = edit({ contexts: ['work'] });
  press('Repeatingeither');
  press('Repeatingyes');
  expect(open.spec.lens.repeating).toBe(false);
  press('Repeatingno');
  press('Work');
  expect(open.spec.lens).toEqual({});
  expect(open.text()).not.toContain('Where');
});

test('impact is offered only while the plan uses it, and the order only where there is one', () => {
  expect(edit({}).text()).toMatch(/Impact.*Sort by.*Impact/);
  expect(edit({}, { settings: { impactOn: false } }).text()).not.toContain('Impact');
  expect(edit({}, { hideOrder: true }).text()).not.toContain('Sort by');
});
