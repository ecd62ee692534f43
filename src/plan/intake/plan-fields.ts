import type { ChangeEntry, TrashEntry } from '#plan/document/change-types.ts';
import type { IncomingPlan, PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanChanges } from '#plan/sync/plan-changes.ts';
import * as boards from './board-fields.ts';
import * as calendars from './calendar-fields.ts';
import {
  type FieldsAlways,
  type FieldsAtTimes,
  filledLater,
  id,
  type Kind,
  listOf,
  mapOf,
  mendsAny,
  moment,
  number,
  oneOf,
  record,
  text,
  vital,
  words,
} from './field-kinds.ts';
import * as layouts from './layout-fields.ts';
import { settings } from './settings-fields.ts';
import * as items from './task-fields.ts';

/** The records in a change are checked when they are put back into the plan. */
const change = record<Pick<ChangeEntry, 'k' | 'key'>>(
  { k: vital(oneOf('item', 'order', 'field', 'whole')), key: vital(text) },
  {},
) as Kind<object> as Kind<ChangeEntry>;

const trashEntry = record<TrashEntry>(
  { id, kind: text, title: words, count: number, deletedAt: moment, changes: listOf(change) },
  {},
);

const always: FieldsAlways<PlanDocument> = {
  version: number,
  settings,
  pillars: listOf(boards.pillar),
  goals: listOf(boards.goal),
  tasks: listOf(items.task),
  habits: listOf(items.habit),
  habitMarks: listOf(items.habitMark),
  notes: listOf(items.note),
  weekPlans: listOf(boards.weekPlan),
  projects: listOf(boards.project),
  lists: listOf(boards.list),
  habitEntries: listOf(items.habitEntry),
  events: listOf(calendars.event),
  calendar: calendars.calendar,
  dashboards: listOf(layouts.dashboard),
  filters: listOf(layouts.savedFilter),
  reviewedAt: mapOf(moment),
  recaps: filledLater(listOf(boards.recap)),
  recapRuns: listOf(boards.recapRun),
  shortcuts: listOf(layouts.shortcut),
  shortcutFolders: listOf(layouts.shortcutFolder),
  checkIns: listOf(boards.checkIn),
  notepads: listOf(items.notebook),
  pillarVisions: listOf(boards.vision),
  spaces: listOf(boards.space),
  localSeries: listOf(calendars.series),
  notified: mapOf(moment),
};

const atTimes: FieldsAtTimes<PlanDocument> = {
  timeBlocks: listOf(calendars.zone),
  threads: listOf(items.thread),
  boardFolders: listOf(boards.boardFolder),
  viewFolders: listOf(boards.viewFolder),
  templates: listOf(items.template),
  trash: listOf(trashEntry),
  tombs: mapOf(moment),
  gtaskGone: listOf(items.goneGoogleTask),
  activity: listOf(items.activityEntry),
};

const plan = record<PlanDocument>(always, atTimes);

/**
 * Mends a plan from any source in place, so that it is what its types promise. Fields that are not known here are kept,
 * because a newer build may have written them.
 */
export function makeSound(incoming: IncomingPlan): asserts incoming is PlanDocument {
  plan.read(incoming);
}

/** Does the same, and returns whether anything had to be mended. */
export function mendPlan(incoming: IncomingPlan): boolean {
  return mendsAny(() => makeSound(incoming));
}

const kinds = new Map<string, Pick<Kind<unknown>, 'read'>>(Object.entries({ ...always, ...atTimes }));

/** Whether a sound plan is still sound after some changes. */
export function areSound(changes: PlanChanges, after: PlanDocument): boolean {
  let areKept = true;
  const wereMended = mendsAny(() => {
    for (const [key, change] of Object.entries(changes)) {
      const changed =
        change.kind === 'records'
          ? change.records.flatMap((sides) => ('is' in sides ? [sides.is] : []))
          : after[key as keyof PlanDocument];
      const kind = changed !== undefined && kinds.get(key);
      if (kind && kind.read(changed) !== changed) areKept = false;
    }
  });
  return areKept && !wereMended;
}
