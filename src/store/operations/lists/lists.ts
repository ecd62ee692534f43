import type { BoardRef } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { orderAfter } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { appendLane } from '#plan/boards/lanes.ts';
import type { BoardEntry, Lane, PlanList, TaskDefaults } from '#plan/document/board-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { goalOfTask, projectOfTask } from '#plan/goals/pillars.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';
import { captureList, ensureInbox } from '#plan/lists/inbox.ts';
import { legacyHiddenPlaces, listPlacement } from '#plan/lists/lists-on-pages.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a new list can be given. */
export interface ListOptions {
  pillarId?: string | null | undefined;
  goalId?: string | null | undefined;
  projectId?: string | null | undefined;
  servesGoalId?: string | null | undefined;
  glyph?: string | undefined;
  hue?: number | undefined;
  folderId?: string | null | undefined;
  taskDefaults?: TaskDefaults | null | undefined;
  /** Keeps it out of the pages that gather items from everywhere. */
  excludeFromViews?: boolean | undefined;
  /** One column for each name. */
  laneNames?: readonly string[] | undefined;
}

/** Keeps a new list out of the pages that gather items. Pages for which the lists are picked don't show it anyway. */
function keepOutOfViews(store: PlanStore, listId: string): void {
  const placements = { ...store.data.settings.placeLists };
  for (const place of legacyHiddenPlaces({ excludeFromViews: true })) {
    const { mode, ids } = listPlacement(store.data, place);
    if (mode !== 'pick') placements[place] = { mode: 'out', ids: [...ids, listId] };
  }
  store.data.settings.placeLists = placements;
}

/** Sets an optional mark on a record, or removes it. */
function setMark<Mark extends string>(
  record: { [Field in Mark]?: true } | undefined,
  mark: Mark,
  on: boolean,
): void {
  if (on && record) record[mark] = true;
  else delete record?.[mark];
}

/** Which lists and other boards there are. */
export const listReads = {
  /** The boards in sidebar order. */
  boards(this: PlanStore, includeHidden = false): BoardEntry[] {
    return listBoards(this.data, { includeHidden });
  },

  /** The board that a task belongs to: its goal, else its project, else its list. */
  boardOf(this: PlanStore, taskId: string): BoardRef | undefined {
    const task = recordById(this.data.tasks, taskId);
    if (!task) return undefined;
    const goalId = goalOfTask(this.data, task);
    if (goalId) return { kind: 'goal', id: goalId };
    const project = projectOfTask(this.data, task);
    return project ? { kind: 'project', id: project.id } : { kind: 'list', id: task.listId };
  },

  /** The lists that the person made. */
  visibleLists(this: PlanStore): PlanList[] {
    return this.data.lists.filter((list) => !list.isDefault);
  },
};

/** Making and changing lists, and where new tasks go. */
export const listOperations = {
  /** The list to which quick capture adds tasks; a plan without any list gets an Inbox. */
  inbox(this: PlanStore): PlanList {
    return captureList(this.data) ?? this.edit(ensureInbox(this.data));
  },

  /** The list for a new task that names none: the first of the space that the person looks at, else the Inbox. */
  taskHome(this: PlanStore): PlanList {
    const space = currentSpaceId();
    if (!space) return this.inbox();
    const [first] = this.data.lists
      .filter((list) => list.spaceId === space && !list.goalId && !list.isDefault)
      .filter((list) => !list.archivedAt && !list.someday)
      .sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
    return first ?? this.inbox();
  },

  /** Makes a list; its name gets a number when another board has it. */
  addList(this: PlanStore, name: string, options: ListOptions = {}): PlanList {
    const { glyph, hue, folderId, taskDefaults, servesGoalId, laneNames, goalId } = options;
    const spaceId = goalId ? undefined : currentSpaceId();
    const list: PlanList = {
      id: this.id('l'),
      name: this.freeName('board', name),
      pillarId: servesGoalId ? null : (options.pillarId ?? null),
      goalId: goalId ?? null,
      projectId: options.projectId ?? null,
      isDefault: false,
      isInbox: false,
      order: orderAfter(this.data.lists),
      createdAt: todayKey(),
      ...(glyph && { glyph }),
      ...(hue !== undefined && { hue }),
      ...(folderId && { folderId }),
      ...(taskDefaults && Object.keys(taskDefaults).length > 0 && { taskDefaults }),
      ...(servesGoalId && { servesGoalId }),
      ...(spaceId && { spaceId }),
    };
    if (laneNames?.length) {
      list.lanes = laneNames.reduce<Lane[]>(
        (lanes, laneName) => appendLane(lanes, this.id('ln'), laneName),
        [],
      );
    }
    this.data.lists.push(list);
    if (options.excludeFromViews) keepOutOfViews(this, list.id);
    if (!goalId) {
      trackEvent('board_created', undefined, { type: 'list', id: list.id });
      this.milestone('first_board');
    }
    return list;
  },

  /**
   * Renames a list, unless another board has the name. The hidden list of a goal or project is named by its owner, not
   * here.
   */
  renameList(this: PlanStore, id: string, typedName: string): void {
    const list = this.edit('lists', id);
    const name = typedName.trim();
    if (!list || !name || (list.isDefault && !list.isInbox)) return;
    if (!list.isInbox && this.nameRefused('board', name, id, list.name)) return;
    list.name = name;
  },

  describeList(this: PlanStore, id: string, text: string): void {
    const list = this.edit('lists', id);
    const description = text.trim();
    if (!list || description === (list.description ?? '')) return;
    assignChanges(list, { description: description || undefined });
  },

  /** Changes what new tasks of a list start with; empty values are dropped. */
  setTaskDefaults(this: PlanStore, id: string, changes: Changes<TaskDefaults>): void {
    const list = this.edit('lists', id);
    if (!list) return;
    const given = Object.entries({ ...list.taskDefaults, ...changes }).filter(([, value]) => value);
    list.taskDefaults = given.length ? Object.fromEntries(given) : null;
  },

  /** Makes a list the one that quick capture fills. */
  setCaptureBoard(this: PlanStore, id: string): void {
    const next = this.edit('lists', id);
    if (!next) return;
    for (const list of this.data.lists) if (list !== next && list.isCapture) delete this.edit(list).isCapture;
    next.isCapture = true;
  },

  /** Puts a list into Someday, or takes it out. The Inbox can't go there, because new tasks would go with it. */
  setListSomeday(this: PlanStore, id: string, on: boolean): void {
    const list = this.edit('lists', id);
    if (!list || list.isInbox || Boolean(list.someday) === on) return;
    this.checkpoint(on ? 'List moved to Someday' : 'List made active');
    setMark(list, 'someday', on);
  },

  /** Shows a list on its own page only, or everywhere. */
  setListSecluded(this: PlanStore, id: string, on: boolean): void {
    setMark(this.edit('lists', id), 'secluded', on);
  },

  /** Shows a notebook on its own page only, or everywhere. */
  setNotebookSecluded(this: PlanStore, id: string, on: boolean): void {
    setMark(this.edit('notepads', id), 'secluded', on);
  },

  /** Leaves a list out of the balance of pillars, or counts it. */
  setListOffBalance(this: PlanStore, id: string, on: boolean): void {
    setMark(this.edit('lists', id), 'offBalance', on);
  },
};
