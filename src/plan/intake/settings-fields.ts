import { huddleDefaults, reminderDefaults } from '#plan/document/plan-constants.ts';
import type * as types from '#plan/document/settings-types.ts';
import { eventType } from './calendar-fields.ts';
import {
  all,
  clock,
  day,
  either,
  flag,
  id,
  type Kind,
  listOf,
  mapOf,
  mark,
  moment,
  number,
  oneOf,
  or,
  orNull,
  record,
  shallow,
  text,
  vital,
  words,
} from './field-kinds.ts';
import { impact, photo, schedulingPreference, weekday } from './shared-fields.ts';
import { stage } from './task-fields.ts';

// The kinds of all settings. Settings that are missing have their defaults.

type Settings = types.PlanSettings;
type Part<Name extends keyof Settings> = NonNullable<Settings[Name]>;

type Reminders = types.PlanReminderPrefs;
const reminding = all(flag, 'on');

const planReminders = record<NonNullable<types.ReminderPrefs['plan']>>(
  {},
  {
    ...all(
      record<Partial<Reminders['day']>>({}, { ...reminding, at: number, days: listOf(weekday) }),
      'day',
      'tomorrow',
    ),
    week: record<Partial<Reminders['week']>>({}, { ...reminding, ...all(number, 'at', 'weekday', 'every') }),
    month: record<Partial<Reminders['month']>>(
      {},
      { ...reminding, ...all(number, 'at', 'dom'), when: oneOf('first', 'last', 'pick') },
    ),
  },
);

const devices = record<Partial<Record<types.ReminderDevice, boolean>>>(
  {},
  all(flag, 'phone', 'watch', 'computer'),
);

const reminders = record<types.ReminderPrefs>(
  {
    ...all(flag, 'enabled', 'recaps'),
    tasks: or(true, flag),
    leadMinutes: or(reminderDefaults.leadMinutes, number),
    quietBefore: or(reminderDefaults.quietBefore, number),
    quietAfter: or(reminderDefaults.quietAfter, number),
  },
  {
    plan: planReminders,
    where: record<types.ReminderRoutes>({}, all(devices, 'tasks', 'habits', 'events', 'plan', 'assistant')),
  },
);

const huddle = record<types.HuddlePrefs>(
  { horizon: or(huddleDefaults.horizon, text), lastAt: orNull(moment) },
  {
    schedules: listOf(
      record<types.HuddleSchedule>(
        {
          id,
          cadence: oneOf('daily', 'weekly', 'monthly'),
          horizon: or(huddleDefaults.horizon, text),
          at: clock,
          on: number,
          enabled: flag,
          lastRunAt: orNull(day),
        },
        {},
      ),
    ),
  },
);

const assistantRef = record<types.AssistantRef>(
  { kind: vital(oneOf('goal', 'list', 'pillar', 'notebook', 'calendar')), id: vital(text) },
  {},
);

const coach = record<types.CoachPrefs>(
  {},
  {
    ...all(text, 'general', 'tone', 'length'),
    kinds: mapOf(text) as Kind<NonNullable<types.CoachPrefs['kinds']>>,
    privateRefs: listOf(assistantRef),
    ...all(words, 'name', 'instructions'),
    focus: orNull(assistantRef),
    ...all(flag, 'routinesOn', 'paused'),
    routines: listOf(
      record<types.AssistantRoutine>(
        {
          id,
          name: words,
          on: flag,
          at: clock,
          every: oneOf('day', 'week'),
          days: listOf(weekday),
          day: weekday,
          topics: listOf(assistantRef),
        },
        {},
      ),
    ),
    ...all(clock, 'quietFrom', 'quietTo'),
  },
);

const schedule = record<types.LegacySchedule>(
  {},
  {
    ...all(clock, 'dayFrom', 'dayTo'),
    blocked: listOf(
      record<NonNullable<types.LegacySchedule['blocked']>[number]>(
        { days: listOf(weekday), ...all(clock, 'from', 'to') },
        {},
      ),
    ),
    // These windows are the same as those of any other preference.
    rules: listOf(schedulingPreference),
  },
);

const focusSession = record<types.SavedFocusSession>(
  {
    taskId: vital(text),
    ...all(number, 'startMin', 'totalMs', 'elapsedMs', 'at'),
    resumedAt: orNull(number),
    kept: listOf(words),
    day,
  },
  {},
);

const planView = record<Partial<types.PlanViewConfig>>(
  {},
  {
    ...all(flag, 'on', 'overdue', 'noDate', 'suggested', 'someday'),
    span: oneOf('day', 'week'),
    boards: oneOf('all', 'pick'),
    ...all(listOf(text), 'boardIds', 'pillarIds'),
    todayShows: oneOf('all', 'sources'),
  },
);

const planner = record<Partial<types.PlannerPrefs>>(
  {},
  {
    ...all(listOf(text), 'calendarsOff', 'tabsOff'),
    comingOn: flag,
    comingKinds: listOf(oneOf('task', 'event', 'goal', 'milestone')),
    comingDays: number,
  },
);

const namedColumn = record<types.SomedayColumn>({ id, name: words }, {});
const placement = record<types.ViewPlacement>({ mode: oneOf('all', 'pick', 'out'), ids: listOf(text) }, {});
const navTab = record<types.NavTab>({ id: vital(text) }, { hidden: flag });
const anything = mapOf(shallow);

export const settings = record<Settings>(
  {
    ownerId: or('local', text),
    displayName: words,
    weekdayHours: or(3, number),
    weekendHours: or(6, number),
    workStart: or('09:00', clock),
    workEnd: or('17:00', clock),
    workDays: { ...listOf(weekday), make: () => [1, 2, 3, 4, 5] },
    shortlistSize: or(3, number),
  },
  {
    ...all(orNull(text), 'avatarImageId', 'timeZone', 'googleLink'),

    // Look and sound.
    ...all(text, 'clock', 'theme', 'appIcon', 'openOn'),
    weekStartsOn: weekday,
    themeAuto: record<types.AutoThemePrefs>(
      { on: flag },
      { ...all(clock, 'lightFrom', 'darkFrom'), ...all(text, 'day', 'night') },
    ),
    ...all(flag, 'experimental', 'impactOn', 'sounds', 'betaNoticeSeen', 'coachButtonHidden'),
    ...all(flag, 'noticeSyncProblems', 'noticeShared', 'noticeAssigned', 'noticeMention'),

    // Planning, and notices that come on their own.
    reminders,
    dailyPlanDay: day,
    ...all(listOf(day), 'plannedDays', 'plannedWeeks'),
    plannedMonths: listOf(text),
    planOverdueSeen: number,
    planner,
    planViews: mapOf(planView),
    weekPlanHabits: text,
    focusSession: orNull(focusSession),
    priorityBelt: record<types.StoredBeltPrefs>(
      {},
      { ...all(text, 'basis', 'mode'), hide: listOf(text), seen: day },
    ),
    ...all(anything, 'blocksPage', 'smartAdd'),
    coachNever: listOf(text),
    coachSnooze: mapOf(day),
    huddle,
    leftovers: record<types.LeftoverPrefs>({ collapsed: flag, snoozedUntil: orNull(day) }, {}),
    checkIns: record<types.CheckInPrefs>(
      { enabled: flag, ...all(orNull(clock), 'morning', 'midday', 'evening', 'weekly'), weeklyDay: weekday },
      {},
    ),
    coach,
    schedule,

    // Tasks and what they are sorted by.
    defaultEstimateMin: number,
    defaultImpact: impact,
    newTaskDay: text,
    stages: listOf(stage),
    assignees: listOf(
      record<types.CustomAssignee>({ id, name: words }, { description: words, image: either(photo, text) }),
    ),
    pillarGroups: listOf(record<types.PillarGroup>({ id, name: words }, {})),
    pillarsLayout: oneOf('stacked', 'columns', 'rows'),
    pillarsGroup: oneOf('none', 'satisfaction', 'custom'),
    smartKeywords: listOf(
      record<types.SmartKeyword>(
        { word: words, kind: oneOf('list', 'goal', 'project'), id: vital(text) },
        {},
      ),
    ),
    dayTimes: record<Part<'dayTimes'>>({}, all(clock, 'morning', 'afternoon', 'evening')),
    ...all(listOf(text), 'quickTimes', 'declaredTags'),
    completed: record<Part<'completed'>>({}, { show: flag, keep: text }),
    taskDeadlines: flag,
    taskHue: orNull(number),

    // Lists and where they are shown.
    boardShow: mapOf(oneOf('show', 'hide', 'auto')),
    boardSide: mapOf(oneOf('do', 'plan', 'both')),
    boardViews: mapOf(record<Part<'boardViews'>[string]>({}, all(text, 'group', 'sort'))),
    boardFolded: mapOf(mark),
    listLook: mapOf(anything),
    ...all(mapOf(listOf(text)), 'boardCols', 'linkedOrder', 'quickFilters'),
    ...all(listOf(text), 'boardOrder', 'foldedLanes', 'linkedFolded', 'milestones'),
    ...all(mapOf(placement), 'placeLists', 'placeNotebooks'),

    // Pages and the navigation.
    ...all(mapOf(orNull(text)), 'layouts', 'layoutsPhone'),
    ...all(mapOf(text), 'viewDates', 'viewNames', 'shareSpaces', 'calendarFeeds', 'eventsDone'),
    ...all(listOf(text), 'rowsStacked', 'hiddenViews', 'autoHidden', 'navOrder', 'sidebarFolded'),
    ...all(listOf(navTab), 'tabsDesktop', 'tabsPhone', 'sidebarSections'),
    addButton: oneOf('center', 'corner'),
    sidebarHiddenPillars: listOf(text),
    sharedAppear: mapOf(listOf(oneOf('views', 'lists'))),
    sharedTasks: mapOf(oneOf('mine', 'all')),
    titleDate: mapOf(flag),

    // The calendar.
    ...all(flag, 'allDayFolded', 'calendarWeekends', 'calendarTasks', 'calendarTaskPanel'),
    ...all(flag, 'calendarInviteSeen', 'timeBlocksHidden', 'timeBlockHintOff', 'showHiddenEvents'),
    ...all(listOf(text), 'zonesHidden', 'hiddenEvents', 'pinnedEvents'),
    eventTypes: mapOf(eventType),

    // Goals.
    visionBoard: record<types.VisionBoardSettings>(
      {},
      {
        view: oneOf('pillar', 'custom'),
        ...all(listOf(text), 'order', 'hiddenPillars', 'hiddenStages'),
        customColumns: listOf(namedColumn),
        customPlacements: mapOf(text),
      },
    ),
    goalsShown: record<Part<'goalsShown'>>({}, all(flag, 'achieved', 'someday')),
    goalsSomeday: record<types.SomedaySetup>(
      {},
      { columns: listOf(namedColumn), ...all(text, 'group', 'show', 'split'), seqs: mapOf(listOf(text)) },
    ),
    goalsSomedaySort: text,

    // Marks of changes that the upgrade has already made.
    ...all(flag, 'tagsDefaulted', 'tagsRevealed', 'imagesFill', 'sampleTaskMade', 'phoneLayoutsRetired'),
    ...all(flag, 'defaultNotepadMade', 'todayStarSortSet', 'blocksPageHiddenSet', 'planPagesHiddenSet'),
    ...all(flag, 'planButtonsOffSet', 'assignedBlockSet', 'viewDatesSet', 'todayOverdueOffSet'),
    ...all(flag, 'tabsPlanOrderSet', 'weeklyResetFilled', 'listBoxesToViewsSet', 'notifyFollowsListSet'),
    ...all(flag, 'everyRepeatRemindsSet', 'placeListsMoved', 'setAsideLeftInGoogle'),
  },
);
