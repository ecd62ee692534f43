import { migrateTimeBlocks } from '#plan/calendar/zone-migration.ts';
import { emptyPlan } from '#plan/document/empty-plan.ts';
import { schemaVersion } from '#plan/document/plan-constants.ts';
import type { IncomingPlan, PlanDocument } from '#plan/document/plan-document.ts';
import { makeSound } from '#plan/intake/plan-fields.ts';
import { findHomes } from '#plan/lists/homes.ts';
import { movePlacementSettings } from '#plan/lists/placement.ts';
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

// Later steps rely on what earlier ones made: the Inbox that takes tasks in, pages that become notes.
const steps: readonly UpgradeStep[] = [
  collections.giveDailyCloseItsHour,
  once('weeklyResetFilled', collections.completeWeeklyReset),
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
  once('notifyFollowsListSet', items.letTasksNotifyAsTheirBoard),
  collections.dropRepeatedEvents,

  // Only now is it settled on which boards notes lie, and what links can point to.
  findHomes,
  boards.putNotesInLanes,
  notes.pinNotesByBothNames,
  boards.unlinkGoogleLists,
  collections.mendShortcuts,
  migrateTimeBlocks,
  movePlacementSettings,
];

/** Says that a newer version has written a plan, which this one would damage. */
export class NewerPlanError extends Error {
  constructor() {
    super('A newer version of Orvane saved this plan. Reload to update — nothing here is lost.');
  }
}

/**
 * Brings a plan of any age to the current schema, in place, and gives it back; a plan that is current stays as it is.
 *
 * It has to happen before a store takes the plan. Days are read by the clock preferences in force.
 * Fails with a `NewerPlanError`, and leaves the plan as it is, where a newer version has written it.
 */
export function upgradePlan(plan: IncomingPlan): PlanDocument {
  if (plan.version > schemaVersion) throw new NewerPlanError();
  makeSound(plan);
  fillPlan(plan);
  for (const step of steps) step(plan);
  plan.version = schemaVersion;
  return plan;
}

/** The plan that a new account begins with. */
export function newPlan(): PlanDocument {
  // The reviews that come with it are made for a plan that knows of none.
  const { recaps: _, ...plan } = emptyPlan();
  return upgradePlan(plan);
}
