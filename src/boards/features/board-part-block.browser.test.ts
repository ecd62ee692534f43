/*
 * Checks that leaving the arranging of a page without keeping the changes also undoes a change
 * made to the goal itself, not just to the layout.
 */
import { expect, test } from 'vitest';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeGoal } from '#kit/plans.ts';
import { write } from '#kit/screen.ts';
import { closeArrange, openArrange } from '#pages/arrange/arrange-mode.ts';
import { pageTools } from '#pages/page-state.ts';
import '#kit/page-tools.ts';
import './board-part-block.ts';

test('Discard takes back the date that the settings of a deadline have given a goal', () => {
  const deadline = makeBlock('board', { config: { part: 'deadline' } });
  const layout = makeLayout([makeRow([[deadline]])], { target: 'goal:g-run', isDefault: true });
  const page = { view: 'goal', query: 'g-run' };
  const plan = { goals: [makeGoal('Run', { targetDate: '2027-03-31' })], dashboards: [layout] };
  const { store } = openPage(layout, plan, page);
  openArrange(store, layout.id);
  pageTools.openBlockSettings(store, layout, 'board', {
    page,
    go() {},
    embeddable: () => [],
    render: () => undefined,
  });
  // The settings row listens for the change event and saves at once, so the goal has the new date
  // before the arranging ends.
  write('The date', '2027-05-01').dispatchEvent(new Event('change'));
  closeSideWindow();
  expect(store.data.goals[0]?.targetDate).toBe('2027-05-01');
  // False means the changes are not kept, so the date from before openArrange has to return.
  closeArrange(false);
  expect(store.data.goals[0]?.targetDate).toBe('2027-03-31');
});
