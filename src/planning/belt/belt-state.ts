import type { DayKey } from '#foundation/basic-types.ts';
import { ChangeSignal, Remembered } from '#foundation/reads.ts';
import type { BeltStage } from './belt-stage.ts';

// What the belt remembers for as long as the application runs.

/** The crates whose content is listed beside the belt. */
export const openDrawers = {
  someday: new Remembered(false),
  done: new Remembered(false),
};

export type DrawerKind = keyof typeof openDrawers;

/** Whoever has the scene run notes it here: it is drawn anew. */
export const beltRuns = new ChangeSignal();

/** What no drawing goes by: whoever changes it shows that where it stands. */
export const beltState: {
  /** The task that stays in the detail card. */
  selectedId: string | undefined;
  /** By how many days the next scene runs forward. */
  runDays: number | undefined;
  /** The day on which the page was last drawn. */
  drawnOn: DayKey | undefined;
  /** The scene that is on the page. */
  stage: BeltStage | undefined;
} = { selectedId: undefined, runDays: undefined, drawnOn: undefined, stage: undefined };
