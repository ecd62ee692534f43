import type { PlanList } from '#store/model/board-types.ts';
import { emptyPlan } from '#store/model/empty-plan.ts';
import type { Goal, Pillar, Project } from '#store/model/goal-types.ts';
import type { Habit } from '#store/model/habit-types.ts';
import type { Note } from '#store/model/note-types.ts';
import type { PlanDocument } from '#store/model/plan-document.ts';
import type { Task } from '#store/model/task-types.ts';

/** A plan with the given collections; the rest is empty. */
export function makePlan(parts: Partial<PlanDocument> = {}): PlanDocument {
  return { ...emptyPlan(), ...parts };
}

/** An open task without a day on the list "l-home"; its title is its id. */
export function makeTask(id: string, fields: Partial<Task> = {}): Task {
  return {
    id,
    title: id,
    kind: 'action',
    listId: 'l-home',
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
    createdAt: '2026-01-01T08:00:00.000Z',
    order: 0,
    ...fields,
  };
}

/** An ordinary list, named by its id. */
export function makeList(id: string, fields: Partial<PlanList> = {}): PlanList {
  return {
    id,
    name: id,
    pillarId: null,
    goalId: null,
    projectId: null,
    isDefault: false,
    isInbox: false,
    order: 0,
    createdAt: '2026-01-01',
    ...fields,
  };
}

/** An active goal, titled by its id. */
export function makeGoal(id: string, fields: Partial<Goal> = {}): Goal {
  return {
    id,
    title: id,
    pillarId: null,
    measure: { kind: 'binary', done: false },
    status: 'active',
    createdAt: '2026-01-01',
    order: 0,
    ...fields,
  };
}

/** An active project under the pillar "p-home", titled by its id. */
export function makeProject(id: string, fields: Partial<Project> = {}): Project {
  return {
    id,
    title: id,
    pillarId: 'p-home',
    goalId: null,
    status: 'active',
    createdAt: '2026-01-01',
    order: 0,
    ...fields,
  };
}

/** A pillar that is not rated yet, named by its id. */
export function makePillar(id: string, fields: Partial<Pillar> = {}): Pillar {
  return {
    id,
    name: id,
    glyph: id.slice(0, 1),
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

/** A habit due every day, labelled by its id. */
export function makeHabit(id: string, fields: Partial<Habit> = {}): Habit {
  return {
    id,
    label: id,
    letter: id.slice(0, 1),
    pillarId: null,
    goalId: null,
    projectId: null,
    recurrence: { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] },
    timesPerWeek: 7,
    status: 'tracking',
    graduatedAt: null,
    createdAt: '2026-01-01',
    order: 0,
    ...fields,
  };
}

/** A loose note, titled by its id. */
export function makeNote(id: string, fields: Partial<Note> = {}): Note {
  return { id, title: id, body: '', createdAt: '2026-01-01T08:00:00.000Z', ...fields };
}
