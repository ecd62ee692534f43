/*
 * Builds the line that tells a person what a proposal would do. describeProposal picks the
 * describer for the item's type, which returns its parts in the order in which they are shown.
 * Empty and false parts are dropped at the end and the rest are joined, so a describer can write
 * its conditions in place and needs no separators. Ids become names through Names, which looks
 * among the proposals of the same answer before it looks in the plan.
 */
import type { ClockTime } from '#foundation/basic-types.ts';
import { clockRange, clockText, longDayOrYear } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { cutText, foldSpaces, withCapital } from '#foundation/text.ts';
import { defaultLaneNames } from '#plan/boards/lanes.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { dayAndTimeText, dayListText, everyDaysText, nearDayText, repeatSentence } from './proposal-words.ts';
import type {
  AssistantProposal,
  ContainerKind,
  HabitProposal,
  TaskProposal,
  ZoneProposal,
} from './proposals.ts';
import { siblingOf } from './sibling-proposals.ts';

type Parts = readonly (string | false | null | undefined)[];
/**
 * Extract narrows the item to the proposal of one type, so that a describer can use the fields of
 * that type without checks.
 */
type Describer<Kind> = (
  item: Extract<AssistantProposal, { type: Kind }>,
  names: Names,
  plan: PlanDocument,
) => Parts;

const excerptLength = 120;

/** Finds the names of what a proposal refers to: things that exist, or that another proposal will make. */
class Names {
  readonly #plan: PlanDocument;
  readonly #item: AssistantProposal;
  readonly #group: readonly AssistantProposal[];

  constructor(plan: PlanDocument, item: AssistantProposal, group: readonly AssistantProposal[]) {
    this.#plan = plan;
    this.#item = item;
    this.#group = group;
  }

  /**
   * A record that is only proposed can't be found in the plan, so the title of its proposal serves
   * as its name. Undefined lets the callers go on to the plan.
   */
  #made(kind: ContainerKind): string | undefined {
    return siblingOf(this.#item, kind, this.#group)?.title;
  }

  goal(id?: string): string | undefined {
    return this.#made('goal') ?? recordById(this.#plan.goals, id)?.title;
  }

  list(id?: string): string | undefined {
    return this.#made('list') ?? recordById(this.#plan.lists, id)?.name;
  }

  notebook(id?: string): string | undefined {
    return this.#made('notebook') ?? recordById(this.#plan.notepads, id)?.name;
  }

  pillar(id?: string): string | undefined {
    return this.#made('pillar') ?? recordById(this.#plan.pillars, id)?.name;
  }

  /** The pillars of a task or a habit, beginning with the one that has yet to be made. */
  pillars({ pillarId, pillarIds }: TaskProposal | HabitProposal): string {
    // When there is a list of pillars, pillarId is not looked at. Ids without a pillar give
    // undefined, which the filter below removes.
    const named = pillarIds?.map((id) => recordById(this.#plan.pillars, id)?.name);
    const all = named ? [this.#made('pillar'), ...named] : [this.pillar(pillarId)];
    return all.filter(Boolean).join(', ');
  }
}

/**
 * Without a name the label goes too, so that no lone "for" or "in" is left in the line.
 */
const withLabel = (label: string, name: string | undefined) => name && `${label} ${name}`;
/**
 * Begins with a space because it is added directly to the text before it, and is empty without a
 * time.
 */
const atTime = (time: ClockTime | undefined) => (time ? ` at ${clockText(time)}` : '');

function taskTiming({ repeat, scheduledFor, time }: TaskProposal): Parts {
  const day = scheduledFor && nearDayText(scheduledFor);
  if (!repeat) return [day && day + atTime(time)];
  // In a repeating task the time belongs to the rule, and the day follows a word: "Today" becomes
  // "Starts today". Other day texts keep their capitals.
  const isNear = day === 'Today' || day === 'Tomorrow';
  return [repeatSentence(repeat) + atTime(time), day && `Starts ${isNear ? day.toLowerCase() : day}`];
}

/** What a task or a habit belongs to. If it belongs to an existing goal, its pillars are not named. */
function belongings(item: TaskProposal | HabitProposal, names: Names): { pillars: Parts; goal: Parts } {
  // Pillars and goal are kept apart so that a task can name its event between them.
  return {
    pillars: [!item.goalId && names.pillars(item), item.tags?.map((tag) => `#${tag}`).join(' ')],
    goal: [withLabel('for', names.goal(item.goalId))],
  };
}

/**
 * Chosen weekdays win over a number. With neither, the default of 7 gives "Every day"; 3 gives "3×
 * a week".
 */
function habitDays({ days, timesPerWeek = 7 }: HabitProposal): string {
  if (days) return dayListText(days);
  return timesPerWeek >= 7 ? 'Every day' : `${timesPerWeek}× a week`;
}

/**
 * Without weekdays the zone is described by its one day; with them, scheduledFor is the day from
 * which it repeats.
 */
function zoneTiming({ days, scheduledFor, time, end }: ZoneProposal): string {
  if (!days) return dayAndTimeText(scheduledFor, time, end);
  return `${everyDaysText(days)} ${clockRange(time, end)}, from ${longDayOrYear(scheduledFor)}`;
}

/**
 * The mapped type demands a describer for each type of proposal, so a new type doesn't compile
 * until it has one here.
 */
const describers: { readonly [Kind in AssistantProposal['type']]: Describer<Kind> } = {
  task(item, names, plan) {
    const { pillars, goal } = belongings(item, names);
    // The estimate in minutes is shown only for a task without a time.
    return [
      item.starred && '📌 Priority Pin',
      ...taskTiming(item),
      item.notify && 'Notification',
      !item.time && `${item.estimateMin} min`,
      ...pillars,
      withLabel('on', recordById(plan.events, item.eventId)?.title),
      ...goal,
      withLabel('in', names.list(item.listId)),
    ];
  },
  habit(item, names) {
    const { pillars, goal } = belongings(item, names);
    return [habitDays(item) + atTime(item.time), item.remind && 'Reminder', ...pillars, ...goal];
  },
  note: ({ notebookId, body }, names) => [
    withLabel('In', names.notebook(notebookId)),
    cutText(foldSpaces(body), excerptLength),
  ],
  event: ({ scheduledFor, time, end, calendarId, location }, _names, plan) => [
    dayAndTimeText(scheduledFor, time, end),
    sourceById(plan, calendarId)?.name,
    location,
  ],
  block: (item, names) => [zoneTiming(item), names.pillar(item.pillarId)],
  vision: ({ description, pillarId }, names) => [
    description,
    withLabel('Vision for', names.pillar(pillarId)),
  ],
  // Any stage other than "active" is worded as someday.
  goal: ({ stage, pillarId, targetDate, impact }, names) => [
    stage === 'active' ? 'Active goal' : 'Someday goal',
    names.pillar(pillarId),
    targetDate && `by ${longDayOrYear(targetDate)}`,
    impact && `Impact ${withCapital(impact)}`,
  ],
  pillar: () => ['A new part of your life'],
  // A goal is named in preference to a pillar, so at most one of them appears.
  list: ({ goalId, pillarId }, names) => [
    defaultLaneNames.join(' · '),
    withLabel('for', names.goal(goalId) ?? names.pillar(pillarId)),
  ],
  notebook: () => ['A new notebook'],
  delete: () => ['Goes to the Trash. Undo brings it back.'],
  // The lines come ready-made with the proposal, so nothing is looked up for them.
  change: ({ lines }) => lines,
};

/**
 * What a proposal would do, in one line; empty when its title says everything. `group` holds all proposals of the
 * answer.
 */
export function describeProposal(
  plan: PlanDocument,
  item: AssistantProposal,
  group: readonly AssistantProposal[],
): string {
  // TypeScript can't see that the describer found by item.type fits this very item, hence the
  // cast. It holds as long as the table is read with the type of the same item that is passed on.
  const describe = describers[item.type] as Describer<AssistantProposal['type']>;
  return describe(item, new Names(plan, item, group), plan)
    .filter(Boolean)
    .join(' · ');
}
