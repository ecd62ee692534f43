import { listFeatures } from '#plan/boards/board-features.ts';
import type { GooglePush } from '#plan/calendar/google-tasks-fields.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { RuleGroup } from '#plan/document/rule-types.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { StoreCore } from '#store/store-core.ts';
import type { Picker } from './picker.ts';
import { makeEvent, makeNote, makeTask } from './plans.ts';

type Operations = Omit<PlanStore, keyof StoreCore>;
type Methods = {
  [Name in keyof Operations]: Operations[Name] extends (...args: never[]) => unknown ? Name : never;
}[keyof Operations];
type Method<Name extends Methods> = Extract<Operations[Name], (...args: never[]) => unknown>;

/** Methods that only other operations call. */
type Parts =
  | 'applyTaskDefaults'
  | 'dropSeries'
  | 'dropUntouchedNext'
  | 'fillSeries'
  | 'mirrorStage'
  | 'pruneShortcuts'
  | 'releasePages'
  | 'spawnNext';

/** A method that returns nothing must be there to change the plan. */
type Changing = {
  [Name in Methods]: ReturnType<Method<Name>> extends void ? Name : never;
}[Methods];

type Calls = { [Name in Exclude<Changing, Parts>]: (pick: Picker) => Parameters<Method<Name>> } & {
  [Name in Methods]?: (pick: Picker) => Parameters<Method<Name>>;
};

const nothing = (): [] => [];
const aText = (pick: Picker): [string] => [pick.text()];
const aTask = (pick: Picker): [string] => [pick.id('tasks')];
const aTaskAndText = (pick: Picker): [string, string] => [pick.id('tasks'), pick.text()];
const aGoal = (pick: Picker): [string] => [pick.id('goals')];
const aHabit = (pick: Picker): [string] => [pick.id('habits')];
const aPillar = (pick: Picker): [string] => [pick.id('pillars')];
const aNote = (pick: Picker): [string] => [pick.id('notes')];
const aListAndFlag = (pick: Picker): [string, boolean] => [pick.id('lists'), pick.flag()];
const anEvent = (pick: Picker): [string] => [pick.id('events')];
/** Days of repeating events are only deleted by `skipLocalCopy`, as others come back when the event changes. */
const aSingleEvent = (pick: Picker): [string] => [
  pick.idIn(pick.plan.events.filter(({ seriesId }) => !seriesId)),
];
const anEventAndFlag = (pick: Picker): [string, boolean] => [pick.id('events'), pick.flag()];
const aRecap = (pick: Picker): [string] => [pick.id('recaps')];
const aShortcut = (pick: Picker): [string] => [pick.id('shortcuts')];
const aView = (pick: Picker): [string] => [pick.id('dashboards')];
const aLane = (pick: Picker) => pick.lane();
const aStage = (pick: Picker): [string] => [pick.of('stage-inbox', 'stage-review', 'stage-done')];
const aSource = (pick: Picker): string => pick.idIn(pick.plan.calendar.sources);
const aSomedayColumn = (pick: Picker): string => pick.idIn(pick.plan.settings.goalsSomeday?.columns);

const aComment = (pick: Picker): ['task', taskId: string, commentId: string] => {
  const task = pick.plan.tasks.find(({ comments }) => comments?.length);
  return ['task', task?.id ?? 'gone', pick.idIn(task?.comments)];
};

/** The records that are shown, the one that is dragged, and where it is dropped. */
const aDrag = (
  pick: Picker,
  collection: 'filters' | 'goals' | 'pillars' | 'pillarVisions' | 'tasks',
): [shownIds: string[], movedId: string, index: number] => {
  const shown = pick.ids(collection);
  return [shown, pick.of(shown[0] ?? '', shown.at(-1) ?? ''), pick.below(4)];
};

const aPage = (pick: Picker): string =>
  pick.flag() ? pick.of('today', 'week', 'notes') : pick.board().join(':');

const aStep = (pick: Picker): [taskId: string, stepId: string] => {
  const task = pick.plan.tasks.find(({ steps }) => steps?.length);
  return [task?.id ?? 'gone', pick.idIn(task?.steps)];
};

const aSection = (pick: Picker): [notebookId: string, sectionId: string] => {
  const id = pick.id('notepads');
  return [id, pick.idIn(pick.plan.notepads.find((notebook) => notebook.id === id)?.sections)];
};

const aRecapStep = (pick: Picker): [recapId: string, stepId: string] => {
  const id = pick.id('recaps');
  return [id, pick.idIn(pick.plan.recaps.find((recap) => recap.id === id)?.steps)];
};

const aBlock = (pick: Picker): [layoutId: string, blockId: string] => {
  const id = pick.id('dashboards');
  const rows = pick.plan.dashboards.find((layout) => layout.id === id)?.rows ?? [];
  return [id, pick.idIn(rows.flatMap((row) => row.columns.flatMap(({ blocks }) => blocks)))];
};

const aRule = (pick: Picker): RepeatRule => ({
  unit: pick.of('day', 'week', 'month', 'year'),
  n: 1 + pick.below(2),
  from: pick.of('scheduled', 'completed'),
  count: pick.of(null, 2, 5),
});

const aFilter = (): RuleGroup => ({
  id: 'root',
  match: 'all',
  rules: [{ id: 'c1', field: 'day', op: 'within', value: 'today' }],
});

const taskChanges = (pick: Picker): Changes<Task> =>
  pick.of<Changes<Task>>(
    { title: pick.text() },
    { scheduledFor: pick.day(), scheduledStart: pick.of(null, '09:00') },
    { scheduledFor: null },
    { listId: pick.present('lists'), goalId: pick.of(null, pick.present('goals') ?? null) },
    { note: pick.text(), impact: pick.of('high', 'low') },
    { deadline: pick.day(), remindAt: `${pick.day()}T09:00`, tags: ['home'] },
    { noteId: undefined, repeat: aRule(pick) },
  );

const goalChanges = (pick: Picker): Changes<Goal> =>
  pick.of<Changes<Goal>>(
    { status: pick.of('active', 'dormant', 'achieved', 'released') },
    { targetDate: pick.day(), horizon: undefined },
    { why: pick.text(), pillarId: pick.id('pillars') },
  );

const aGooglePush = (pick: Picker): GooglePush => ({
  localId: pick.id('tasks'),
  fields: { title: pick.text(), notes: '', due: null, status: pick.of('completed', 'needsAction') },
});

const eventFields = (pick: Picker) => ({
  title: pick.text(),
  date: pick.day(),
  start: pick.of(null, '08:00'),
  end: '09:30',
});

/**
 * How each operation of the plan store is called at random.
 *
 * An operation that returns nothing must be listed here. One that changes the plan and returns something should be.
 */
export const storeOperations: Calls = {
  abandonRecapRun: (pick) => [pick.id('recapRuns')],
  addAssignee: aText,
  addBlock: (pick) => {
    const [layoutId] = aBlock(pick);
    const layout = pick.plan.dashboards.find(({ id }) => id === layoutId);
    return [layoutId, pick.idIn(layout?.rows[0]?.columns), pick.of('text', 'items', 'tabs')];
  },
  addBoardFolder: (pick) => [pick.text(), pick.of(null, pick.present('boardFolders'))],
  addCheckIn: (pick) => ['task', pick.id('tasks'), pick.of('morning', 'own')],
  addColumn: (pick) => {
    const [layoutId] = aBlock(pick);
    return [layoutId, pick.idIn(pick.plan.dashboards.find(({ id }) => id === layoutId)?.rows)];
  },
  addComment: (pick) => [pick.of('task', 'note'), pick.flag() ? pick.id('tasks') : pick.id('notes'), 'Hello'],
  addDashboard: aText,
  addGoal: (pick) => [{ title: pick.text(), pillarId: pick.present('pillars') ?? null }],
  addHabit: (pick) => [pick.text(), { pillarId: pick.present('pillars') ?? null }],
  addHuddleSchedule: nothing,
  addIcsSource: (pick) => [pick.text(), 'https://example.com/calendar.ics'],
  addLane: (pick) => [...pick.board(), pick.text(), pick.of('main', 'band')],
  addLayout: (pick) => [aPage(pick)],
  addList: (pick) => [pick.text(), { laneNames: pick.of(undefined, ['Now', 'Later']) }],
  addLocalEvent: (pick) => [eventFields(pick)],
  addLocalSeries: (pick) => [{ ...eventFields(pick), recurrence: ['RRULE:FREQ=WEEKLY;COUNT=3'] }],
  addNote: (pick) => [{ title: pick.text(), body: pick.text() }],
  addNotepad: aText,
  addPage: aSection,
  addPillar: aText,
  addPillarGroup: aText,
  addPillarVision: aPillar,
  addProject: (pick) => [pick.text(), pick.id('pillars'), { goalId: pick.present('goals') ?? null }],
  addRecap: (pick) => [pick.text(), 'weekly'],
  addRecapStep: (pick) => [pick.id('recaps'), pick.of('goals', 'waiting')],
  addRow: aView,
  addRuleLane: (pick) => [...pick.board(), pick.of('today', 'done', 'default', 'filter', null)],
  addSection: (pick) => [pick.id('notepads'), pick.text()],
  addShortcut: (pick) => (pick.flag() ? ['link', 'https://example.com'] : ['list', pick.id('lists')]),
  addShortcutFolder: aText,
  addSmartKeyword: (pick) => [pick.text(), ...pick.board()],
  addSomedayColumn: aText,
  addSpace: aText,
  addStage: (pick) => [pick.text(), 10],
  addStarterText: (pick) => pick.board(),
  addStep: aTaskAndText,
  addTagTo: (pick) => ['task', pick.id('tasks'), pick.of('home', 'home/garden')],
  addTask: (pick) => [pick.text(), taskChanges(pick)],
  addTimeBlock: (pick) => [{ name: pick.text(), date: pick.day(), start: '09:00', end: '10:00' }],
  addToMeasure: (pick) => [pick.id('goals'), 2],
  addViewFolder: aText,
  adoptSharedNote: (pick) => [pick.id('notes'), ...aSection(pick), { title: pick.text(), body: 'Shared' }],
  adoptSharedTask: (pick) => [pick.id('tasks'), ...pick.board(), { title: pick.text() }],
  applyDestination: (pick) => {
    const id = pick.id('lists');
    return [pick.id('tasks'), { kind: 'list', id, listId: id, name: '' }];
  },
  applyGtaskPlan: (pick) => {
    const task = { title: pick.text(), note: '', scheduledFor: pick.day(), done: pick.flag() };
    const adopt = [{ ...task, gtask: { id: pick.of('g1', 'g2'), title: task.title } }];
    const plan = { local: [], push: [], adopt, release: pick.ids('tasks'), clashes: [], drop: [] };
    return ['list', pick.id('lists'), plan];
  },
  applyMove: (pick) => {
    const status = pick.of('open', 'done', 'released');
    const move = pick.of(
      { scheduledFor: pick.day(), shortlisted: true },
      { listId: pick.id('lists'), status },
      { goalId: pick.id('goals'), pillarId: pick.id('pillars'), deadline: pick.day() },
    );
    return [pick.id('tasks'), { label: 'Moved', ...move }];
  },
  applySharedLook: (pick) => [
    ...pick.board(),
    [{ id: 'ln-shared', name: pick.text(), order: 0, done: pick.flag() }],
    { shape: pick.of('list', 'columns') },
  ],
  archiveBoard: (pick) => [...pick.board(), pick.flag()],
  beginGtaskWrite: (pick) => [aGooglePush(pick), 'google-list'],
  bringToToday: (pick) => [pick.ids('tasks')],
  clearCalendarError: nothing,
  clearPhoneLayout: (pick) => [aPage(pick)],
  closeReminder: (pick) => [
    {
      kind: 'task',
      objectId: pick.id('tasks'),
      key: `task:${pick.id('tasks')}:2026-03-04`,
      date: '2026-03-04',
      fireAt: 540,
    },
  ],
  commitWeek: (pick) => [pick.of('2026-03-02', '2026-03-09')],
  completeElsewhere: (pick) => [pick.id('tasks'), null, null],
  completeEvent: anEvent,
  completeReminded: aTask,
  convertBoard: (pick) => [...pick.board(), pick.of('list', 'goal', 'project')],
  decideGtaskCopies: (pick) => [pick.flag()],
  declareTag: aText,
  deleteAssignee: (pick) => [pick.idIn(pick.plan.settings.assignees)],
  deleteBoardFolder: (pick) => [pick.id('boardFolders')],
  deleteComment: aComment,
  deleteDashboard: aView,
  deleteFilter: (pick) => [pick.id('filters')],
  deleteFromTrash: (pick) => [pick.id('trash')],
  deleteGoal: aGoal,
  deleteHabit: aHabit,
  deleteLane: aLane,
  deleteLaneWith: (pick) => [...pick.lane(), pick.of({ remove: true }, { move: pick.lane()[2] })],
  deleteList: (pick) => [pick.id('lists'), pick.of(null, pick.id('lists')), pick.of(null, pick.id('lists'))],
  deleteLocalEvent: aSingleEvent,
  deleteLocalSeries: (pick) => [pick.id('localSeries')],
  deleteNote: aNote,
  deleteNotepad: (pick) => [pick.id('notepads')],
  deletePage: aNote,
  deletePillar: aPillar,
  deletePillarGroup: (pick) => [pick.idIn(pick.plan.settings.pillarGroups)],
  deletePillarVision: (pick) => [pick.id('pillarVisions')],
  deleteProject: (pick) => [pick.id('projects')],
  deleteRecap: aRecap,
  deleteSection: aSection,
  deleteShortcutFolder: (pick) => [pick.id('shortcutFolders')],
  deleteSomedayColumn: (pick) => [aSomedayColumn(pick), pick.of({ remove: true }, { move: null })],
  deleteSpace: (pick) => [pick.id('spaces')],
  deleteStage: aStage,
  deleteTag: (pick) => [pick.of('home', 'home/garden')],
  deleteTask: aTask,
  deleteTasksOfEvent: anEvent,
  deleteTemplate: (pick) => [pick.id('templates')],
  deleteTimeBlock: (pick) => [pick.id('timeBlocks'), pick.of(undefined, pick.day())],
  deleteViewFolder: (pick) => [pick.id('viewFolders')],
  describeList: (pick) => [pick.id('lists'), pick.text()],
  disconnectCalendar: nothing,
  dropGtaskGone: (pick) => [pick.id('gtaskGone')],
  dropTaskOnDay: (pick) => [pick.id('tasks'), pick.day()],
  duplicateAsView: (pick) => [{ target: aPage(pick) }, pick.text()],
  duplicateLayout: aView,
  duplicateList: (pick) => [pick.id('lists'), { tasks: pick.flag() }],
  editComment: (pick) => [...aComment(pick), pick.text()],
  editDashboard: (pick) => [
    pick.id('dashboards'),
    (layout) => {
      layout.rows = layout.rows.toReversed();
    },
  ],
  editableDefault: (pick) => [aPage(pick)],
  emptyTrash: nothing,
  endGtaskWrite: (pick) => {
    const google = { id: pick.of('g1', 'g2'), updated: '2026-03-04T10:00:00.000Z' };
    return [aGooglePush(pick), 'google-list', google];
  },
  endSeries: aTask,
  ensureLane: (pick) => [...pick.board(), 'ln-new', 'main'],
  ensureViewSkeleton: nothing,
  fileNewNote: (pick) => [pick.id('notes'), pick.of(undefined, aSection(pick)[0])],
  fileNote: (pick) => {
    const [notebook, section] = aSection(pick);
    return [pick.id('notes'), pick.of(null, notebook), section];
  },
  fileTaskUnder: (pick) => [pick.id('tasks'), 'goal', pick.id('goals')],
  fileView: (pick) => [pick.id('dashboards'), pick.of(null, pick.id('viewFolders'))],
  fillLocalSeries: nothing,
  findMissedGtasks: (pick) => ['google-list', pick.of([], [{ id: 'g3', title: pick.text() }])],
  finishRecapRun: (pick) => [pick.id('recapRuns'), pick.text()],
  followLinkedEvents: nothing,
  forgetDeletedGtasks: (pick) => [
    [{ id: pick.of('g1', 'g3'), deleted: true, updated: new Date().toISOString() }],
  ],
  forgetGtaskSync: (pick) => ['list', pick.id('lists')],
  forkPhoneLayout: (pick) => [aPage(pick)],
  graduateHabit: aHabit,
  gtaskReplaced: (pick) => [pick.id('tasks'), 'g1'],
  healRowCopies: (pick) => pick.board(),
  keepBlockConfig: (pick) => [...aBlock(pick), { body: pick.text() }],
  keepMovedApart: (pick) => [[pick.id('tasks')]],
  keepTrackingHabit: aHabit,
  linkCalendar: (pick) => [aSource(pick), { kind: 'list', id: pick.id('lists') }, pick.flag()],
  keepLocalCopy: (pick) => [seriesCopyId(pick.id('localSeries'), '2027-07-05')],
  linkTaskToEvent: (pick) => [pick.id('tasks'), pick.id('events')],
  logTime: (pick) => [{ title: pick.text(), day: pick.day(), minutes: 20 }],
  makeLocalSeries: (pick) => [pick.id('events'), ['RRULE:FREQ=DAILY;COUNT=2']],
  markGtaskGoneSent: (pick) => [pick.ids('gtaskGone')],
  markGtaskSynced: (pick) => ['list', pick.id('lists'), '2026-03-04T10:00:00.000Z'],
  markNotified: (pick) => [`task:${pick.id('tasks')}:${pick.day()}`],
  markReviewed: aTask,
  markSynced: (pick) => [pick.of(null, 'ann@example.com')],
  mergeComments: (pick) => {
    const comment = { id: 'cm-other', at: '2026-03-04T09:00:00.000Z', by: { name: 'Bob' }, text: 'Hi' };
    return ['task', pick.id('tasks'), [comment], undefined];
  },
  mergeTwinTasks: nothing,
  moveDashboard: (pick) => [pick.id('dashboards'), pick.below(4)],
  moveGoal: (pick) => [pick.id('goals'), pick.of('goal', 'dream', 'achieved'), pick.id('goals')],
  moveHabit: (pick) => [pick.id('habits'), pick.of(-1, 1)],
  moveHabitToBoard: (pick) => [pick.id('habits'), ...pick.board()],
  moveLane: (pick) => [...pick.lane(), pick.of(-1, 1)],
  moveLaneToSlot: (pick) => [...pick.lane(), pick.of('main', 'band')],
  moveNotepad: (pick) => [pick.id('notepads'), pick.below(3)],
  movePage: (pick) => [pick.id('notes'), aSection(pick)[1], pick.below(3)],
  movePillarGroup: (pick) => [pick.idIn(pick.plan.settings.pillarGroups), pick.below(3)],
  moveRecapStep: (pick) => [...aRecapStep(pick), pick.of(-1, 1)],
  moveSection: (pick) => [...aSection(pick), pick.below(3)],
  moveShortcut: (pick) => [pick.id('shortcuts'), pick.of(null, pick.id('shortcutFolders'))],
  moveSomedayColumn: (pick) => [aSomedayColumn(pick), pick.of(-1, 1)],
  moveStage: (pick) => [...aStage(pick), pick.below(5)],
  moveStep: (pick) => [...aStep(pick), pick.of(-1, 1)],
  moveTaskToList: (pick) => [pick.id('tasks'), pick.id('lists')],
  moveTimeBlock: (pick) => {
    const to = { date: pick.day(), start: '11:00', end: '12:00' };
    return [pick.id('timeBlocks'), pick.day(), to, pick.of('all', 'one')];
  },
  moveToDay: (pick) => [pick.ids('tasks'), pick.of(null, pick.day())],
  moveViewFolder: (pick) => [pick.id('viewFolders'), pick.below(3)],
  noteEvent: (pick) => [pick.of('done', 'moved', 'deleted'), { id: pick.id('events'), from: pick.day() }],
  noteGtaskCopies: (pick) => [[{ id: pick.of('g1', 'g3'), task: pick.id('tasks') }], 'google-list'],
  noteHuddle: () => ['week'],
  noteOnRecapRun: (pick) => [pick.id('recapRuns'), pick.text()],
  patchEvent: (pick) => [pick.id('events'), pick.of({ date: pick.day() }, { title: pick.text() })],
  pauseHabit: (pick) => [pick.id('habits'), pick.of('week', 'forever')],
  placeInSidebar: (pick) => {
    const shown = [...pick.ids('lists'), ...pick.ids('goals')];
    return [...pick.board(), pick.of(null, pick.id('boardFolders')), shown, pick.below(4)];
  },
  placeLane: (pick) => [...pick.lane(), pick.lane()[2], pick.flag()],
  promoteStep: aStep,
  pruneCheckIns: nothing,
  pushTaskWith: (pick) => [pick.id('tasks'), pick.day(), '15:00'],
  recordDecision: (pick) => [pick.id('recapRuns'), 'goals', pick.id('goals'), 'kept'],
  relinkGtasks: (pick) => ['list', pick.id('lists'), [{ id: pick.of('g1', 'g3'), title: pick.text() }]],
  releaseHabit: aHabit,
  releaseSharedTask: aTask,
  releaseTask: aTaskAndText,
  removeActivity: (pick) => [pick.id('activity')],
  removeCheckIn: (pick) => [pick.id('checkIns')],
  removeHeaderItems: nothing,
  removeHuddleSchedule: (pick) => [pick.idIn(pick.plan.settings.huddle?.schedules)],
  removeIcsSource: (pick) => [aSource(pick)],
  removeRecapStep: aRecapStep,
  removeRetiredPlayBlocks: nothing,
  removeShortcut: aShortcut,
  removeSmartKeyword: aText,
  removeStep: aStep,
  removeTagFrom: (pick) => ['task', pick.id('tasks'), pick.of('home', 'home/garden')],
  renameBoard: (pick) => [...pick.board(), pick.text()],
  renameGoal: (pick) => [pick.id('goals'), pick.text()],
  renameLane: (pick) => [...pick.lane(), pick.text()],
  renameList: (pick) => [pick.id('lists'), pick.text()],
  renamePillar: (pick) => [pick.id('pillars'), pick.text()],
  renamePillarGroup: (pick) => [pick.idIn(pick.plan.settings.pillarGroups), pick.text()],
  renameProject: (pick) => [pick.id('projects'), pick.text()],
  renameSection: (pick) => [...aSection(pick), pick.text()],
  renameShortcut: (pick) => [pick.id('shortcuts'), pick.text()],
  renameShortcutFolder: (pick) => [pick.id('shortcutFolders'), pick.text()],
  renameSomedayColumn: (pick) => [aSomedayColumn(pick), pick.text()],
  renameTag: (pick) => [pick.of('home', 'home/garden'), pick.of('house', 'home/yard')],
  renameTemplate: (pick) => [pick.id('templates'), pick.text()],
  reorderFilter: (pick) => aDrag(pick, 'filters'),
  reorderGoal: (pick) => aDrag(pick, 'goals'),
  reorderOrdered: (pick) => [pick.plan.tasks, ...aDrag(pick, 'tasks')],
  reorderPillar: (pick) => aDrag(pick, 'pillars'),
  reorderPillarVision: (pick) => aDrag(pick, 'pillarVisions'),
  reorderShortcut: (pick) => [pick.id('shortcuts'), pick.of(-1, 1)],
  reorderSomedayColumn: (pick) => [aSomedayColumn(pick), aSomedayColumn(pick)],
  replaceEventWindow: (pick) => {
    const fetched = makeEvent(pick.text(), pick.day(), { id: pick.of('ev-1', 'ev-2') });
    return ['2026-03-01', '2026-03-31', [fetched], ['home']];
  },
  resetDefaultLayout: (pick) => [aPage(pick)],
  resetPhoneLayout: (pick) => [aPage(pick)],
  restoreAgentChange: (pick) => [
    {
      before: { tasks: [makeTask(pick.text(), { id: pick.id('tasks') })], notes: [makeNote('Back')] },
      created: [{ kind: 'task', id: pick.id('tasks') }],
      habitEntries: { keys: [{ habitId: pick.id('habits'), date: pick.day() }], before: [] },
    },
  ],
  restoreEvents: (pick) => [[makeEvent(pick.text(), pick.day(), { id: 'ev-back' })]],
  restoreLocalCopy: (pick) => [pick.id('events'), { title: pick.text(), date: pick.day() }],
  restorePlan: (pick) => {
    const backup = structuredClone(pick.plan);
    const [task] = backup.tasks.splice(pick.below(2), 2);
    if (task) backup.tasks.push({ ...structuredClone(task), id: 't-kept' }, { ...task, title: pick.text() });
    backup.notes.reverse();
    backup.habitEntries = [];
    return [backup];
  },
  restoreFromTrash: (pick) => [pick.id('trash')],
  restoreTask: aTask,
  restoreIcsSource: (pick) => {
    const source = { id: 'ics-back', name: 'Club', hue: 0, enabled: true, ics: 'https://example.com/club' };
    return [{ source, events: [], at: pick.below(2) }];
  },
  resumeHabit: aHabit,
  retireListBlocks: nothing,
  revealEarnedViews: nothing,
  runTemplate: (pick) => [pick.id('templates'), pick.day(), pick.present('lists')],
  saveFilter: (pick) => [pick.text(), pick.of('is:open', 'is:done')],
  saveTemplate: (pick) => [pick.text(), pick.plan.tasks.slice(0, 2)],
  scheduleForDay: (pick) => [pick.id('tasks'), pick.day(), pick.of(null, '10:00')],
  scheduleTask: (pick) => [pick.id('tasks'), pick.of(null, pick.day()), pick.of(null, '09:00')],
  sequenceTasks: (pick) => [pick.ids('tasks')],
  setActiveLayout: (pick) => [aPage(pick), pick.of(null, pick.id('dashboards'))],
  setBlockConfig: (pick) => [aBlock(pick)[1], { body: pick.text() }],
  setBoardBand: (pick) => [...pick.board(), 'band', pick.flag()],
  setBoardBandState: (pick) => [...pick.board(), 'band', pick.of('off', 'open', 'folded')],
  setBoardCalendar: (pick) => [...pick.board(), pick.of(null, aSource(pick))],
  setBoardDeadline: (pick) => [...pick.board(), pick.day()],
  setBoardFeature: (pick) => [...pick.board(), pick.idIn(listFeatures), pick.flag()],
  setBoardGlyph: (pick) => [...pick.board(), pick.text()],
  setBoardHeight: (pick) => [...pick.board(), pick.of('page', 'screen')],
  setBoardHome: (pick) => {
    const kind = pick.of('goal', 'pillar', 'none');
    return ['list', pick.id('lists'), { kind, id: pick.id(kind === 'goal' ? 'goals' : 'pillars') }];
  },
  setBoardHue: (pick) => [...pick.board(), pick.of(null, 120)],
  setBoardNotify: (pick) => [...pick.board(), pick.of(null, true)],
  setBoardPart: (pick) => [...pick.board(), pick.of('milestones', 'progress'), pick.flag()],
  setBoardShape: (pick) => [...pick.board(), pick.of('list', 'columns')],
  setBoardShow: (pick) => {
    const [kind, id] = pick.board();
    return [id, kind, pick.of('show', 'hide', 'auto')];
  },
  setBoardSide: (pick) => [pick.board()[1], pick.of('do', 'plan', 'both')],
  setBoardWhy: (pick) => [...pick.board(), pick.text()],
  setBoardWidth: (pick) => [...pick.board(), pick.of('fit', 'wide')],
  setCalendarSources: (pick) => {
    const source = { id: pick.of('home', 'work'), name: pick.text(), hue: 0, enabled: true };
    return [[source]];
  },
  setCapacity: (pick) => [pick.of('2026-03-02', '2026-03-09'), 5],
  setCaptureBoard: (pick) => [pick.id('lists')],
  setCheckInPrefs: (pick) => [{ enabled: pick.flag() }],
  setDoneLane: aLane,
  setEventDone: anEventAndFlag,
  setEventHidden: anEventAndFlag,
  setEventPinned: anEventAndFlag,
  setFeltMet: (pick) => [pick.id('goals'), pick.flag()],
  setGeneralSchedule: () => [{ dayFrom: '09:00' }],
  setGoalCurrent: (pick) => [pick.id('goals'), pick.flag() || 3],
  setGoalMilestones: (pick) => {
    const milestone = { id: 'ms-1', title: pick.text(), date: null, value: null, done: false };
    return [pick.id('goals'), pick.of(null, [milestone])];
  },
  setGoalPinned: (pick) => [pick.id('goals'), pick.flag()],
  setGtaskList: (pick) => ['list', pick.id('lists'), pick.of(null, 'google-list')],
  setHabitBand: (pick) => [pick.id('habits'), pick.of(null, 'ln-band')],
  setHabitBoard: (pick) => [pick.id('habits'), ...pick.board()],
  setHabitCount: (pick) => [pick.id('habits'), pick.below(3), pick.day()],
  setHabitExtraDay: (pick) => [pick.id('habits'), pick.day(), pick.flag()],
  setHabitHome: (pick) => [pick.id('habits'), 'pillar', pick.id('pillars')],
  setHabitLane: (pick) => [pick.id('habits'), pick.of(null, pick.lane()[2])],
  setHabitPinned: (pick) => [pick.id('habits'), pick.flag()],
  setHabitPlanTime: (pick) => [pick.id('habits'), pick.day(), pick.of(undefined, '', '07:30')],
  setHabitState: (pick) => [pick.id('habits'), pick.of('done', 'skipped', 'unknown'), pick.day()],
  setHuddlePrefs: () => [{ horizon: 'week' }],
  setLaneFilter: (pick) => [...pick.lane(), aFilter()],
  setLaneFolded: (pick) => [pick.lane()[2], pick.flag()],
  setLaneRule: (pick) => [...pick.lane(), pick.of('done', 'default', 'filter', null)],
  setLayoutHeight: (pick) => [pick.id('dashboards'), pick.of('page', 'screen')],
  setLayoutWidth: (pick) => [pick.id('dashboards'), pick.of('fit', 'wide')],
  setLeftoverPrefs: (pick) => [{ collapsed: pick.flag() }],
  setLink: (pick) => ['task', pick.id('tasks'), { kind: 'note', id: pick.id('notes') }, pick.flag()],
  setListLook: (pick) => [pick.id('lists'), { dense: pick.flag() }],
  setListOffBalance: aListAndFlag,
  setListPillar: (pick) => [pick.id('lists'), pick.id('pillars')],
  setListSecluded: aListAndFlag,
  setListShape: (pick) => [pick.id('lists'), pick.of('list', 'columns')],
  setListSomeday: aListAndFlag,
  setMainBlockView: (pick) => [...pick.board(), { sort: pick.of('day', 'manual') }],
  setMeasureKind: (pick) => [pick.id('goals'), pick.of('binary', 'quantity', 'criteria')],
  setMilestonePinned: (pick) => [pick.id('goals'), 'ms-1', pick.flag()],
  setNavOrder: () => [['week', 'today']],
  setNotebookSecluded: (pick) => [pick.id('notepads'), pick.flag()],
  setNoteBand: (pick) => [pick.id('notes'), 'ln-band'],
  setNoteLane: (pick) => [pick.id('notes'), pick.of(null, pick.lane()[2])],
  setObjectLink: (pick) => {
    const other = pick.of({ kind: 'goal', id: pick.id('goals') }, { kind: 'pillar', id: pick.id('pillars') });
    return [{ kind: 'list', id: pick.id('lists') }, other, pick.flag()];
  },
  setOutsideZones: (pick) => [...pick.board(), pick.flag()],
  setPillarGroup: (pick) => [pick.id('pillars'), pick.idIn(pick.plan.settings.pillarGroups)],
  setPillars: (pick) => ['task', pick.id('tasks'), pick.ids('pillars')],
  setPlaceLists: (pick) => ['today', { mode: 'pick', ids: pick.ids('lists') }],
  setPlaceNotebooks: (pick) => ['notes', { mode: 'out', ids: pick.ids('notepads') }],
  setReminders: (pick) => [{ enabled: pick.flag() }],
  setSatisfaction: (pick) => [pick.id('pillars'), pick.of(null, 4)],
  setSchedPref: (pick) => ['task', pick.id('tasks'), null],
  setSectionHue: (pick) => [...aSection(pick), pick.of(null, 30)],
  setShortcutIcon: (pick) => [pick.id('shortcuts'), pick.of(null, 'home')],
  setShortcutUrl: (pick) => [pick.id('shortcuts'), 'example.org'],
  setSomedayColumn: (pick) => [pick.id('goals'), pick.of(null, aSomedayColumn(pick))],
  setSourceSync: (pick) => [aSource(pick), pick.flag()],
  setSpace: (pick) => ['list', pick.id('lists'), pick.id('spaces')],
  setStarred: (pick) => ['task', pick.id('tasks'), pick.flag()],
  setTaskBand: (pick) => [pick.id('tasks'), 'ln-band'],
  setTaskDeadline: (pick) => [pick.id('tasks'), pick.of(null, pick.day())],
  setTaskDefaults: (pick) => [pick.id('lists'), { impact: pick.of('high', undefined) }],
  setTaskKind: (pick) => [pick.id('tasks'), pick.of('action', 'waiting')],
  setTaskLane: (pick) => [pick.id('tasks'), pick.lane()[2]],
  setTaskRepeat: (pick) => [pick.id('tasks'), pick.of(null, aRule(pick), aRule(pick))],
  setTaskStage: (pick) => [pick.id('tasks'), pick.of(null, 'stage-done', 'stage-waiting', 'stage-active')],
  setTheme: () => ['night'],
  setViewName: (pick) => ['today', pick.text()],
  setViewSide: (pick) => [pick.id('dashboards'), pick.of('do', 'plan')],
  settleGtaskCopies: (pick) => ['google-list', pick.of([], ['g1'])],
  settleGtaskGone: nothing,
  showEventAt: (pick) => [pick.id('events'), { date: pick.day() }],
  skipHabit: (pick) => [pick.id('habits'), pick.day()],
  skipLocalCopy: anEvent,
  skipOccurrence: aTask,
  snoozeReminder: (pick) => [pick.id('tasks'), `${pick.day()}T15:00`],
  startRecapRun: aRecap,
  sweepActivity: nothing,
  takeEvents: (pick) => {
    const [id] = aSingleEvent(pick);
    return [(event) => event.id === id];
  },
  succeedEvent: (pick) => [pick.id('events'), pick.id('events')],
  succeedSeries: (pick) => [
    { from: pick.id('localSeries'), to: pick.id('localSeries'), since: pick.day(), days: pick.of(0, 1) },
  ],
  taskFromEvent: anEvent,
  toggleCriterion: (pick) => [pick.id('goals'), pick.of('c-1', 'c-2')],
  toggleHabit: (pick) => [pick.id('habits'), pick.day()],
  togglePinNote: aNote,
  toggleQuickFilter: (pick) => ['today', pick.id('filters')],
  toggleShortcutFolder: (pick) => [pick.id('shortcutFolders')],
  toggleShortlist: aTask,
  toggleStep: aStep,
  toggleTaskDone: aTask,
  toggleViewHidden: (pick) => [pick.of('tags', 'week')],
  unlinkEvent: anEvent,
  unlinkMovedGtasks: nothing,
  unlinkTaskFromEvent: aTask,
  updateAssignee: (pick) => [pick.idIn(pick.plan.settings.assignees), { name: pick.text() }],
  updateBlock: (pick) => [...aBlock(pick), { title: pick.text() }],
  updateBoardFolder: (pick) => [pick.id('boardFolders'), { name: pick.text() }],
  updateCheckIn: (pick) => [pick.id('checkIns'), { ask: pick.text() }],
  updateCoach: (pick) => [{ tone: pick.text() }],
  updateDashboard: (pick) => [pick.id('dashboards'), { name: pick.text() }],
  updateFilter: (pick) => [pick.id('filters'), { name: pick.text() }],
  updateGoal: (pick) => [pick.id('goals'), goalChanges(pick)],
  updateHabit: (pick) => [pick.id('habits'), { at: pick.of(null, '07:00'), label: pick.text() }],
  updateHuddleSchedule: (pick) => [pick.idIn(pick.plan.settings.huddle?.schedules), { enabled: false }],
  updateLocalCopy: (pick) => [pick.id('events'), { title: pick.text(), date: pick.day() }],
  updateLocalEvent: (pick) => [pick.id('events'), eventFields(pick)],
  updateLocalSeries: (pick) => [pick.id('localSeries'), { title: pick.text(), date: pick.day() }],
  updateLogged: (pick) => [pick.id('activity'), { minutes: 5 }],
  updateNote: (pick) => [pick.id('notes'), { body: pick.text() }],
  updateNotepad: (pick) => [pick.id('notepads'), { name: pick.text() }],
  updatePage: (pick) => [pick.id('notes'), { title: pick.text() }],
  updatePillar: (pick) => [pick.id('pillars'), { goingWell: pick.text() }],
  updatePillarVision: (pick) => [pick.id('pillarVisions'), { title: pick.text() }],
  updateProject: (pick) => [pick.id('projects'), { why: pick.text() }],
  updateRecap: (pick) => [pick.id('recaps'), { enabled: pick.flag() }],
  updateRecapStep: (pick) => [...aRecapStep(pick), { limit: 3 }],
  updateSettings: (pick) => [{ displayName: pick.text() }],
  updateSource: (pick) => [aSource(pick), { nickname: pick.text() }],
  updateSpace: (pick) => [pick.id('spaces'), { name: pick.text() }],
  updateStage: (pick) => [...aStage(pick), { label: pick.text() }],
  updateStep: (pick) => [...aStep(pick), { text: pick.text() }],
  updateTask: (pick) => [pick.id('tasks'), taskChanges(pick)],
  updateTimeBlock: (pick) => [pick.id('timeBlocks'), { name: pick.text() }],
  updateViewFolder: (pick) => [pick.id('viewFolders'), { name: pick.text() }],
};
