import { emptyPlan } from '#plan/document/empty-plan.ts';
import { takeEveryRecord } from '#plan/document/every-record.ts';
import { schemaVersion } from '#plan/document/plan-constants.ts';
import type { IncomingPlan, PlanDocument } from '#plan/document/plan-document.ts';
import { makeSound } from '#plan/intake/plan-fields.ts';
import { movePlacementSettings } from '#plan/lists/lists-on-pages.ts';
import { findHomes } from '#plan/lists/orphaned-items.ts';
import * as boards from './boards.ts';
import * as collections from './collections.ts';
import { fillPlan } from './collections.ts';
import * as layouts from './layouts.ts';
import * as notes from './notes.ts';
import * as pages from './page-changes.ts';
import * as pillars from './pillars.ts';
import { addSamples } from './samples.ts';
import { once, type UpgradeStep } from './steps.ts';
import * as items from './tasks-and-habits.ts';
import { migrateTimeBlocks } from './zones.ts';

// Later steps rely on earlier ones, for example on the Inbox that takes in tasks, and on pages that become notes.
const steps: readonly UpgradeStep[] = [
  collections.giveDailyCloseItsHour,
  once('weeklyResetFilled', collections.completeWeeklyReset),
  collections.dropTimesOfUndoing,
  pillars.freeExperiences,

  once('tagsDefaulted', pages.hidePages('tags')),
  once('tagsRevealed', pages.showPage('tags')),
  pages.hideEmptyPages,

  items.mendTasks,
  items.mendHabits,
  items.turnMarksIntoEntries,
  items.startHabitsAtFirstEntry,

  layouts.giveLayoutsRows,
  layouts.dropOldBoxes,
  once('imagesFill', layouts.letPicturesFill),
  boards.giveLanesSlots,
  layouts.moveBoardViewsIntoBoxes,
  layouts.pickKeptShapes,
  layouts.giveRowsParts,
  layouts.renameHeaderBoxes,

  notes.fileTextsOfBoxes,
  once('sampleTaskMade', addSamples),
  once('phoneLayoutsRetired', layouts.keepBlocksOffThePhone),
  once('defaultNotepadMade', notes.addDefaultNotebook),
  notes.bindStandingPages,

  once('todayStarSortSet', pages.sortTodayByPins),
  once('blocksPageHiddenSet', pages.hidePages('blocks')),
  once('planPagesHiddenSet', pages.hidePages('dailyplan', 'looseends', 'someday')),
  once('planButtonsOffSet', pages.turnOffPlannerButtons),
  once('assignedBlockSet', pages.showAssignedOnToday),
  once('viewDatesSet', pages.followShownDays),
  once('todayOverdueOffSet', pages.dropOverdueStrip),
  once('tabsPlanOrderSet', pages.reorderTabs),

  notes.turnPagesIntoNotes,
  pages.keepOverdueOutOfTheWeek,
  layouts.dropRetiredBlocks,
  once('listBoxesToViewsSet', layouts.moveListBoxesIntoViews),
  items.nameImpact,
  boards.dissolvePillarLists,
  pillars.turnPillarLinksRound,
  pillars.flattenPillars,
  items.dropWorkMarks,
  boards.turnCommitmentIntoStatus,
  boards.dissolveGoalLists,
  boards.showListsOfProjects,
  once('notifyFollowsListSet', items.letTasksNotifyAsTheirBoard),
  once('everyRepeatRemindsSet', items.remindOfEveryRepeat),
  once('setAsideLeftInGoogle', items.leaveSetAsideInGoogle),
  collections.dropRepeatedEvents,

  // Only now is it certain on which boards notes lie, and what links can point to.
  findHomes,
  boards.putNotesInLanes,
  notes.pinNotesByBothNames,
  boards.unlinkGoogleLists,
  collections.mendShortcuts,
  migrateTimeBlocks,
  movePlacementSettings,
];

/** Thrown when a newer version has written a plan, which this version would damage. */
export class NewerPlanError extends Error {
  constructor() {
    super('A newer version of Orvane saved this plan. Reload to update — nothing here is lost.');
  }
}

/**
 * Upgrades a plan of any age to the current schema, in place, and returns it. A current plan is not changed.
 *
 * This has to happen before a store takes the plan, and after the clock preferences are set, because days depend on
 * them. Throws a `NewerPlanError`, and does not change the plan, when a newer version has written it.
 */
export function upgradePlan(plan: IncomingPlan): PlanDocument {
  if (plan.version > schemaVersion) throw new NewerPlanError();
  takeEveryRecord(plan);
  makeSound(plan);
  fillPlan(plan);
  for (const step of steps) step(plan);
  plan.version = schemaVersion;
  return plan;
}

/** The plan with which a new account begins. */
export function newPlan(): PlanDocument {
  return upgradePlan(emptyPlan());
}
