import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import type { IdMaker } from '#plan/document/ids.ts';
import type { Task, TaskStep, TaskTemplate, TemplateTask } from '#plan/document/task-types.ts';

/** One task to be made from a template. */
export interface TaskOutline extends Pick<TemplateTask, 'title' | 'estimateMin' | 'note' | 'tags'> {
  scheduledFor: DayKey | null;
  steps: Omit<TaskStep, 'id'>[];
}

function templateTask(task: Task, firstDay: DayKey | undefined): TemplateTask {
  const { title, scheduledFor, estimateMin, note, tags, steps } = task;
  return {
    title,
    offsetDays: firstDay && scheduledFor ? daysBetween(firstDay, scheduledFor) : null,
    estimateMin,
    ...(note !== undefined && { note }),
    ...(tags?.length && { tags: [...tags] }),
    ...(steps?.length && { steps: steps.map(({ text }) => ({ text, done: false })) }),
  };
}

/** A template of tasks, their days counted from the earliest of them. */
export function makeTemplate(
  name: string,
  tasks: readonly Task[],
  makeId: IdMaker,
  today: DayKey = todayKey(),
): TaskTemplate {
  const [firstDay] = tasks.flatMap(({ scheduledFor }) => scheduledFor ?? []).sort();
  return {
    id: makeId('tpl'),
    name: name.trim() || 'Template',
    createdAt: today,
    order: 0,
    tasks: tasks.map((task) => templateTask(task, firstDay)),
  };
}

/** The tasks to make from a template that starts on `firstDay`. */
export function templateTasks(template: Pick<TaskTemplate, 'tasks'>, firstDay: DayKey): TaskOutline[] {
  return template.tasks.map(({ offsetDays, steps = [], ...task }) => ({
    ...task,
    scheduledFor: offsetDays === null ? null : addDays(firstDay, offsetDays),
    steps: steps.map(({ text }, order) => ({ text, done: false, order })),
  }));
}

/** How many tasks a template has and over how many days they go. */
export function templateSummary({ tasks }: Pick<TaskTemplate, 'tasks'>): string {
  const count = plural(tasks.length, 'thing');
  const offsets = tasks.flatMap(({ offsetDays }) => offsetDays ?? []);
  if (!offsets.length) return `${count}, none of them dated`;
  const days = Math.max(...offsets) - Math.min(...offsets) + 1;
  return days === 1 ? `${count}, all on the same day` : `${count}, spread over ${days} days`;
}
