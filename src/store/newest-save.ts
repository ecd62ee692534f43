import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson } from '#foundation/device-storage.ts';
import type { PlanMark } from './stored-plan.ts';

/** Where all tabs find it. */
export const newestSaveKey = 'orvane.data.gen.v1';

/** Which save on this device is the newest. */
export interface NewestSave {
  /** One more with every save of any tab. */
  n: number;
  at: IsoTime;
  tab: string;
  /** The plan that was saved, by the name it has on this device. */
  planId?: string;
  /** Names the text that was stored; older builds name none. */
  mark?: PlanMark;
}

export const readNewestSave = (): NewestSave | undefined => readStoredJson(newestSaveKey);
