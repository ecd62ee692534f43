import { currentTrash } from '#plan/changes/trash.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import { noCalendars } from '#plan/document/empty-plan.ts';
import { checkInDefaults } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { CheckInPrefs, SmartKeyword } from '#plan/document/settings-types.ts';
import { sortedBoardFolders } from '#plan/lists/folders.ts';
import { taskStages } from '#plan/tasks/task-queries.ts';
import { planTags } from './operations/tasks/tags.ts';

const inOrder = <Item extends { order: number }>(items: readonly Item[] = []): Item[] =>
  items.toSorted((a, b) => a.order - b.order);

/**
 * What can be read from the store by name, also by programs outside that read an open plan. A collection that the plan
 * lacks is read as an empty one. Reading changes nothing, except that entries that are too old leave the trash.
 */
export const planReads = {
  boardFolders: sortedBoardFolders,
  calendar: (plan: PlanDocument) => plan.calendar ?? noCalendars(),
  checkInPrefs: (plan: PlanDocument): Readonly<CheckInPrefs> => plan.settings.checkIns ?? checkInDefaults,
  checkIns: (plan: PlanDocument) => plan.checkIns ?? [],
  dashboards: (plan: PlanDocument) => plan.dashboards ?? [],
  /** The marks of all habits. */
  entries: (plan: PlanDocument) => plan.habitEntries ?? [],
  events: (plan: PlanDocument) => plan.events ?? [],
  filters: (plan: PlanDocument) => plan.filters ?? [],
  huddleSchedules: (plan: PlanDocument) => plan.settings.huddle?.schedules ?? [],
  lists: (plan: PlanDocument) => plan.lists ?? [],
  localSeries: (plan: PlanDocument) => plan.localSeries ?? [],
  notepads: (plan: PlanDocument) => plan.notepads ?? [],
  notes: (plan: PlanDocument) => plan.notes ?? [],
  pillarVisions: (plan: PlanDocument) => plan.pillarVisions ?? [],
  projects: (plan: PlanDocument) => plan.projects ?? [],
  recapRuns: (plan: PlanDocument) => plan.recapRuns ?? [],
  recaps: (plan: PlanDocument) => plan.recaps ?? [],
  shortcutFolders: (plan: PlanDocument) => plan.shortcutFolders ?? [],
  shortcuts: (plan: PlanDocument) => plan.shortcuts ?? [],
  smartKeywords: (plan: PlanDocument): readonly SmartKeyword[] => plan.settings.smartKeywords ?? [],
  spaces: (plan: PlanDocument) => plan.spaces ?? [],
  stages: taskStages,
  tags: planTags,
  templates: (plan: PlanDocument) => inOrder(plan.templates),
  trash(plan: PlanDocument): readonly TrashEntry[] {
    const trash = currentTrash(plan);
    if (plan.trash) plan.trash = trash;
    return trash;
  },
  viewFolders: (plan: PlanDocument) => inOrder(plan.viewFolders),
};
