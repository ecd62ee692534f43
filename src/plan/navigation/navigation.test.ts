import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { withSpace } from '#plan/lists/current-space.ts';
import { earnedHiddenViews, unearnedViews } from './empty-pages.ts';
import { applyNavOrder, mergeNavOrder, moveNavKey, navEntriesOf } from './nav-order.ts';
import { allTasksBadgeCount } from './task-badge.ts';

test.each([
  [undefined, ['b', 'a'], ['b', 'a']],
  [
    ['a', 'x', 'y', 'b'],
    ['b', 'a'],
    ['b', 'a', 'x', 'y'],
  ],
  [
    ['x', 'a', 'b'],
    ['b', 'a'],
    ['x', 'b', 'a'],
  ],
])('with the saved order %j, the new order %j becomes %j', (saved, keys, merged) => {
  expect(mergeNavOrder(saved, keys)).toEqual(merged);
});

test('a page that the plan has hidden by itself comes back with its first content', () => {
  const autoHidden = ['tags', 'released'];
  const plan = makePlan({ tasks: [makeTask('Read')], settings: { autoHidden } });
  expect(unearnedViews(plan)).toEqual(autoHidden);
  expect(earnedHiddenViews(plan)).toEqual([]);

  plan.pillars = [makePillar('Health', { tags: ['body'] })];
  expect(unearnedViews(plan)).toEqual(['released']);
  expect(earnedHiddenViews(plan)).toEqual(['tags']);
  plan.tasks = [makeTask('Read', { status: 'released' })];
  expect(earnedHiddenViews(plan)).toEqual(autoHidden);
});

test('pages and links are in the person’s order, and new ones come after those that precede them by default', () => {
  const link = { id: 'a', targetType: 'view', targetId: 'tasks', label: null, icon: null, folderId: null };
  const entries = navEntriesOf(['today', 'week', 'tasks'], [{ ...link, order: 0 }]);
  const order = (saved?: string[]) => applyNavOrder(entries, saved).map(({ key }) => key);
  expect(order()).toEqual(['v:today', 'v:week', 'v:tasks', 's:a']);
  expect(order(['s:a', 'v:gone', 'v:today'])).toEqual(['s:a', 'v:today', 'v:week', 'v:tasks']);
  expect(order(['v:tasks'])).toEqual(['v:today', 'v:week', 'v:tasks', 's:a']);
  expect(moveNavKey(entries, 'v:today', 2)).toEqual(['v:week', 'v:today', 'v:tasks', 's:a']);
  expect(moveNavKey(entries, 's:a', 0)).toEqual(['s:a', 'v:today', 'v:week', 'v:tasks']);
});

test('the number at All tasks counts only what that page shows', () => {
  const space = { id: 'sp-work', name: 'Work', hue: 210, order: 0, createdAt: '2024-01-01T00:00:00Z' };
  const waiting = { person: 'Ann', since: '2025-01-01', nudgeOn: null, ghostAfterDays: 5 };
  const silent = { kind: 'waiting', waiting } as const;
  const plan = makePlan({
    spaces: [space],
    lists: [
      makeList('Inbox', { isInbox: true }),
      makeList('Office', { spaceId: space.id }),
      makeList('Dreams', { someday: true }),
      makeList('Diary', { secluded: true }),
    ],
    goals: [makeGoal('Sail', { archivedAt: '2026-01-01T00:00:00Z' })],
    tasks: [
      makeTask('Read'),
      makeTask('Plan', { listId: 'l-office' }),
      makeTask('Wax', { goalId: 'g-sail' }),
      ...['l-office', 'l-dreams', 'l-diary'].map((listId) =>
        makeTask(`Ask ${listId}`, { listId, ...silent }),
      ),
    ],
  });
  const counts = ['all', 'personal', space.id].map((id) => withSpace(id, () => allTasksBadgeCount(plan)));
  expect(counts).toEqual([2, 1, 1]);
});
