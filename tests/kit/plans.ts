import type { PlanList } from '#plan/document/board-types.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { emptyPlan, withAllCollections } from '#plan/document/empty-plan.ts';
import type { Goal, Pillar, PillarVision, Project } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';

// Tests refer to records by their titles, so the ids are made from these: "Buy milk" is "t-buy-milk".
const idOf = (prefix: string, title: string) => `${prefix}-${title.toLowerCase().replace(/\W+/g, '-')}`;

const madeAt = '2024-01-01T09:00:00.000Z';

/** A plan with an Inbox and the given settings. The given records replace what it would otherwise contain. */
export function makePlan({
  settings,
  ...records
}: Partial<Omit<PlanDocument, 'settings'>> & { settings?: Partial<PlanSettings> } = {}): PlanDocument {
  const plan = withAllCollections(emptyPlan());
  const lists = [makeList('Inbox', { isInbox: true, isDefault: true, order: -1 })];
  return { ...plan, lists, ...records, settings: { ...plan.settings, ...settings } };
}

/** An open task on the Inbox, without a day. */
export function makeTask(title: string, fields: Partial<Task> = {}): Task {
  return {
    id: idOf('t', title),
    title,
    kind: 'action',
    listId: 'l-inbox',
    goalId: null,
    pillarId: null,
    estimateMin: 30,
    scheduledFor: null,
    scheduledStart: null,
    shortlisted: false,
    status: 'open',
    doneAt: null,
    releasedAt: null,
    releasedReason: null,
    context: 'anytime',
    createdAt: madeAt,
    order: 0,
    ...fields,
  };
}

/** A plain list. */
export function makeList(name: string, fields: Partial<PlanList> = {}): PlanList {
  return {
    id: idOf('l', name),
    name,
    pillarId: null,
    goalId: null,
    projectId: null,
    isDefault: false,
    isInbox: false,
    order: 0,
    createdAt: '2024-01-01',
    ...fields,
  };
}

/** A habit to be done every day. */
export function makeHabit(label: string, fields: Partial<Habit> = {}): Habit {
  return {
    id: idOf('hb', label),
    label,
    letter: label.slice(0, 1),
    pillarId: null,
    goalId: null,
    projectId: null,
    recurrence: { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] },
    timesPerWeek: 7,
    graduatedAt: null,
    createdAt: '2024-01-01',
    order: 0,
    ...fields,
  };
}

/** A note of its own, outside the notebooks. */
export function makeNote(title: string, fields: Partial<Note> = {}): Note {
  return { id: idOf('n', title), title, body: '', createdAt: madeAt, ...fields };
}

/** An event from nine to ten. */
export function makeEvent(title: string, date: string, fields: Partial<CalendarEvent> = {}): CalendarEvent {
  return { id: idOf('ev', title), sourceId: 'home', title, date, start: '09:00', end: '10:00', ...fields };
}

/** An active goal without a pillar. */
export function makeGoal(title: string, fields: Partial<Goal> = {}): Goal {
  return {
    id: idOf('g', title),
    title,
    pillarId: null,
    measure: { kind: 'binary', done: false },
    status: 'active',
    createdAt: '2024-01-01',
    order: 0,
    ...fields,
  };
}

/** A vision of the pillar "Home". */
export function makeVision(title: string, fields: Partial<PillarVision> = {}): PillarVision {
  return {
    id: idOf('pv', title),
    pillarId: 'p-home',
    title,
    description: '',
    createdAt: madeAt,
    order: 0,
    ...fields,
  };
}

/** An active project under the pillar "Home". */
export function makeProject(title: string, fields: Partial<Project> = {}): Project {
  return {
    id: idOf('pr', title),
    title,
    pillarId: 'p-home',
    goalId: null,
    status: 'active',
    createdAt: '2024-01-01',
    order: 0,
    ...fields,
  };
}

/** A pillar that nobody has rated yet. */
export function makePillar(name: string, fields: Partial<Pillar> = {}): Pillar {
  return {
    id: idOf('p', name),
    name,
    glyph: name.slice(0, 1),
    hue: 0,
    satisfaction: null,
    desiredSatisfaction: null,
    energy: 'none',
    desiredEnergy: 'none',
    targetHoursPerWeek: null,
    stance: 'untracked',
    deferredUntil: null,
    missing: false,
    notes: [],
    order: 0,
    system: null,
    ...fields,
  };
}
