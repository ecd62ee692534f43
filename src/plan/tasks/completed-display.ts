import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, todayKey, weekStart } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';

/** How long a done task stays in sight: the day it was done, that week, or always. */
export type CompletedKeep = 'day' | 'week' | 'always';

/** Whether done tasks are shown, and how long. */
export interface CompletedDisplay {
  show: boolean;
  keep: CompletedKeep;
}

/** What a list, board or block stores in place of the person's default. */
export interface CompletedOverride {
  done?: unknown;
  doneKeep?: unknown;
}

/** How long done tasks can stay in sight. */
export const completedKeepChoices: readonly { id: CompletedKeep; label: string }[] = [
  { id: 'day', label: 'For the day' },
  { id: 'week', label: 'For the week' },
  { id: 'always', label: 'Always' },
];

/** The choices that a list, board or block has for its done tasks. */
export const completedShowChoices = [
  { id: 'system', label: 'Default' },
  { id: 'show', label: 'Shown' },
  { id: 'hide', label: 'Hidden' },
] as const;

function validKeep(value: unknown): CompletedKeep | undefined {
  return completedKeepChoices.find((choice) => choice.id === value)?.id;
}

/** The person's default for showing done tasks. */
export function completedSettings(plan: PlanDocument): CompletedDisplay {
  const { completed } = plan.settings;
  return { show: completed?.show !== false, keep: validKeep(completed?.keep) ?? 'day' };
}

/** What an override says about done tasks. */
export function completedShowMode(override: CompletedOverride | undefined): 'system' | 'show' | 'hide' {
  const done = override?.done;
  if (done === 'hide') return 'hide';
  return done === 'show' || done === 'until-close' ? 'show' : 'system';
}

/** How long done tasks stay visible with an override that shows them. */
export function completedKeepOf(override: CompletedOverride | undefined): CompletedKeep {
  return validKeep(override?.doneKeep) ?? (override?.done === 'show' ? 'week' : 'day');
}

/** How done tasks are shown under an override, or by the person's default without one. */
export function completedDisplayFor(
  plan: PlanDocument,
  override: CompletedOverride | undefined,
): CompletedDisplay {
  const mode = completedShowMode(override);
  if (mode === 'system') return completedSettings(plan);
  return mode === 'show' ? { show: true, keep: completedKeepOf(override) } : { show: false, keep: 'day' };
}

/**
 * How long done tasks stay on a list's own page. They are always among its tasks, because the page has a switch that
 * shows and hides them.
 *
 * An archived list keeps them all: without them it would look as if its tasks were lost.
 */
export function listCompletedDisplay(
  plan: PlanDocument,
  listId: string,
  override: CompletedOverride | undefined,
): CompletedDisplay {
  const isArchived = Boolean(recordById(plan.lists, listId)?.archivedAt);
  if (isArchived && completedShowMode(override) === 'system') return { show: true, keep: 'always' };
  const { show, keep } = completedDisplayFor(plan, override);
  return { show: true, keep: show ? keep : 'week' };
}

/**
 * Makes a test for whether a task is visible: always while it is open, and once it is done for as long as the display
 * says.
 */
export function shownWithDoneTest(
  display: CompletedDisplay,
  today: DayKey = todayKey(),
): (task: Pick<Task, 'status' | 'doneAt'>) => boolean {
  const from = display.keep === 'week' ? weekStart(today) : today;
  // In every time zone a day starts less than a day away from its start in UTC. So whatever was done before this day is
  // too old, and only the rest needs the slower conversion to the plan's zone.
  const longAgo = addDays(from, -1);
  return ({ status, doneAt }) => {
    if (status !== 'done') return status === 'open';
    if (!display.show) return false;
    if (display.keep === 'always') return true;
    if (!doneAt || doneAt < longAgo) return false;
    const doneOn = dateKeyOf(doneAt);
    return doneOn >= from && doneOn <= today;
  };
}

/** Whether a task is visible with this display of done tasks. */
export function isShownWithDone(
  task: Pick<Task, 'status' | 'doneAt'>,
  display: CompletedDisplay,
  today: DayKey = todayKey(),
): boolean {
  return shownWithDoneTest(display, today)(task);
}

/** The items, with those of done tasks moved to the end. */
export function doneLast<Item>(
  items: readonly Item[],
  taskOf: (item: Item) => Pick<Task, 'status'> | undefined,
): Item[] {
  const isDone = (item: Item): boolean => taskOf(item)?.status === 'done';
  return [...items.filter((item) => !isDone(item)), ...items.filter(isDone)];
}

/** How done tasks are shown, in a few words. */
export function completedSummary(display: CompletedDisplay): string {
  const keep = completedKeepChoices.find((choice) => choice.id === display.keep)?.label ?? '';
  return display.show ? `Show · ${keep.toLowerCase()}` : 'Hide';
}
