import type { DayKey } from '#foundation/basic-types.ts';
import { Signal, Trigger } from '#foundation/signals.ts';
import type { BeltStage } from './belt-stage.ts';

// What the belt remembers until the application is reloaded.

/** Whether the list of each crate is open. */
export const openDrawers = {
  someday: new Signal(false),
  done: new Signal(false),
};

export type DrawerKind = keyof typeof openDrawers;

/** Signalled to let the belt run, which redraws the scene. */
export const beltRuns = new Trigger();

/** State that causes no redraw. Whoever changes it also updates what is on the screen. */
export const beltState: {
  /** The task that the detail card shows while no block is hovered. */
  selectedId: string | undefined;
  /** The number of days by which the next scene runs forward. */
  runDays: number | undefined;
  drawnOn: DayKey | undefined;
  /** The current scene. */
  stage: BeltStage | undefined;
} = { selectedId: undefined, runDays: undefined, drawnOn: undefined, stage: undefined };
