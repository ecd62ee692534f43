import type { DayKey, IsoTime } from '#foundation/basic-types.ts';

/** One step of a recap: what is looked at. */
export interface RecapStep {
  id: string;
  scope: string;
  enabled: boolean;
  staleDays: number | null;
  limit: number;
  order: number;
}

/** A review that is repeated, for example every week. */
export interface Recap {
  id: string;
  name: string;
  cadence: 'daily' | 'weekly' | 'monthly' | 'quarterly';
  anchor: number | null;
  hourOfDay?: number | null;
  enabled: boolean;
  steps: RecapStep[];
  lastRunAt: IsoTime | null;
  order: number;
}

/** One review that was run. */
export interface RecapRun {
  id: string;
  recapId: string;
  startedAt: IsoTime;
  finishedAt: IsoTime | null;
  decisions: { scope: string; objectId: string; action: string; at: IsoTime }[];
  note: string;
}

/** What was planned for a week. */
export interface WeekPlan {
  weekStart: DayKey;
  capacityHours: number;
  note: string;
  committedAt: IsoTime | null;
}
