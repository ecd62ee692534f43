import { recordById } from '#foundation/records.ts';
import { withCapital } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';

interface Column {
  readonly name: string;
  value(task: Task, plan: PlanDocument): string | null | undefined;
  /** Whether it holds what people have typed, which may begin like a formula. */
  readonly isTyped?: true;
}

const columns: readonly Column[] = [
  { name: 'Title', isTyped: true, value: ({ title }) => title },
  { name: 'List', isTyped: true, value: ({ listId }, { lists }) => recordById(lists, listId)?.name },
  { name: 'Status', value: ({ status }) => (status === 'done' ? 'Done' : 'Open') },
  { name: 'Scheduled', value: ({ scheduledFor }) => scheduledFor },
  { name: 'Time', value: ({ scheduledStart }) => scheduledStart },
  { name: 'Deadline', value: ({ deadline }) => deadline },
  { name: 'Impact', value: ({ impact, priority }) => withCapital(impact ?? priority ?? '') },
  { name: 'Priority Pin', value: ({ starred }) => (starred ? 'Yes' : '') },
  {
    name: 'Pillars',
    isTyped: true,
    value: (task, { pillars }) =>
      pillarIdsOf(task)
        .flatMap((id) => recordById(pillars, id)?.name ?? [])
        .join('; '),
  },
  { name: 'Goal', isTyped: true, value: ({ goalId }, { goals }) => recordById(goals, goalId ?? '')?.title },
  { name: 'Description', isTyped: true, value: ({ note }) => note },
  { name: 'Created', value: ({ createdAt }) => createdAt },
  { name: 'Done', value: ({ doneAt }) => doneAt },
];

/** Keeps a text from running as a formula: spreadsheets run whatever begins like one. */
const asText = (value: string) => (/^[=+\-@\t\r]/.test(value) ? `'${value}` : value);

const quoted = (value: string) => (/[",\r\n]/.test(value) ? `"${value.replaceAll('"', '""')}"` : value);

/** All tasks that are open or done, as a table that spreadsheets can open. */
export function tasksCsv(plan: PlanDocument): string {
  const rows = plan.tasks
    .filter(({ status }) => status !== 'released')
    .map((task) =>
      columns.map(({ value, isTyped }) => {
        const text = value(task, plan) || '';
        return quoted(isTyped ? asText(text) : text);
      }),
    );
  const lines = [columns.map(({ name }) => name), ...rows].map((cells) => `${cells.join(',')}\r\n`);
  // This mark at the beginning tells spreadsheets that the text is in UTF-8.
  return `\ufeff${lines.join('')}`;
}
