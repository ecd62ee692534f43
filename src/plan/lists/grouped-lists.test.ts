import { expect, test } from 'vitest';
import { makeGoal, makeList, makePlan } from '#kit/plans.ts';
import { groupedListOptions } from './grouped-lists.ts';

test('lists stand in the folders of the sidebar, and what is not there comes last', () => {
  const folder = { order: 0, createdAt: '2024-01-01' };
  const plan = makePlan({
    boardFolders: [
      { ...folder, id: 'f-home', name: 'Home' },
      { ...folder, id: 'f-garden', name: 'Garden', parentId: 'f-home' },
      { ...folder, id: 'f-empty', name: 'Empty' },
    ],
    goals: [makeGoal('Run'), makeGoal('Fly', { status: 'released' })],
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Seeds', { folderId: 'f-garden' }),
      makeList('Repairs', { folderId: 'f-home' }),
      makeList('Books'),
      makeList('Old', { archivedAt: '2024-02-01' }),
      makeList('Hidden', { isDefault: true }),
      makeList('Run list', { isDefault: true, goalId: 'g-run' }),
      makeList('Fly list', { isDefault: true, goalId: 'g-fly' }),
    ],
  });
  const shown = (forHabit: boolean) =>
    groupedListOptions(plan, { forHabit }).map(({ folder: path, lists }) => [
      path,
      ...lists.map(({ label }) => label),
    ]);
  const folders = [
    ['Home', 'Repairs'],
    ['Home › Garden', 'Seeds'],
  ];
  expect(shown(false)).toEqual([[undefined, 'Inbox', 'Run', 'Books'], ...folders]);
  expect(shown(true)).toEqual([[undefined, 'No list', 'Run', 'Books'], ...folders]);
});
