import { expect, test } from 'vitest';
import { makeGoal, makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test.each([
  [' 👨‍👩‍👧‍👦 ', '👨‍👩‍👧‍👦'],
  ['👨‍👩‍👧‍👦👨‍👩‍👧‍👦👨‍👩‍👧‍👦', '👨‍👩‍👧‍👦👨‍👩‍👧‍👦'],
  ['i:calendar', 'i:calendar'],
  ['  ', undefined],
])('the sign %o of a board is kept as whole characters', (typed, glyph) => {
  const store = makeStore({ goals: [makeGoal('Run', { glyph: '🏃' })] });
  store.setBoardGlyph('goal', 'g-run', typed);
  expect(store.data.goals[0]?.glyph).toBe(glyph);
});

test('where a board shows is stored only when it differs from the default', () => {
  const store = makeStore({ lists: [makeList('Inbox', { isInbox: true }), makeList('Trip')] });
  const { settings } = store.data;
  store.setBoardShow('l-inbox', 'list', 'show');
  store.setBoardShow('l-trip', 'list', 'auto');
  expect(settings.boardShow).toEqual({ 'l-inbox': 'show', 'l-trip': 'auto' });
  store.setBoardShow('l-inbox', 'list', 'auto');
  store.setBoardShow('l-trip', 'list', 'show');
  expect(settings.boardShow).toEqual({});

  store.setPlaceLists('today', { mode: 'out', ids: ['l-trip'] });
  store.setPlaceLists('week', { mode: 'pick', ids: [] });
  store.setPlaceLists('today', { mode: 'all', ids: [] });
  expect(settings.placeLists).toEqual({ week: { mode: 'pick', ids: [] } });
});
