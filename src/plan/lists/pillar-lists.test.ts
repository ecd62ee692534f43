/*
 * Checks which lists count as a pillar's, and which list a task made from a calendar event would
 * go to. The second answer builds on the first: without a usable list of its own, a calendar falls
 * back to the pillar's list if there is exactly one.
 */
import { describe, expect, test } from 'vitest';
import { makeList, makePillar, makePlan } from '#kit/plans.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { calendarList, pillarLists } from './pillar-lists.ts';

const pillars = [makePillar('Home'), makePillar('Work'), makePillar('Inner', { system: 'inner' })];

describe('what belongs to a pillar', () => {
  const calendar = (fields: Partial<CalendarSource>) => ({
    connectedAs: null,
    lastSyncedAt: null,
    lastError: null,
    sources: [{ id: 'cal', name: 'Cal', hue: 1, enabled: true, ...fields }],
  });

  test('lists, but no hidden, archived or foreign ones', () => {
    const plan = makePlan({
      pillars,
      lists: [
        makeList('Shop', { pillarId: 'p-home', order: 2 }),
        makeList('Clean', { pillarIds: ['p-work', 'p-home'], order: 1 }),
        makeList('Old', { pillarId: 'p-home', archivedAt: '2026-01-01T00:00:00.000Z' }),
        makeList('Goal', { pillarId: 'p-home', goalId: 'g-run', isDefault: true }),
        makeList('Quiet', { pillarId: 'p-inner' }),
      ],
    });
    // Clean comes first by its order, 1 before 2, and matches through the second entry of its
    // `pillarIds`.
    expect(pillarLists(plan, 'p-home').map(({ name }) => name)).toEqual(['Clean', 'Shop']);
    expect(pillarLists(plan, 'p-inner')).toEqual([]);

    expect(calendarList(plan, 'p-work', null)?.name).toBe('Clean');
    // Home has two lists, so neither is picked.
    expect(calendarList(plan, 'p-home', null)).toBeNull();
    plan.calendar = calendar({ taskListId: 'l-shop' });
    // The calendar's own list wins, although Shop is not in Work.
    expect(calendarList(plan, 'p-work', 'cal')?.name).toBe('Shop');
    plan.calendar = calendar({ taskListId: 'l-old' });
    // Old is archived, so the choice falls back to Work's only list.
    expect(calendarList(plan, 'p-work', 'cal')?.name).toBe('Clean');
  });
});
