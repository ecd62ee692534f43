import { expect, test } from 'vitest';
import { addDays, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { makeGoal, makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { taskOnBoard } from '#plan/lists/board-tasks.ts';
import { boardCreators } from './board-creators.ts';
import { boardTasksShown } from './board-queries.ts';

const today = todayKey();

test('a new task in a column for a day gets that day, whatever the default day for new tasks is', () => {
  const lanes = [
    { id: 'later', name: 'Upcoming', order: 0, rule: 'later' },
    { id: 'nodate', name: 'Unscheduled', order: 1, rule: 'nodate' },
    { id: 'plain', name: 'Ideas', order: 2 },
  ];
  const store = makeStore({ settings: { newTaskDay: 'today' }, lists: [makeList('Home', { lanes })] });
  const dayIn = (laneId: string) => {
    const id = boardCreators(store, { kind: 'list', id: 'l-home' }, laneId).task('Paint');
    return recordById(store.data.tasks, id)?.scheduledFor;
  };
  expect(['later', 'nodate', 'plain'].map(dayIn)).toEqual([addDays(today, 1), null, today]);
  store.undo();
  expect(store.data.tasks, 'one undo removes one task').toHaveLength(2);
});

test('a task made on a goal is filed under the goal if no list belongs to the goal', () => {
  const store = makeStore({ goals: [makeGoal('Run far')] });
  boardCreators(store, { kind: 'goal', id: 'g-run-far' }).task('Buy shoes');
  const [task] = boardTasksShown(store, 'goal', 'g-run-far', { show: false, keep: 'day' }, today);
  expect(task?.title).toBe('Buy shoes');
  expect(task && taskOnBoard(store.data, task, 'list', 'l-inbox')).toBe(true);
});
