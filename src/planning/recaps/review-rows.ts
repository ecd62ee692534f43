import { monthDayOrYear, relativeDay, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { GoalStatus } from '#plan/document/goal-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { satisfactionLabel, satisfactionLabels } from '#plan/goals/pillar-words.ts';
import { habitReviewState } from '#plan/habits/habit-review.ts';
import { describeHabitRule, habitRule } from '#plan/habits/habit-rules.ts';
import { weekToPlan } from '#plan/planning/planned-periods.ts';
import { dayToClose } from '#plan/planning/recap-run.ts';
import { weekCapacity } from '#plan/planning/week-capacity.ts';
import { decideWithUndo, doWithUndo } from '#planning/decisions/decide.ts';
import { quietButton, renderDecisionChips, taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import { decisionRow, rowTitle } from '#planning/decisions/decision-row.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import { openScreen } from '#shell/openers.ts';
import { dayTimeLabel } from '#tasks/pickers/date-choices.ts';
import { buildWherePickers } from '#tasks/pickers/where-pickers.ts';

/** The current section of a recap. */
export interface ReviewContext extends PlanningContext {
  readonly scope: string;
  /** Notes that something was answered about a record. */
  readonly recordAnswer: (id: string, says: string) => void;
}

/** Applies a decision about a record, and notes it in the recap, as one undo step. Shows a toast with Undo. */
function decide({ store, recordAnswer }: ReviewContext, id: string, says: string, act?: () => void): void {
  const work = () => {
    store.batch(says, () => {
      act?.();
      recordAnswer(id, says);
    });
    return says;
  };
  doWithUndo(store, work);
}

/** A button for each answer about a record. The first answer changes nothing. */
function answers(
  context: ReviewContext,
  id: string,
  choices: readonly (readonly [label: string, says: string, act?: () => void])[],
): HTMLElement[] {
  return choices.map(([label, says, act]) =>
    makeButton('mini-btn', () => decide(context, id, says, act), label),
  );
}

/** What matters for a decision about a task: for whom it waits, where it is, when it is planned, and when due. */
function taskFacts({ store, scope }: ReviewContext, task: Task): string {
  const { waiting, scheduledFor: day, scheduledStart: start, deadline } = task;
  return [
    waiting?.person,
    scope !== 'inbox' && taskPlaceLabel(store, task),
    scope !== 'today' && day && dayTimeLabel(day, start),
    deadline && `due ${relativeDay(deadline)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

function taskRow(context: ReviewContext, id: string): HTMLElement | undefined {
  const { store, scope, recordAnswer } = context;
  const task = recordById(store.data.tasks, id);
  if (!task) return undefined;
  const followers = { after: () => recordAnswer(id, 'Decided') };
  const leave = quietButton('Leave it', () => decide(context, id, 'Left as it is'));
  const home = buildWherePickers(store, {
    listId: task.listId,
    onChange: (listId) => {
      const name = recordById(store.data.lists, listId)?.name ?? 'another list';
      const says = `Moved to ${name}`;
      const move = () => store.moveTaskToList(id, listId);
      tellLostGoals(store, [id], says, () => decide(context, id, says, move));
    },
  });
  const done = () => decideWithUndo(store, id, 'done', followers);
  // After midnight, a task from the evening before can also be moved to today.
  const isToday = scope === 'today' && dayToClose() === todayKey();
  return decisionRow(
    `task:${id}`,
    rowTitle(task.title, () => openScreen('openTaskWindow', store, id)),
    taskFacts(context, task),
    scope === 'inbox' && home.where,
    isToday && makeButton('mini-btn', done, 'Mark done'),
    renderDecisionChips(store, task, { ...followers, onToday: isToday, extra: !isToday && leave }),
    isToday && leave,
  );
}

function habitRow(context: ReviewContext, id: string): HTMLElement | undefined {
  const { store } = context;
  const habit = recordById(store.data.habits, id);
  return (
    habit &&
    decisionRow(
      `habit:${id}`,
      rowTitle(habit.label, () => openScreen('openHabitWindow', store, id)),
      `${describeHabitRule(habitRule(habit))} · ${habitReviewState(store.data, habit, todayKey()).rate}`,
      answers(context, id, [
        ['Keep tracking', `Still tracking ${habit.label}`],
        ['It is automatic', `${habit.label} is automatic`, () => store.graduateHabit(id)],
        ['Let it go', `Let go of ${habit.label}`, () => store.releaseHabit(id)],
      ]),
    )
  );
}

function goalRow(context: ReviewContext, id: string): HTMLElement | undefined {
  const { store } = context;
  const goal = recordById(store.data.goals, id);
  if (!goal) return undefined;
  const { title, targetDate } = goal;
  const become = (status: GoalStatus) => () =>
    store.updateGoal(id, { status, ...(status === 'achieved' && { achievedAt: todayKey() }) });
  const name = rowTitle(title, () => openScreen('openGoalPopover', store, id, name));
  return decisionRow(
    `goal:${id}`,
    name,
    targetDate ? `Until ${monthDayOrYear(targetDate)}` : '',
    answers(context, id, [
      ['Keep going', `Still going for ${title}`],
      ['Just maintain', `Maintaining ${title}`, become('maintaining')],
      ['Someday', `${title} is a dream for now`, become('dormant')],
      ['Reached', `${title} is achieved`, become('achieved')],
    ]),
  );
}

function projectRow(context: ReviewContext, id: string): HTMLElement | undefined {
  const { store } = context;
  const project = recordById(store.data.projects, id);
  return (
    project &&
    decisionRow(
      `project:${id}`,
      project.title,
      '',
      answers(context, id, [
        ['Keep going', `Still working on ${project.title}`],
        ['It is done', `${project.title} is done`, () => store.updateProject(id, { status: 'done' })],
      ]),
    )
  );
}

const ratings = [1, 2, 3, 4, 5] as const;

function pillarRow(context: ReviewContext, id: string): HTMLElement | undefined {
  const { store } = context;
  const pillar = recordById(store.data.pillars, id);
  if (!pillar) return undefined;
  const { name, satisfaction } = pillar;
  const buttons = ratings.map((rating) => {
    const rate = () =>
      decide(context, id, `${name}: ${rating} of 5`, () => store.setSatisfaction(id, rating));
    const button = makeButton(rating === satisfaction ? 'mini-btn on' : 'mini-btn', rate, rating);
    button.ariaLabel = `${rating}, ${satisfactionLabels[rating]}`;
    button.title = satisfactionLabels[rating] ?? '';
    return button;
  });
  const scale = makeDiv('decisions', buttons);
  scale.role = 'group';
  scale.ariaLabel = `How satisfied are you with ${name}?`;
  return decisionRow(`pillar:${id}`, name, satisfactionLabel(satisfaction), scale);
}

const hours = (count: number) => `${Math.round(count * 10) / 10} h`;

function weekRow(context: ReviewContext, id: string): HTMLElement {
  const { store, go } = context;
  const today = todayKey();
  const start = weekToPlan(today);
  const { plannedHours, capacityHours, overcommittedBy } = weekCapacity(store.data, start);
  const over = overcommittedBy > 0 ? ` · ${hours(overcommittedBy)} too many` : '';
  return decisionRow(
    id,
    `${hours(plannedHours)} planned of ${hours(capacityHours)}`,
    `${start > today ? 'Next week' : 'This week'}${over}`,
    answers(context, id, [['It fits', 'The week fits']]),
    makeButton('mini-btn', () => go('planner', 'week'), 'Plan the week'),
  );
}

function releasedRow(context: ReviewContext, id: string): HTMLElement | undefined {
  const { store } = context;
  const task = recordById(store.data.tasks, id);
  return (
    task &&
    decisionRow(
      `task:${id}`,
      task.title,
      task.releasedReason ?? '',
      answers(context, id, [
        ['Good', 'Let go'],
        ['Bring back', 'Brought back', () => store.restoreTask(id)],
      ]),
    )
  );
}

const rows: Readonly<Record<string, (context: ReviewContext, id: string) => HTMLElement | undefined>> = {
  inbox: taskRow,
  today: taskRow,
  stalled: taskRow,
  waiting: taskRow,
  week: weekRow,
  habits: habitRow,
  projects: projectRow,
  goals: goalRow,
  pillars: pillarRow,
  released: releasedRow,
};

/** The row that asks about a record, or undefined if the record is gone. */
export function renderReviewRow(context: ReviewContext, id: string): HTMLElement | undefined {
  return rows[context.scope]?.(context, id);
}
