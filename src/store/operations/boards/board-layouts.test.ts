import { expect, test } from 'vitest';
import { makeGoal, makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('the bands of a board are hidden, folded and shown again', () => {
  const store = makeStore({ goals: [makeGoal('Run')] });
  const states = () => ['band', 'notes'].map((slot) => store.boardBandState('goal', 'g-run', slot));
  expect(states()).toEqual(['open', 'open']);
  store.setBoardBandState('goal', 'g-run', 'band', 'off');
  store.setBoardBandState('goal', 'g-run', 'notes', 'folded');
  expect(states()).toEqual(['off', 'folded']);
  expect(store.isBandFolded('g-run', 'notes')).toBe(true);

  const layout = store.edit(store.activeLayout('goal:g-run') ?? undefined);
  if (layout) layout.rows = layout.rows.filter(({ part }) => part === 'title' || part === 'body');
  store.setBoardBandState('goal', 'g-run', 'band', 'open');
  store.setBoardBandState('goal', 'g-run', 'notes', 'folded');
  expect(store.activeLayout('goal:g-run')?.rows.map(({ part }) => part)).toEqual([
    'title',
    'header',
    'body',
    'footer',
  ]);
  expect(states()).toEqual(['open', 'folded']);
});

test('a list whose page is stored has no shape until somebody chooses one', () => {
  const store = makeStore({ lists: [makeList('Trip')] });
  store.editableDefault('list:l-trip');
  expect(store.mainBlockView('list', 'l-trip')).toEqual({ slot: 'main' });
});

test('how the columns of a board are shown is stored in the block that holds them', () => {
  const store = makeStore({ lists: [makeList('Trip')] });
  expect(store.mainBlockView('list', 'l-trip')).toEqual({});
  store.setMainBlockView('list', 'l-trip', { group: 'due', pinnedFirst: false });
  store.setMainBlockView('list', 'l-trip', { sort: 'title', pinnedFirst: undefined });
  store.setBoardShape('list', 'l-trip', 'list');
  store.setBoardShape('list', 'l-trip', 'kanban');
  expect(store.mainBlockView('list', 'l-trip')).toEqual({
    slot: 'main',
    shape: 'list',
    group: 'due',
    sort: 'title',
  });
});
