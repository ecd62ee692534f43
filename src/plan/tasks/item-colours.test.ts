/*
 * Checks the order in which tasks, boards and habits look for a colour: a board's own hue, then
 * its calendar's, then the pillar's. All tests share one plan, and the expected hue number tells
 * which source won.
 */
import { expect, test } from 'vitest';
import { makeGoal, makeHabit, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { boardColor } from '#plan/lists/board-colour.ts';
import { habitItemColor, taskItemColor } from './item-colours.ts';

/**
 * The hue 0 of Run shows that zero counts as a colour and not as a missing one. Sing has no hue,
 * so it falls through to the 20 of its pillar. Shifts and Shop differ only in the calendar
 * feature.
 */
const plan = makePlan({
  pillars: [makePillar('Home', { hue: 20 })],
  goals: [makeGoal('Run', { hue: 0 }), makeGoal('Sing', { pillarId: 'p-home' })],
  lists: [
    makeList('Laps', { goalId: 'g-run', isDefault: true, calendarId: 'cal', features: ['calendar'] }),
    makeList('Shifts', { pillarId: 'p-home', calendarId: 'cal', features: ['calendar'] }),
    makeList('Shop', { pillarId: 'p-home', calendarId: 'cal' }),
  ],
  calendar: {
    connectedAs: null,
    lastSyncedAt: null,
    lastError: null,
    sources: [{ id: 'cal', name: 'Cal', hue: 300, enabled: true }],
  },
});

test('a task takes the colour of its board, then of its calendar, then of its pillar', () => {
  const colour = (fields: Parameters<typeof makeTask>[1]) => taskItemColor(plan, makeTask('Go', fields));
  expect(colour({ listId: 'l-laps' })).toMatch(/^hsl\(0 /);
  // The calendar stores no shade, so its hue is drawn in the light one, which adds the 16%.
  expect(colour({ listId: 'l-shifts' })).toBe('hsl(300 var(--pillar-sat) calc(var(--pillar-light) + 16%))');
  // The list names a calendar but lacks the calendar feature, so the pillar decides.
  expect(colour({ listId: 'l-shop' })).toBe('hsl(20 var(--pillar-sat) var(--pillar-light))');
  expect(colour({ goalId: 'g-sing' })).toMatch(/^hsl\(20 /);
  expect(colour({})).toMatch(/^hsl\(190 /);
});

test('a stored hue that is not a number never reaches the style', () => {
  // The cast gets a string past the type, as stored data could. Put into the style unchanged, it
  // would close the `hsl(` and add a `url(`.
  const hue = '0 0% 0%), url(//elsewhere.example/x' as unknown as number;
  expect(boardColor(plan, { hue, pillarId: null })).not.toContain('url');
});

test('a board takes its own colour, then its calendar’s, then its pillar’s', () => {
  const board = { pillarId: 'p-home' };
  expect(boardColor(plan, { ...board, hue: 0, calendarId: 'cal' })).toMatch(/^hsl\(0 /);
  expect(boardColor(plan, { ...board, calendarId: 'cal' })).toMatch(/^hsl\(300 /);
  // No calendar source has this id, so the search goes on to the pillar.
  expect(boardColor(plan, { ...board, calendarId: 'gone' })).toMatch(/^hsl\(20 /);
});

test('a habit takes the colour of its goal, then of its pillar', () => {
  const colour = (fields: Parameters<typeof makeHabit>[1]) =>
    habitItemColor(plan, makeHabit('Stretch', fields));
  // The goal's own hue wins over the pillar, although the habit names one itself.
  expect(colour({ goalId: 'g-run', pillarId: 'p-home' })).toMatch(/^hsl\(0 /);
  expect(colour({ goalId: 'g-sing' })).toMatch(/^hsl\(20 /);
  expect(colour({ pillarId: 'p-home' })).toMatch(/^hsl\(20 /);
});
