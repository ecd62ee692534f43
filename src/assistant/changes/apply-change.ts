import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { zoneHoursOf } from '#plan/assistant/changeable-zones.ts';
import { nextMatchingDay } from '#plan/assistant/proposal-fields.ts';
import type { ChangedKind, ChangeProposal } from '#plan/assistant/proposals.ts';
import { laterDay } from '#plan/calendar/event-form.ts';
import { movedOfWindows, windowsOfHours } from '#plan/calendar/zone-hours.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { Goal, Pillar, PillarVision, Project } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeEvent } from './change-event.ts';

type Patch = ChangeProposal['patch'];

/** Changes to a task or habit. If only the main pillar changes, the other pillars are kept. */
function withPillars<Kind extends Task | Habit>(record: Kind, changes: Changes<Kind>): Changes<Kind> {
  const { pillarId, pillarIds } = changes;
  if (!pillarId && !pillarIds) return changes;
  return { ...changes, ...pillarFields(pillarIds ?? [pillarId, ...pillarIdsOf(record)]) };
}

/**
 * The new repeat rule of a task. The Assistant only gives parts of a rule, so the rest comes from the old one, such as
 * the end of the series.
 */
function repeatFrom(before: RepeatRule | null | undefined, asked: RepeatRule): RepeatRule {
  if (!before) return asked;
  const { days: _, ...same } = before;
  const { from, until = null, count = null } = before;
  return { ...(before.unit === asked.unit ? same : { until, count }), ...asked, from };
}

function changeTask(store: PlanStore, id: string, patch: Patch): void {
  const before = recordById(store.data.tasks, id);
  if (!before) return;
  const { repeat, done, starred, eventId, scheduledFor, scheduledStart, ...others } =
    patch as Changes<Task> & {
      done?: true;
    };
  if (Object.keys(others).length) store.updateTask(id, withPillars(before, others));
  // Linking a task to an event sets its time. The day or time in the same proposal is applied after that, so it takes
  // precedence.
  if (eventId) store.linkTaskToEvent(id, eventId);
  else if (eventId === null) store.unlinkTaskFromEvent(id);

  const task = recordById(store.data.tasks, id) ?? before;
  // A repeating task needs a day. If it has none, this is the first day that matches the rule.
  const firstDay = task.scheduledFor ?? (repeat ? nextMatchingDay(repeat) : null);
  const day = scheduledFor === undefined ? firstDay : scheduledFor;
  const start = scheduledStart === undefined ? startWhenMoved(task, day) : scheduledStart;
  if (day !== task.scheduledFor || start !== task.scheduledStart) store.scheduleTask(id, day, start);
  if (repeat !== undefined) store.setTaskRepeat(id, repeat && repeatFrom(task.repeat, repeat));

  if (starred !== undefined) store.setStarred('task', id, starred);
  if (done && task.status !== 'done') store.toggleTaskDone(id);
}

function changeGoal(store: PlanStore, id: string, patch: Patch): void {
  const { title, status, measureNow, measureTarget, ...others } = patch as Changes<Goal> & {
    measureNow?: number | boolean;
    measureTarget?: number;
  };
  if (title) store.renameGoal(id, title);
  if (Object.keys(others).length) store.updateGoal(id, others);
  const category = status && goalCategory({ status });
  if (category) store.moveGoal(id, category);
  const measure = recordById(store.data.goals, id)?.measure;
  if (measureTarget !== undefined && (measure?.kind === 'quantity' || measure?.kind === 'state')) {
    store.updateGoal(id, { measure: { ...measure, target: measureTarget } });
  }
  if (measureNow !== undefined) store.setGoalCurrent(id, measureNow);
}

function changeZone(store: PlanStore, id: string, patch: Patch): void {
  const zone = recordById(store.data.timeBlocks, id);
  const hours = zone && zoneHoursOf(zone);
  const changes = patch as Changes<TimeBlock>;
  const { start = hours?.start, end = hours?.end, repeat: days = hours?.days } = changes;
  if (zone && hours && changes.repeat?.length === 0) {
    // The zone no longer repeats. Its stored first day may be long past, so it gets its next day.
    const rule = { unit: 'week', days: hours.days } as const;
    const { date = nextMatchingDay(rule, laterDay(zone.date, todayKey())) } = changes;
    const once = { until: undefined, windows: undefined, moved: undefined, skip: undefined };
    store.updateTimeBlock(id, { ...changes, date, start, end, ...once });
    return;
  }
  if (!zone?.windows || !hours || !start || !end || !days?.length) {
    store.updateTimeBlock(id, changes);
    return;
  }
  const windows = windowsOfHours([{ days, start, end }], zone.windows, () => store.id('w'));
  if (!windows.length) return;
  const { moved } = zone;
  store.updateTimeBlock(id, {
    ...changes,
    ...{ windows, start, end, repeat: [] },
    ...(moved && { moved: movedOfWindows(moved, windows) }),
  });
}

/** How changes to each kind of record are stored. */
const writers: Readonly<Record<ChangedKind, (store: PlanStore, id: string, patch: Patch) => void>> = {
  pillar: (store, id, patch) => {
    const { name, ...others } = patch as Changes<Pillar>;
    if (name) store.renamePillar(id, name);
    store.updatePillar(id, others);
  },
  vision: (store, id, patch) => store.updatePillarVision(id, patch as Changes<PillarVision>),
  goal: changeGoal,
  task: changeTask,
  habit: (store, id, patch) => {
    const habit = recordById(store.data.habits, id);
    if (habit) store.updateHabit(id, withPillars(habit, patch as Changes<Habit>));
  },
  project: (store, id, patch) => {
    const { title, ...others } = patch as Changes<Project>;
    if (title) store.renameProject(id, title);
    store.updateProject(id, others);
  },
  event: changeEvent,
  block: changeZone,
};

/** Stores a change that the person has accepted. The caller opens the undo step. */
export function applyChange(store: PlanStore, { kind, targetId, patch }: ChangeProposal): void {
  writers[kind](store, targetId, patch);
}
