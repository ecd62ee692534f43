import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNumber, weekStart } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import { habitMissedTwice } from '#plan/habits/habit-progress.ts';
import { habitsInSpace } from '#plan/habits/habits-on-pages.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import { cleanupCandidates } from './clean-up.ts';
import {
  isDayPlanned,
  isEvening,
  isMonthPlanned,
  isWeekPlanned,
  monthToPlan,
  weekToPlan,
} from './planned-periods.ts';
import { newDays } from './suggestions.ts';

/** What the main button of a suggestion does. */
export type CoachAction =
  | { readonly kind: 'plan'; readonly key: 'today'; readonly day: DayKey }
  | { readonly kind: 'go'; readonly view: string; readonly query?: string }
  | { readonly kind: 'timeblock'; readonly day: DayKey }
  | { readonly kind: 'habit'; readonly habitId: string };

/** Something that the Assistant suggests doing now. */
export interface CoachCard {
  /** The id under which it is put off. */
  readonly id: string;
  /** The kind under which it is turned off for good. */
  readonly kind: string;
  /** Smaller comes first. */
  readonly rank: number;
  readonly title: string;
  readonly body: string;
  /** The text on its main button. */
  readonly label: string;
  readonly action: CoachAction;
}

/** The moment for which suggestions are made. */
export interface CoachContext {
  readonly day: DayKey;
  /** In minutes after midnight, in the plan's zone. */
  readonly minutes: number;
  /** Whether Google Calendar is connected. */
  readonly google: boolean;
}

/** The shortcuts that stand below a suggestion. */
export type CoachPick = 'focus' | 'planToday' | 'planTomorrow' | 'cleanup' | 'habits' | 'week' | 'month';

/** How many shortcuts there are at most. */
export const coachMenuSize = 3;

/** The suggestions that a person can turn off and on, by kind. Everything about single habits counts as one kind. */
export const coachKinds: readonly { readonly kind: string; readonly label: string }[] = [
  { kind: 'planToday', label: 'Plan your day (mornings)' },
  { kind: 'planTomorrow', label: 'Plan tomorrow (evenings)' },
  { kind: 'habits', label: 'A habit missed twice in a row' },
  { kind: 'cleanup', label: 'Clean up overdue tasks' },
  { kind: 'pillars', label: 'Start with your pillars' },
  { kind: 'timeblocks', label: 'Set up dedicated zones' },
  { kind: 'vision', label: 'Make a Vision board' },
  { kind: 'google', label: 'Connect Google' },
  { kind: 'focus', label: 'Focus mode (the next task to start)' },
];

const habitKindStart = 'habit:';

/** Whether a kind of suggestion is about one habit. */
export function isHabitKind(kind: string): boolean {
  return kind.startsWith(habitKindStart);
}

const [morningStart, morningEnd] = [4 * 60, 14 * 60];
const fewestOverdue = 3;
const fewestCandidates = 5;

type PartOfDay = 'morning' | 'evening' | 'between';

function partOfDay(minutes: number): PartOfDay {
  if (isEvening(minutes)) return 'evening';
  return minutes >= morningStart && minutes < morningEnd ? 'morning' : 'between';
}

function planTodayCard(plan: PlanDocument, day: DayKey): CoachCard {
  const open = tasksOfDay(plan, day).filter(({ status }) => status === 'open').length;
  const body = 'You haven’t planned today yet.';
  return {
    id: `planToday:${day}`,
    kind: 'planToday',
    rank: 10,
    title: 'Plan your day',
    body: open > 0 ? `${body} ${plural(open, 'task')} on it.` : body,
    label: 'Plan today',
    action: { kind: 'plan', key: 'today', day },
  };
}

function planTomorrowCard(plan: PlanDocument, day: DayKey): CoachCard {
  const tasks = tasksOfDay(plan, day).filter(({ status }) => status !== 'released');
  const done = tasks.filter(({ status }) => status === 'done').length;
  const body = 'Set tomorrow up before you finish.';
  return {
    id: `planTomorrow:${day}`,
    kind: 'planTomorrow',
    rank: 10,
    title: 'Plan tomorrow',
    body: tasks.length > 0 ? `${done} of ${tasks.length} done today. ${body}` : body,
    label: 'Plan tomorrow',
    action: { kind: 'plan', key: 'today', day: addDays(day, 1) },
  };
}

function habitCards(plan: PlanDocument, day: DayKey): CoachCard[] {
  return habitsInSpace(plan).flatMap((habit) => {
    const missed = habitMissedTwice(plan, habit, day);
    if (!missed) return [];
    const kind = `${habitKindStart}${habit.id}`;
    return {
      id: `${kind}:${missed.since}`,
      kind,
      rank: 15,
      title: `${habit.label}: missed twice in a row`,
      body: `${missed.said}. Make it smaller, set a reminder, give it time, or pause it?`,
      label: 'See options',
      action: { kind: 'habit', habitId: habit.id },
    };
  });
}

function cleanupCard(plan: PlanDocument, day: DayKey): CoachCard | undefined {
  const candidates = cleanupCandidates(plan, day);
  const overdue = candidates.filter(({ kind }) => kind === 'overdue').length;
  const isOverdue = overdue >= fewestOverdue;
  const quiet = candidates.filter(({ kind, age }) => kind !== 'undated' || age > newDays).length;
  if (!isOverdue && quiet < fewestCandidates) return undefined;
  const what = isOverdue ? '' : ': no date, overdue, or past a deadline';
  return {
    id: `cleanup:${day}`,
    kind: 'cleanup',
    rank: 20,
    title: isOverdue
      ? `Clean up ${plural(overdue, 'overdue task')}`
      : `${plural(quiet, 'task')} have gone quiet`,
    body: `Across all your lists${what}. One at a time: do it today, move it, or delete it.`,
    label: 'Clean up tasks',
    action: { kind: 'go', view: 'reviewnow' },
  };
}

/** The first steps that the person has not taken yet. */
function firstStepCards(plan: PlanDocument, day: DayKey, google: boolean): CoachCard[] {
  const hasPillars = userPillars(plan).length > 0;
  const hasZones = plan.timeBlocks?.some(({ dns }) => !dns);
  const hasVision = plan.pillarVisions?.length || plan.goals.some(({ photo }) => hasPhoto(photo));
  const linkable = [plan.lists, plan.projects, plan.goals, plan.pillars];
  const isLinked = linkable.some((records) => records?.some(({ gtaskListId }) => gtaskListId));
  const steps: (CoachCard | false)[] = [
    !hasPillars && {
      id: 'pillars',
      kind: 'pillars',
      rank: 25,
      title: 'Start with your pillars',
      body: 'Pillars are the big areas of your life — Health, Family, Work. Rate each one, then choose where to grow.',
      label: 'Create pillars',
      action: { kind: 'go', view: 'pillars' },
    },
    !hasZones && {
      id: 'timeblocks',
      kind: 'timeblocks',
      rank: 30,
      title: 'Set up dedicated zones',
      body: 'Set aside time for a part of your life, like work or fitness. Auto-schedule puts its lists’ tasks there first.',
      label: 'Add a dedicated zone',
      action: { kind: 'timeblock', day },
    },
    hasPillars &&
      !hasVision && {
        id: 'vision',
        kind: 'vision',
        rank: 35,
        title: 'Make a Vision board',
        body: 'Pictures of what you want each part of your life to look like, one for each goal or dream.',
        label: 'Open Vision board',
        action: { kind: 'go', view: 'vision' },
      },
    !(google && isLinked) && {
      id: 'google',
      kind: 'google',
      rank: 40,
      title: google ? 'Link Google Tasks' : 'Connect Google',
      body: google
        ? 'Keep a list and a Google Tasks list in step, both ways.'
        : 'Bring in Google Calendar and Tasks. Changes go both ways.',
      label: 'Connect',
      action: { kind: 'go', view: 'settings', query: 'connections' },
    },
  ];
  return steps.filter((step) => step !== false);
}

const cardsOf = derived((plan, day: DayKey, part: PartOfDay, google: boolean): readonly CoachCard[] => {
  const isForToday = part === 'morning' && !isDayPlanned(plan, day);
  const isForTomorrow = part === 'evening' && !isDayPlanned(plan, addDays(day, 1));
  const cleanup = cleanupCard(plan, day);
  return [
    ...(isForToday ? [planTodayCard(plan, day)] : []),
    ...(isForTomorrow ? [planTomorrowCard(plan, day)] : []),
    ...habitCards(plan, day),
    ...(cleanup ? [cleanup] : []),
    ...firstStepCards(plan, day, google),
  ].sort((a, b) => a.rank - b.rank);
});

/** Everything that can be suggested at a moment, the most useful first. */
export function coachCards(plan: PlanDocument, { day, minutes, google }: CoachContext): readonly CoachCard[] {
  return cardsOf(plan, day, partOfDay(minutes), google);
}

/** Whether the suggestion with an id was put off and does not come back on the given day yet. */
export function isSuggestionPutOff({ settings }: PlanDocument, id: string, day: DayKey): boolean {
  return (settings.coachSnooze?.[id] ?? '') >= day;
}

/** The suggestions for a moment, without those that the person has turned off or put off. */
export function liveCoachCards(plan: PlanDocument, context: CoachContext): CoachCard[] {
  const never = new Set(plan.settings.coachNever);
  return coachCards(plan, context).filter(
    ({ id, kind }) =>
      !never.has(kind) &&
      !(isHabitKind(kind) && never.has('habits')) &&
      !isSuggestionPutOff(plan, id, context.day),
  );
}

/** The month to plan, if a day is near the end or the beginning of a month; otherwise undefined. */
function monthAtItsTurn(day: DayKey): DayKey | undefined {
  const month = monthToPlan(day);
  return month !== day || dayNumber(day) <= 3 ? month : undefined;
}

/** The shortcuts that fit a moment, besides the suggestion that is shown. */
export function coachMenuPicks(
  plan: PlanDocument,
  { day, minutes }: CoachContext,
  { card, focusShown }: { card: CoachCard | undefined; focusShown: boolean },
): CoachPick[] {
  const tomorrow = addDays(day, 1);
  const shown = card?.kind ?? '';
  const isWeekEnd = weekStart(tomorrow) === tomorrow;
  const month = monthAtItsTurn(day);

  const isForTomorrow = shown !== 'planTomorrow' && !isDayPlanned(plan, tomorrow);
  const isForToday = shown !== 'planToday' && !isDayPlanned(plan, day);
  const isWeekOpen = !isWeekPlanned(plan, weekToPlan(day));
  const hasHabits = !isHabitKind(shown) && habitsInSpace(plan).length > 0;
  const isHabitMissed = () => habitsInSpace(plan).some((habit) => habitMissedTwice(plan, habit, day));

  // First the shortcuts that fit the moment, then others to fill up the menu.
  const picks: [pick: CoachPick, fits: boolean][] = [
    ['focus', !focusShown && !plan.settings.coachNever?.includes('focus')],
    isEvening(minutes) ? ['planTomorrow', isForTomorrow] : ['planToday', isForToday],
    ['cleanup', shown !== 'cleanup' && cleanupCandidates(plan, day).length > 0],
    ['habits', hasHabits && (isWeekEnd || isHabitMissed())],
    ['week', isWeekOpen && (isWeekEnd || weekStart(day) === day)],
    ['month', month !== undefined && !isMonthPlanned(plan, month)],
    ['planTomorrow', isForTomorrow],
    ['week', isWeekOpen],
    ['habits', hasHabits],
    ['cleanup', shown !== 'cleanup'],
    ['month', true],
  ];
  const fitting = picks.flatMap(([pick, fits]) => (fits ? [pick] : []));
  return [...new Set(fitting)].slice(0, coachMenuSize);
}
