import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// The store's own operations for these open no step: they are also parts of larger ones.

/** Gives a goal, project or list another name, as one step that the person can take back. */
export function renameBoard(store: PlanStore, { kind, id }: BoardRef, name: string): void {
  store.batch(`Renamed the ${kind}`, () => {
    if (kind === 'goal') store.updateGoal(id, { title: name });
    else if (kind === 'project') store.updateProject(id, { title: name });
    else store.renameList(id, name);
  });
}

/** Sets the day that a goal or project is to be reached by, or takes it off, as one step. */
export function changeTargetDate(store: PlanStore, { kind, id }: BoardRef, day: DayKey | null): void {
  store.batch('Changed the deadline', () => {
    if (kind === 'goal') store.updateGoal(id, { targetDate: day });
    else store.updateProject(id, { targetDate: day });
  });
}

/** Says what a goal or project is for, as one step. */
export function changeWhy(store: PlanStore, { kind, id }: BoardRef, why: string): void {
  store.batch('Changed the description', () => {
    if (kind === 'goal') store.updateGoal(id, { why });
    else store.updateProject(id, { definitionOfDone: why });
  });
}
