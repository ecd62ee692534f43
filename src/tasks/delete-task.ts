import { recordById } from '#foundation/records.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { eventOfTask } from '#plan/calendar/event-tasks.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

const cancel = { label: 'Cancel', value: null };

function askAboutSeries(title: string) {
  return askChoice<'one' | 'all' | null>('Delete repeating task', `“${title}” repeats.`, [
    cancel,
    { label: 'This task', value: 'one', isDefault: true },
    { label: 'All tasks', value: 'all' },
  ]);
}

function askAboutEvent({ title }: CalendarEvent) {
  return askChoice<'task' | 'both' | null>('Delete this task?', `It is the only task on “${title}”.`, [
    cancel,
    { label: 'Delete the task', value: 'task', isDefault: true },
    { label: 'Delete the task and its event', value: 'both' },
  ]);
}

async function deleteAfterQuestions(
  store: PlanStore,
  taskId: string,
  done: (deleted: boolean) => void,
): Promise<void> {
  const task = recordById(store.data.tasks, taskId);
  if (!task) return done(false);
  if (task.repeat && task.status === 'open') {
    const scope = await askAboutSeries(task.title);
    if (scope === 'one') store.skipOccurrence(taskId);
    if (scope !== 'all') return done(scope === 'one');
  }
  const event = eventOfTask(store.data, task);
  const isOnlyOne = event && store.tasksOfEvent(event.id).every(({ id }) => id === taskId);
  const choice = isOnlyOne ? await askAboutEvent(event) : 'task';
  if (!choice) return done(false);
  store.deleteTask(taskId);
  done(true);
  if (choice === 'both' && event) openScreen('deleteEventWithUndo', store, event);
}

/**
 * Deletes a task. If the task repeats or is the only one on an event, the person is asked first. `done` is called with
 * whether the task was deleted.
 */
export function deleteTaskFlow(store: PlanStore, taskId: string, done: (deleted: boolean) => void): void {
  void deleteAfterQuestions(store, taskId, done);
}
