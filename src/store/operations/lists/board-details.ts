import type { BoardKind, DayKey } from '#foundation/basic-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a person writes about a board, whichever kind it is. Each change is an undo step of its own. */
export const boardDetailOperations = {
  /** Gives a goal, project or list another name. */
  renameBoard(this: PlanStore, kind: BoardKind, id: string, name: string): void {
    this.batch(`Renamed the ${kind}`, () => {
      if (kind === 'goal') this.updateGoal(id, { title: name });
      else if (kind === 'project') this.updateProject(id, { title: name });
      else this.renameList(id, name);
    });
  },

  /** Sets the day by which a goal or project is to be reached, or removes it. */
  setBoardDeadline(this: PlanStore, kind: BoardKind, id: string, day: DayKey | null): void {
    this.batch('Changed the deadline', () => {
      if (kind === 'goal') this.updateGoal(id, { targetDate: day });
      else this.updateProject(id, { targetDate: day });
    });
  },

  /** Sets the text that says what a goal or project is for. */
  setBoardWhy(this: PlanStore, kind: BoardKind, id: string, why: string): void {
    this.batch('Changed the description', () => {
      if (kind === 'goal') this.updateGoal(id, { why });
      else this.updateProject(id, { definitionOfDone: why });
    });
  },
};
