/*
 * Compares what the person wants for each pillar with the hours and tasks of a week, and turns the
 * mismatches into weighted findings with moves to choose from. `gapFindings` takes the budgets
 * from `weekCapacity`, runs one check for each kind of mismatch, sorts the results by weight and
 * keeps a few. `gapPicks` starts from the same budgets but offers tasks instead, and `roomToday`
 * works out the minutes that can limit their size. Both rely on the derived maps of open and ready
 * tasks by pillar, whose arrays are shared and must not be changed by callers.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey, weekdayOf, weekStart } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import { plural } from '#foundation/text.ts';
import { derived } from '#plan/document/derived.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalOpenTasks, pillarGoals } from '#plan/goals/goal-queries.ts';
import { isDriftingPillar, resolveTaskPillar, satisfactionGap } from '#plan/goals/pillars.ts';
import { openTasks, taskKind, tasksByDay } from '#plan/tasks/task-queries.ts';
import { type PillarBudget, weekCapacity } from './week-capacity.ts';

/** Something that could be done about a finding. */
export interface FindingMove {
  id:
    | 'unpark-maintain'
    | 'unpark-improve'
    | 'park'
    | 'show-hours'
    | 'add-task'
    | 'add-task-goal'
    | 'schedule'
    | 'open-pillar'
    | 'drop-goal'
    | 'rate';
  label: string;
  /**
   * Moves that act on a particular task or goal carry its id in `targetId`; the others concern the
   * pillar of the finding.
   */
  hint: string;
  /** The task or goal that it is about. */
  targetId?: string;
}

/** A mismatch between what the person wants for a pillar and what they do. */
export interface GapFinding {
  kind: 'contradiction' | 'wish' | 'starved' | 'drifting' | 'unreachable' | 'unrated';
  /**
   * For a goal's finding this is the pillar above it, so that goals count towards the limit for
   * their pillar.
   */
  pillarId: string;
  /** The pillar, or the goal that has the problem. */
  subjectId: string;
  finding: string;
  because: string;
  moves: FindingMove[];
  /** Findings with a greater weight come first. */
  weight: number;
}

/** A task that would help a pillar today. */
export interface GapPick {
  task: Task;
  pillar: Pillar;
  reason: string;
}

/** A growing pillar that gets less than this share of its target hours is starved. */
const starvedBelow = 0.25;
const mostOfPillar = 2;

/**
 * Rounds to a tenth of an hour, so 2.25 becomes 2.3h and 5 stays 5h.
 */
const hoursLabel = (hours: number) => `${Math.round(hours * 10) / 10}h`;

/**
 * A pillar without open tasks has no entry here, and `wish` depends on that.
 */
const openTasksByPillar = derived((plan) =>
  groupBy(openTasks(plan), (task) => resolveTaskPillar(plan, task)),
);

/** The tasks of each pillar that could be given a day, the shortest first. */
const readyTasksByPillar = derived((plan) => {
  const ready = [...openTasksByPillar(plan)].map(([pillarId, tasks]) => {
    // `filter` makes a new array, so the sort below does not reorder the group held by
    // `openTasksByPillar`.
    const unplanned = tasks.filter((task) => taskKind(task) === 'action' && !task.scheduledFor);
    return [pillarId, unplanned.sort((a, b) => a.estimateMin - b.estimateMin)] as const;
  });
  return new Map(ready);
});

const readyTasks = (plan: PlanDocument, { id }: Pillar) => readyTasksByPillar(plan).get(id) ?? [];

interface Week {
  plan: PlanDocument;
  pillars: readonly Pillar[];
  budgets: readonly PillarBudget[];
  plannedHours: number;
}

/**
 * What a check returns. `allFindings` adds the kind and the ids, so a check for a pillar need not
 * repeat them.
 */
type Found = Omit<GapFinding, 'kind' | 'pillarId' | 'subjectId'>;

/** A pillar that should rest, but gets hours anyway. */
function contradiction(
  { plannedHours: allHours }: Week,
  { pillar, plannedHours }: PillarBudget,
): Found | false {
  // Less than an hour in the week is let pass, even for a resting pillar.
  if (pillar.stance !== 'deferred' || plannedHours < 1) return false;
  // Only a pillar's own hours count its events.
  const share = allHours > 0 ? Math.min(1, plannedHours / allHours) : 0;
  // The share both selects the explanation and raises the weight: 6 of 10 hours gives 160, 2 of 10
  // gives 120.
  return {
    finding: `${pillar.name} is set to Someday and still takes ${hoursLabel(plannedHours)} of your week.`,
    because:
      share >= 0.3
        ? `That is ${Math.round(share * 100)}% of everything you have planned. Either it is not really resting, or those hours belong somewhere else.`
        : 'You set it to Resting, so nothing here is asking for those hours — they are arriving anyway.',
    moves: [
      {
        id: 'unpark-maintain',
        label: 'It is maintenance',
        hint: 'Set it to Steady. It needs hours, it just is not growing.',
      },
      {
        id: 'unpark-improve',
        label: 'It matters again',
        hint: 'Set it to Growing and let it claim the hours.',
      },
      {
        id: 'show-hours',
        label: 'Show me the hours',
        hint: 'The specific tasks charging this pillar this week.',
      },
    ],
    weight: 100 + share * 100,
  };
}

/** A pillar that should grow, but has no tasks. */
function wish({ plan }: Week, pillar: Pillar): Found | false {
  // One open task is enough to prevent this finding, whether or not it has a day. `starved` needs
  // such a task, so a pillar never gets both.
  if (pillar.stance !== 'improving' || openTasksByPillar(plan).has(pillar.id)) return false;
  const gap = satisfactionGap(pillar);
  return {
    finding: `${pillar.name} is set to Growing and has nothing in it.`,
    because:
      gap > 0
        ? `You put it ${plural(gap, 'step')} below where you want it, and there is no open work anywhere underneath. Nothing will be late, because nothing was ever asked for.`
        : 'There is no open work anywhere underneath it. An intention with no work attached looks identical to a finished one.',
    moves: [
      {
        id: 'add-task',
        label: 'Add the first thing',
        hint: 'One small concrete action. It does not have to be the right one.',
      },
      {
        id: 'park',
        label: 'Move to Someday',
        hint: 'Not this season. Honest, and it stops appearing here.',
      },
    ],
    weight: 80 + gap * 5,
  };
}

/** A pillar that should grow, but whose tasks are waiting without a day. */
function starved({ plan }: Week, budget: PillarBudget): Found | false {
  // `ratio` is compared with `starvedBelow`, and the further it is below, the greater the weight:
  // 60 + (0.25 - 0.1) * 40 is 66 for a ratio of 0.1, and a ratio of 0 gives 70.
  const { pillar, targetHours, plannedHours, ratio } = budget;
  const ready = readyTasks(plan, pillar);
  const [smallest] = ready;
  // Without a ready task there is nothing to offer for today, so no finding is made. This check
  // also lets the code below use `smallest` without testing it again.
  if (pillar.stance !== 'improving' || targetHours <= 0 || ratio >= starvedBelow || !smallest) return false;
  const got = plannedHours === 0 ? 'none of it' : hoursLabel(plannedHours);
  const waiting = ready.length === 1 ? 'is 1 thing' : `are ${ready.length} things`;
  return {
    finding: `${pillar.name} claimed ${hoursLabel(targetHours)} this week and has ${got}.`,
    because: `There ${waiting} ready to go under it, none of them on a day. The smallest is ${smallest.estimateMin} minutes.`,
    moves: [
      {
        id: 'schedule',
        label: `Put "${smallest.title}" on today`,
        hint: 'The smallest one, so the answer is yes.',
        targetId: smallest.id,
      },
      { id: 'open-pillar', label: 'See all of them', hint: 'The pillar, with its work.' },
    ],
    weight: 60 + (starvedBelow - ratio) * 40,
  };
}

/**
 * The weight is below that of `starved`. When a pillar is both, `gapFindings` tells only that it
 * is starved, since the two have the same subject.
 */
function drifting(_week: Week, pillar: Pillar): Found | false {
  return (
    isDriftingPillar(pillar) && {
      finding: `${pillar.name} has been sitting at neutral with no energy going into it.`,
      because:
        'Neutral is the rating that does not raise an alarm, which is exactly why things stay there. It is worth saying out loud which way you want it to go.',
      moves: [
        {
          id: 'unpark-improve',
          label: 'I want it better',
          hint: 'Set it to Growing, and it starts asking for hours.',
        },
        {
          id: 'unpark-maintain',
          label: 'Neutral is fine',
          hint: 'Set it to Steady. It stops appearing here.',
        },
        { id: 'park', label: 'Not this season', hint: 'Move it to Someday.' },
      ],
      weight: 50,
    }
  );
}

/** The goals of a pillar for which nothing is planned. */
function unreachable({ plan }: Week, pillar: Pillar): GapFinding[] {
  // A pillar that is resting or not tracked is not expected to move its goals forward.
  if (pillar.stance === 'deferred' || pillar.stance === 'untracked') return [];
  const underWay = (plan.projects ?? []).filter(({ status }) => status === 'active');
  // An active project is enough to give a goal a route, even if the goal has no open task.
  return pillarGoals(plan, pillar.id)
    .filter((goal) => !goalOpenTasks(plan, goal).length && !underWay.some(({ goalId }) => goalId === goal.id))
    .map(({ id, title }) => ({
      kind: 'unreachable',
      pillarId: pillar.id,
      subjectId: id,
      finding: `“${title}” has no route to it.`,
      because: 'No list, no open task, nothing scheduled.',
      moves: [
        {
          id: 'add-task-goal',
          label: 'Add the first output',
          hint: 'Something you could actually do this week.',
          targetId: id,
        },
        {
          id: 'drop-goal',
          label: 'Let the goal go',
          hint: 'Reality moved. That is a result, not a failure.',
          targetId: id,
        },
      ],
      weight: 40,
    }));
}

function unrated(_week: Week, { name, stance, satisfaction }: Pillar): Found | false {
  // Ratings are asked for only where the person wants to grow or keep something; other stances are
  // left alone.
  const isCaredFor = stance === 'improving' || stance === 'maintaining';
  return (
    isCaredFor &&
    satisfaction === null && {
      finding: `${name} has never been rated.`,
      because:
        'Every other reading here — drift, the gap, whether it is worth hours — is computed from that one number.',
      moves: [{ id: 'rate', label: 'Rate it', hint: 'Ten seconds. Where is it, and where do you want it?' }],
      weight: 20,
    }
  );
}

function allFindings(week: Week): GapFinding[] {
  // Turns the result of a check into a list of one or none, so that `flatMap` drops the `false`
  // ones. The pillar itself becomes the subject.
  const of = (kind: GapFinding['kind'], { id }: Pillar, found: Found | false): GapFinding[] =>
    found ? [{ kind, pillarId: id, subjectId: id, ...found }] : [];
  const { pillars, budgets } = week;
  // The order matters for equal weights, because sorting is stable: goals without a route all
  // weigh 40 and stay in the order of their pillars.
  return [
    ...budgets.flatMap((budget) => of('contradiction', budget.pillar, contradiction(week, budget))),
    ...pillars.flatMap((pillar) => of('wish', pillar, wish(week, pillar))),
    ...budgets.flatMap((budget) => of('starved', budget.pillar, starved(week, budget))),
    ...pillars.flatMap((pillar) => of('drifting', pillar, drifting(week, pillar))),
    ...pillars.flatMap((pillar) => unreachable(week, pillar)),
    ...pillars.flatMap((pillar) => of('unrated', pillar, unrated(week, pillar))),
  ];
}

/** The most important findings of a week: one about each subject, and at most two about a pillar. */
export function gapFindings(plan: PlanDocument, limit = 3, start: DayKey = weekStart()): GapFinding[] {
  const { budgets, plannedHours } = weekCapacity(plan, start);
  // `toSorted` copies the list, so the order in the plan document stays as it is.
  const pillars = plan.pillars.toSorted((a, b) => a.order - b.order);
  const told: GapFinding[] = [];
  for (const found of allFindings({ plan, pillars, budgets, plannedHours }).sort(
    (a, b) => b.weight - a.weight,
  )) {
    // Findings that were passed over do not count towards the limit; the loop goes on to lighter
    // ones until enough are told.
    if (told.length >= limit) break;
    // The heaviest finding about a subject wins, as they arrive by falling weight. A goal is a
    // subject of its own, so it can follow a finding about its pillar.
    const isNew = told.every(({ subjectId }) => subjectId !== found.subjectId);
    const ofPillar = told.filter(({ pillarId }) => pillarId === found.pillarId).length;
    if (isNew && ofPillar < mostOfPillar) told.push(found);
  }
  return told;
}

/** The minutes that a day has left for tasks; undefined when the person has set no hours for such a day. */
export function roomToday(plan: PlanDocument, day: DayKey = todayKey()): number | undefined {
  const { weekdayHours, weekendHours } = plan.settings;
  // Weekdays 0 and 6 use the weekend hours, whatever `workDays` in the settings says.
  const isWeekend = [0, 6].includes(weekdayOf(day));
  const hours = isWeekend ? weekendHours : weekdayHours;
  // Zero hours also gives undefined, which `gapPicks` takes as no limit on the length of a task.
  if (!hours) return undefined;
  const planned = (tasksByDay(plan).get(day) ?? []).filter(
    (task) => task.status === 'open' && taskKind(task) === 'action',
  );
  // A day planned beyond its hours has 0 minutes left, not a negative number. With 3 hours and 150
  // minutes planned, 30 are left.
  return Math.max(0, hours * 60 - planned.reduce((sum, { estimateMin }) => sum + estimateMin, 0));
}

function thinReason({ pillar, targetHours, plannedHours }: PillarBudget): string {
  if (plannedHours === 0) return `${pillar.name} has had none of its ${hoursLabel(targetHours)} this week.`;
  const missing = targetHours - plannedHours;
  // A shortfall of up to a quarter of an hour is not worth a number, and a pillar at or above its
  // target has none. With 3.5 of 5 hours the text says 1.5h short.
  return missing > 0.25
    ? `${pillar.name} is ${hoursLabel(missing)} short of what it claimed.`
    : `${pillar.name} is the thinnest thing on your week.`;
}

/**
 * Small tasks that fit into a number of minutes: first one for each pillar, beginning with the pillars that get the
 * least.
 */
export function gapPicks(
  plan: PlanDocument,
  limit = 3,
  room?: number,
  start: DayKey = weekStart(),
): GapPick[] {
  // `filter` copies the budgets before they are sorted, so the list from `weekCapacity` keeps its
  // order. `room` is compared with each task separately, so the picks together can take longer
  // than it.
  const thinnest = weekCapacity(plan, start)
    .budgets.filter(({ pillar: { stance } }) => stance === 'improving' || stance === 'maintaining')
    .sort((a, b) => a.ratio - b.ratio)
    .map((budget) => ({
      budget,
      fitting: readyTasks(plan, budget.pillar).filter(
        ({ estimateMin }) => room === undefined || estimateMin <= room,
      ),
    }));
  // The tasks are sorted by length, so this takes the shortest that fits; a pillar with none adds
  // nothing.
  const first = thinnest.flatMap(({ budget, fitting: [task] }) =>
    task ? [{ task, pillar: budget.pillar, reason: thinReason(budget) }] : [],
  );
  // Leaves out the task taken above, so none is offered twice.
  const more = thinnest.flatMap(({ budget: { pillar }, fitting: [, ...others] }) =>
    others.map((task) => ({ task, pillar, reason: `More ${pillar.name}.` })),
  );
  // Every pillar's first task comes before any second one. If two pillars have two tasks each and
  // the limit is 3, the thinnest gets two and the other one.
  return [...first, ...more].slice(0, limit);
}
