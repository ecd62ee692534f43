import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson } from '#foundation/device-storage.ts';
import type { PlanMark } from './stored-plan.ts';

/** The key in local storage where all tabs find the newest save. */
export const newestSaveKey = 'orvane.data.gen.v1';

/** Which save on this device is the newest. */
export interface NewestSave {
  /** Goes up by one with every save of any tab. */
  n: number;
  at: IsoTime;
  tab: string;
  /** The plan that was saved, by the name it has on this device. */
  planId?: string;
  /** Identifies the stored text. Missing when an older build has saved. */
  mark?: PlanMark;
}

export const readNewestSave = (): NewestSave | undefined => readStoredJson(newestSaveKey);
