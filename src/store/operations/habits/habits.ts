import type { BoardKind, ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, todayKey } from '#foundation/dates.ts';
import { orderAfter } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { firstCharacter } from '#foundation/text.ts';
import type { Habit, HabitRecurrence } from '#plan/document/habit-types.ts';
import { stepRecord } from '#plan/document/neighbours.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { assignChanges, type Changes, syncImpactAlias, withoutAbsent } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { pauseFrom, restSince } from '#plan/habits/habit-pause.ts';
import {
  habitEntryCount,
  habitRule,
  isHabitTracking,
  timesPerDay,
  weekdayDates,
} from '#plan/habits/habit-rules.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';
import { spaceOfThing } from '#plan/lists/spaces.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** How many times a week a habit is due. Older builds read this instead of the rule. */
function timesPerWeek(rule: HabitRecurrence): number {
  if (rule.kind === 'fixed') return rule.days.length;
  if (rule.kind !== 'quota') return 7;
  return rule.per === 'week' ? rule.times : Math.max(1, Math.round(rule.times / 4));
}

const planDaysKept = 14;

/** Whether a plan for a single day is still kept. */
const isPlanDayKept = (day: DayKey) => day >= addDays(todayKey(), -planDaysKept);

interface BoardWithPillars {
  id: string;
  pillarId: string | null;
  pillarIds?: string[];
}

const boardsOfKind = (plan: PlanDocument): Record<BoardKind, readonly BoardWithPillars[]> => ({
  goal: plan.goals,
  project: plan.projects,
  list: plan.lists,
});

/** Which habits there are. */
export const habitReads = {
  trackedHabits(this: PlanStore): Habit[] {
    return this.data.habits.filter(isHabitTracking);
  },
};

/** Adding, changing and deleting habits, and putting them on boards. */
export const habitOperations = {
  /** Adds a habit as the last one. Unless the fields say otherwise, it is due every day. */
  addHabit(this: PlanStore, name: string, fields: Changes<Habit> = {}): Habit {
    const label = name.trim() || 'New habit';
    const given = syncImpactAlias(withoutAbsent(fields));
    const recurrence = given.recurrence ?? { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] };
    const spaceId = given.listId || given.goalId ? undefined : currentSpaceId();
    const habit: Habit = {
      id: this.id('hb'),
      label,
      letter: firstCharacter(label).toUpperCase(),
      pillarId: null,
      goalId: null,
      projectId: null,
      listId: null,
      recurrence,
      timesPerWeek: timesPerWeek(recurrence),
      status: 'tracking',
      graduatedAt: null,
      createdAt: todayKey(),
      order: orderAfter(this.data.habits),
      ...(spaceId && { spaceId }),
      ...given,
    };
    this.data.habits.push(habit);
    trackEvent('habit_created', undefined, { type: 'habit', id: habit.id });
    return habit;
  },

  updateHabit(this: PlanStore, id: string, changes: Changes<Habit>): void {
    const habit = this.edit('habits', id);
    if (!habit) return;
    const before = habitRule(habit);
    const count = habitEntryCount(this.data, habit, todayKey());
    const dates = changes.recurrence && weekdayDates(habit, changes.recurrence);
    assignChanges(habit, { ...syncImpactAlias(changes), ...dates });
    if (habit.recurrence) habit.timesPerWeek = timesPerWeek(habit.recurrence);

    // Today is done as soon as it has as many marks as the rule asks for now. Earlier days stay as they were.
    const rule = habitRule(habit);
    const isCounted = ['done', 'partial'].includes(this.habitState(id)) && rule.kind !== 'limit';
    if (isCounted && timesPerDay(rule) !== timesPerDay(before)) this.setHabitCount(id, count);
  },

  /** Pauses a habit from today on: "week", "twoweeks", or otherwise until the person resumes it. */
  pauseHabit(this: PlanStore, id: string, choice: string): void {
    const habit = recordById(this.data.habits, id);
    if (!habit) return;
    this.batch('Paused the habit', () => this.updateHabit(id, pauseFrom(habit, choice)));
  },

  /**
   * Plans a habit on one day at a time of its own, also if it was skipped there. An empty time takes it off that day,
   * and undefined restores its usual time.
   */
  setHabitPlanTime(this: PlanStore, id: string, day: DayKey, time: ClockTime | undefined): void {
    if (time && this.habitState(id, day) === 'skipped') this.skipHabit(id, day);
    const { planTimes = {} } = recordById(this.data.habits, id) ?? {};
    const others = Object.entries(planTimes).filter(([each]) => each !== day && isPlanDayKept(each));
    this.updateHabit(id, {
      planTimes: Object.fromEntries(time === undefined ? others : [...others, [day, time]]),
    });
  },

  /** Plans a habit on a day that its rule does not include, or undoes that. */
  setHabitExtraDay(this: PlanStore, id: string, day: DayKey, on: boolean): void {
    const { planExtra = [] } = recordById(this.data.habits, id) ?? {};
    const others = planExtra.filter((each) => each !== day && isPlanDayKept(each));
    this.updateHabit(id, { planExtra: (on ? [...others, day] : others).sort() });
  },

  /** Postpones the offer to graduate a habit. */
  keepTrackingHabit(this: PlanStore, id: string): void {
    this.updateHabit(id, { gradSnoozedAt: todayKey() });
  },

  /** Ends the tracking of a habit that has become automatic. */
  graduateHabit(this: PlanStore, id: string): void {
    this.updateHabit(id, { status: 'graduated', graduatedAt: new Date().toISOString() });
  },

  /**
   * Tracks a habit again that was graduated or released. The time in between doesn't count as missed. A pause is ended
   * by changing its days.
   */
  resumeHabit(this: PlanStore, id: string): void {
    const habit = recordById(this.data.habits, id);
    const rest = habit?.graduatedAt && restSince(habit, dateKeyOf(habit.graduatedAt));
    this.updateHabit(id, { ...rest, status: 'tracking', graduatedAt: null });
  },

  /** Lets a habit go without deleting it. */
  releaseHabit(this: PlanStore, id: string): void {
    this.updateHabit(id, { status: 'released', graduatedAt: new Date().toISOString() });
  },

  setHabitLane(this: PlanStore, id: string, laneId: string | null): void {
    const habit = recordById(this.data.habits, id);
    if (habit && (habit.laneId ?? null) !== laneId) this.updateHabit(id, { laneId });
  },

  setHabitBand(this: PlanStore, id: string, bandId: string | null): void {
    const habit = recordById(this.data.habits, id);
    if (habit && (habit.bandId ?? null) !== bandId) this.updateHabit(id, { bandId });
  },

  /**
   * Puts a habit on a board, whose space it is in from then on, and gives it the board's pillars. On a list without
   * pillars it keeps its own.
   */
  moveHabitToBoard(this: PlanStore, id: string, kind: BoardKind, boardId: string): void {
    const habit = recordById(this.data.habits, id);
    const board = recordById(boardsOfKind(this.data)[kind], boardId);
    if (!habit || !board) return;
    const pillars = pillarIdsOf(board);
    this.updateHabit(id, {
      goalId: kind === 'goal' ? boardId : null,
      projectId: kind === 'project' ? boardId : null,
      listId: kind === 'list' ? boardId : null,
      spaceId: undefined,
      ...pillarFields(pillars.length || kind !== 'list' ? pillars : [habit.pillarId]),
      laneId: null,
      bandId: null,
    });
  },

  /** Puts a habit on a board, or takes it off all boards when none is given. It then stays in its space. */
  setHabitBoard(this: PlanStore, id: string, kind?: BoardKind | null, boardId?: string | null): void {
    if (kind && boardId) this.moveHabitToBoard(id, kind, boardId);
    else {
      const habit = recordById(this.data.habits, id);
      const spaceId = habit && spaceOfThing(this.data, { habit });
      const none = { goalId: null, projectId: null, listId: null, pillarId: null };
      this.updateHabit(id, { ...none, spaceId, laneId: null, bandId: null });
    }
  },

  /** Files a habit under a goal, a project or a pillar, or under nothing. */
  setHabitHome(
    this: PlanStore,
    id: string,
    kind: 'goal' | 'project' | 'pillar' | null,
    homeId?: string,
  ): void {
    const home = { goalId: null, projectId: null, pillarId: null };
    if (!kind) {
      this.updateHabit(id, home);
      return;
    }
    if (kind === 'pillar') {
      if (recordById(this.data.pillars, homeId)) this.updateHabit(id, { ...home, pillarId: homeId });
      return;
    }
    const board = recordById(boardsOfKind(this.data)[kind], homeId);
    if (board) this.updateHabit(id, { ...home, pillarId: board.pillarId || null, [`${kind}Id`]: board.id });
  },

  /** Moves a habit up or down among all habits. */
  moveHabit(this: PlanStore, id: string, step: -1 | 1): void {
    const habits = this.data.habits.map((habit) => this.edit(habit));
    stepRecord(habits, id, step);
  },

  /** Deletes a habit with all its marks. */
  deleteHabit(this: PlanStore, id: string): void {
    this.deletion('Deleted the habit');
    const { data } = this;
    data.habits = data.habits.filter((habit) => habit.id !== id);
    // No commit leaves tombs for marks, and without tombs another device would bring the marks back.
    for (const { habitId, date } of this.data.habitEntries) {
      if (habitId === id) this.bury(`${id}|${date}`, undefined, false);
    }
    data.habitEntries = this.data.habitEntries.filter((entry) => entry.habitId !== id);
    data.habitMarks = data.habitMarks.filter((mark) => mark.habitId !== id);
  },
};
